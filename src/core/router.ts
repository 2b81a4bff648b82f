import type { Sender } from '../shared/platform';
import { fieldsOf } from '../shared/records';
import type { MessageTable } from './message-table';
import { answer, FORBIDDEN_SENDER, type SendReply } from './replies';

/**
 * The one door of pages and content scripts into the worker. The listener returns true to keep the
 * channel open for the reply; a message that the table doesn't hold gets none.
 */
export function routerOf(table: Partial<MessageTable>) {
  const entries = new Map(Object.entries(table));
  return (message: unknown, sender: Sender, reply: SendReply): boolean => {
    const entry = entries.get(fieldsOf(message).type as string);
    if (!entry) return false;
    if (entry.mayBeSentBy(sender)) answer((async () => entry.handle(message as object, sender))(), reply);
    else reply(FORBIDDEN_SENDER);
    return true;
  };
}
