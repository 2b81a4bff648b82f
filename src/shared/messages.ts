/**
 * Every runtime message by its type. Each area adds its own in the file that handles the message:
 * `declare module '../shared/messages' { interface Messages { 'arm-pin': { request: { pin: string }; reply: ArmPinReply } } }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface Messages {}

export type MessageType = keyof Messages & string;
export type RequestOf<T extends MessageType> = Messages[T] extends { request: infer R } ? R : never;
export type ReplyOf<T extends MessageType> = Messages[T] extends { reply: infer R } ? R : never;

/** What a handler gets: the sender may have left out any field or sent another type. */
export type Incoming<T extends MessageType> = { [F in keyof RequestOf<T>]?: unknown };

/** An operation's failure as it crosses a message boundary. */
export interface Failure {
  ok: false;
  error: string;
}
