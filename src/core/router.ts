import type { Sender } from '../shared/platform';
import { fieldsOf, textOf } from '../shared/records';
import type { Entry, MessageTable } from './message-table';
import { answer, FORBIDDEN_SENDER, type SendReply } from './replies';
import { isOwnExtensionPage } from './senders';

/** A page of another version may know more of what is kept on this device, and must not wait for an answer. */
const UNKNOWN_LOCAL_OP: Entry = {
  mayBeSentBy: isOwnExtensionPage,
  handle: () => ({ ok: false, error: 'UNKNOWN_LOCAL_OP' }),
};

/**
 * The one door of pages and content scripts into the worker. The listener returns true to keep the
 * channel open for the reply; a message that the table doesn't hold gets none.
 */
export function routerOf(table: Partial<MessageTable>) {
  const entries = new Map(Object.entries(table));
  return (message: unknown, sender: Sender, reply: SendReply): boolean => {
    const type = textOf(fieldsOf(message).type);
    const entry = entries.get(type) ?? (type.startsWith('local-') ? UNKNOWN_LOCAL_OP : undefined);
    if (!entry) return false;
    if (entry.mayBeSentBy(sender)) answer((async () => entry.handle(message as object, sender))(), reply);
    else reply(FORBIDDEN_SENDER);
    return true;
  };
}
