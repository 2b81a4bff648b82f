import type { Failure, Incoming, MessageType, ReplyOf } from '../shared/messages';
import type { Sender } from '../shared/platform';
import type { Delegate } from './neighbours';
import { answer, FORBIDDEN_SENDER } from './replies';
import { isOwnExtensionPage } from './senders';

type Outcome<T extends MessageType> = ReplyOf<T> | Failure;

/** Handlers by message type. What one throws or rejects with becomes the reply. */
export type Handlers = {
  [T in MessageType]?: (message: Incoming<T>, sender: Sender) => Outcome<T> | Promise<Outcome<T>>;
};

/** Takes the messages of the table, and refuses them from every sender that the rule doesn't let pass. */
export function messagesFrom(mayBeSentBy: (sender: Sender) => boolean, handlers: Handlers): Delegate {
  const table = new Map(Object.entries(handlers)) as Map<
    string,
    (message: object, sender: Sender) => unknown
  >;
  return (message, sender, reply) => {
    const handle = table.get(message.type);
    if (!handle) return false;
    if (mayBeSentBy(sender)) answer((async () => handle(message, sender))(), reply);
    else reply(FORBIDDEN_SENDER);
    return true;
  };
}

/** The messages of an area that only the extension's own pages may send. */
export function ownPageMessages(handlers: Handlers): Delegate {
  return messagesFrom(isOwnExtensionPage, handlers);
}
