/*
 * Sends the view's requests to the worker, with the operation's name and its fields in one
 * message, and reads the error code out of an answer.
 */
import type { Failure } from '../../shared/messages';
import { fieldsOf, textOf } from '../../shared/records';
import { send } from '../../shared/view/send';
import type { RtFields, RtOperation, RtReplies } from '../messages';

/** Undefined when the worker could not be reached. */
export async function ask<O extends RtOperation>(
  op: O,
  fields: RtFields[O],
): Promise<RtReplies[O] | Failure | undefined> {
  return (await send('local-remote-token', { op, ...fields })) as RtReplies[O] | Failure | undefined;
}

/**
 * Takes whatever `ask` resolved to, undefined included.
 */
export function codeOf(answer: unknown): string {
  return textOf(fieldsOf(answer).error);
}
