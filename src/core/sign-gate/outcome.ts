import { fieldsOf, numberOf, textOf } from '../../shared/records';
import type { NativeFailure } from '../signing-app/client';
import { parsePinError } from '../signing-app/pin-errors';
import { type HaltCause, haltedReply } from './halt';
import { failReply, type Signatures, type SignReply, signedReply } from './sign-reply';

/** A request on its way to the token. */
export interface SignOrder {
  /** Every digest of the request, with repeats. */
  digests: readonly string[];
  /** Those to be signed now, each once. */
  fresh: readonly string[];
  known: Signatures;
}

/** What a request's end does to the digests that it had in flight, to the halt and to its sender. */
export interface Outcome {
  marks: 'signed' | 'unknown' | 'free';
  /** The new signatures by digest, with `signed`. */
  signatures?: Signatures;
  halt?: HaltCause;
  reply: SignReply;
}

export const LOST_ANSWER: HaltCause = { code: 'HOST_OUTCOME_UNKNOWN', tries_left: null };

export function signedOutcome(order: SignOrder, cms: readonly string[]): Outcome {
  const signatures = Object.fromEntries(order.fresh.map((digest, index) => [digest, cms[index]!]));
  const reply = signedReply(order.digests, { ...order.known, ...signatures });
  return { marks: 'signed', signatures, reply };
}

/** The application got the request and nothing came back: the token may have signed, or counted a try. */
export function lostOutcome(failure: NativeFailure): Outcome {
  const reply = failReply(LOST_ANSWER.code, {
    cause: failure.error,
    detail: failure.detail,
    halted: true,
    tries_left: null,
  });
  return { marks: 'unknown', halt: LOST_ANSWER, reply };
}

export function answeredOutcome(order: SignOrder, response: unknown): Outcome {
  const answer = fieldsOf(response);
  const error = textOf(answer.error);
  if (error === 'HOST_UPDATING') return { marks: 'free', reply: failReply(error) };
  if (error === 'HALTED') {
    const code = textOf(answer.halt_code) || 'PIN_VERIFY_FAILED';
    const halt = { code, tries_left: numberOf(answer.tries_left) };
    return { marks: 'free', halt, reply: haltedReply(halt) };
  }
  const cms = answer.ok === true && cmsListFrom(answer.cms, order.fresh.length);
  return cms ? signedOutcome(order, cms) : refusedOutcome(order, answer.ok === true ? '' : error, answer);
}

function refusedOutcome(order: SignOrder, error: string, answer: { pin_forgotten?: unknown }): Outcome {
  const forgotten = answer.pin_forgotten === true && { pin_forgotten: true as const };
  const echo = { cms: '', digests: order.digests, digest: order.digests[0], ...forgotten };
  const pin = parsePinError(error);
  if (!pin) return { marks: 'free', reply: failReply(error || 'SIGN_FAILED', echo) };
  return {
    marks: 'free',
    halt: { ...pin, ...forgotten },
    reply: failReply(pin.code, { ...echo, halted: true, tries_left: pin.tries_left }),
  };
}

/** One signature per digest, or nothing. */
export function cmsListFrom(list: unknown, count: number): string[] | null {
  const whole = Array.isArray(list) && list.length === count && list.every((cms) => textOf(cms) !== '');
  return whole ? list : null;
}
