import type { AnswerTo, FieldsOf, MessageType } from './messages';
import { platform } from './platform';

/** Sends the worker a message; resolves its answer, or undefined without one, and never rejects. */
export async function send<T extends MessageType>(type: T, ...fields: FieldsOf<T>): Promise<AnswerTo<T>> {
  return (await deliver(type, ...fields)).answer;
}

/** As `send`, but also tells a worker that could not be reached from one that had nothing to say. */
export async function deliver<T extends MessageType>(
  type: T,
  ...[fields]: FieldsOf<T>
): Promise<{ reached: boolean; answer: AnswerTo<T> }> {
  try {
    const answer = await platform.runtime.sendMessage(Object.assign({}, fields, { type }));
    return { reached: true, answer: answer ?? undefined };
  } catch {
    return { reached: false, answer: undefined };
  }
}
