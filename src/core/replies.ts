import type { Failure } from '../shared/messages';

export type SendReply = (reply: unknown) => void;

export const FORBIDDEN_SENDER: Failure = { ok: false, error: 'FORBIDDEN_SENDER' };

/** Sends an operation's outcome as the reply; a failure becomes a record, never an exception. */
export function answer(outcome: Promise<unknown>, reply: SendReply): void {
  outcome.then(reply, (failure: unknown) => {
    const detail = failure instanceof Error && failure.message ? failure.message : String(failure);
    reply({ ok: false, error: 'INTERNAL', detail, signature: '' });
  });
}
