import type { Failure } from '../shared/messages';
import { NotStored } from '../shared/storage';
import { failureText } from '../shared/text';

export type SendReply = (reply: unknown) => void;

export const FORBIDDEN_SENDER: Failure = { ok: false, error: 'FORBIDDEN_SENDER' };

/** Sends an operation's outcome as the reply; a failure becomes a record, never an exception. */
export function answer(outcome: Promise<unknown>, reply: SendReply): void {
  outcome.then(reply, (failure: unknown) => {
    const error = failure instanceof NotStored ? 'NOT_STORED' : 'INTERNAL';
    reply({ ok: false, error, detail: failureText(failure), signature: '' });
  });
}
