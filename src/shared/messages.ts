/**
 * Every runtime message by its type. Each area adds its own in its `messages.ts`:
 * `declare module '../shared/messages' { interface Messages { 'arm-pin': { request: { pin: string }; reply: ArmPinReply } } }`.
 * A message without fields declares its reply alone.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface Messages {}

export type MessageType = keyof Messages & string;
export type NoFields = Record<string, never>;
export type RequestOf<T extends MessageType> = Messages[T] extends { request: infer R } ? R : NoFields;
export type ReplyOf<T extends MessageType> = Messages[T] extends { reply: infer R } ? R : never;

/** What a sender passes after the type: nothing where the message has no field that it must give. */
export type FieldsOf<T extends MessageType> =
  NoFields extends RequestOf<T> ? [fields?: RequestOf<T>] : [fields: RequestOf<T>];

/** What a handler gets: the sender may have left out any field or sent another type. */
export type Incoming<T extends MessageType> = { [F in keyof RequestOf<T>]?: unknown };

/** An operation's failure as it crosses a message boundary. */
export interface Failure {
  ok: false;
  error: string;
}

/** What a sender gets back; nothing when the worker did not take the message. */
export type AnswerTo<T extends MessageType> = ReplyOf<T> | Failure | undefined;
