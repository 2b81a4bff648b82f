import type { Failure, Incoming, MessageType, ReplyOf } from '../shared/messages';
import type { Sender } from '../shared/platform';
import { isOwnExtensionPage } from './senders';

type Handler<T extends MessageType> = (
  message: Incoming<T>,
  sender: Sender,
) => ReplyOf<T> | Failure | Promise<ReplyOf<T> | Failure>;

export interface Entry {
  mayBeSentBy(sender: Sender): boolean;
  /** What it throws or rejects with becomes the reply. */
  handle(message: object, sender: Sender): unknown;
}

/** What answers each of an area's messages, and who may send them. */
export type MessageTable<T extends MessageType = MessageType> = Readonly<Record<T, Entry>>;

/** Handlers for messages that only senders within the rule may send. */
export function messagesFrom<T extends MessageType>(
  mayBeSentBy: (sender: Sender) => boolean,
  handlers: { [K in T]: Handler<K> },
): MessageTable<T> {
  const entries = Object.entries(handlers).map(([type, handle]) => [type, { mayBeSentBy, handle }]);
  return Object.fromEntries(entries) as MessageTable<T>;
}

/** Handlers for messages that only the extension's own pages may send. */
export function ownPageMessages<T extends MessageType>(handlers: { [K in T]: Handler<K> }): MessageTable<T> {
  return messagesFrom(isOwnExtensionPage, handlers);
}

/** One table of all. Two answers to one message are a mistake in the program. */
export function joinTables<const Table extends object>(
  tables: readonly Table[],
): MessageTable<TypesOf<Table>> {
  const types = tables.flatMap((table) => Object.keys(table));
  const twice = types.find((type, index) => types.indexOf(type) !== index);
  if (twice) throw new Error(`Two tables answer ${twice}.`);
  return Object.assign({}, ...tables);
}

type TypesOf<Table> = Table extends MessageTable<infer T> ? T : never;
