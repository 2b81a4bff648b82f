import type { Incoming } from '../../shared/messages';
import type { Sender } from '../../shared/platform';
import { fieldsOf } from '../../shared/records';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { neighbours } from '../neighbours';
import { APPROVED_DEVICE, INTERNAL_SENDER, isPortalScript } from '../senders';
import { callNative, HOST_TIMEOUT_MS, type NativeResult } from '../signing-app/client';
import { goneForPairedToken, refusalOfApplication, refusalOfInstall } from './application';
import { type PinUser, takeArmedPin } from './armed-pin';
import { classify } from './classify';
import { type DigestTable, IN_FLIGHT_TTL_MS, KEY_DIGESTS, pruneDigests } from './digest-table';
import { haltedReply } from './halt';
import { currentHalt, openDigests } from './open-ends';
import { LOST_ANSWER, type SignOrder } from './outcome';
import { recordOutcome } from './record-outcome';
import { failReply, type Refusal, type SignReply, signedReply } from './sign-reply';
import { digestsOf, normalizeDigests } from './sign-request';

/** The other device waits little longer. */
const DEVICE_TIMEOUT_MS = 45_000;

/** Who asks for signatures: a script on a page, the runner, or a paired device. */
export type Asker = Sender | typeof INTERNAL_SENDER;

/** A request that has left for the signing application, or goes to a paired token without having asked it. */
export interface Sent {
  order: SignOrder;
  answer: Promise<NativeResult>;
}

/**
 * Answers a request at once, or marks its digests and sends them. All of it is one task of the gate
 * chain, the sending included: no request leaves after a halt was written.
 */
export async function prepareSign(request: Incoming<'sign'>, asker: Asker): Promise<SignReply | Sent> {
  if (!maySign(asker)) return failReply('FORBIDDEN_SENDER');
  const pinUser = pinUserOf(request, asker);
  const digests = normalizeDigests(request.digests);
  if (!digests) return spendingPin(pinUser, failReply('INVALID_DIGEST'));
  const halt = await currentHalt();
  if (halt) return spendingPin(pinUser, haltedReply(halt));

  const now = Date.now();
  const table = pruneDigests(await storedRecord(KEY_DIGESTS), now);
  const redo = asker === INTERNAL_SENDER ? digestsOf(request.dropSigned) : [];
  const verdict = classify(digests, redo, table, now);
  switch (verdict.is) {
    case 'refused':
      return verdict.error === 'OUTCOME_UNKNOWN'
        ? spendingPin(pinUser, failReply(verdict.error))
        : failReply(verdict.error);
    case 'lost':
      await recordOutcome(verdict.digests, { marks: 'unknown', halt: LOST_ANSWER });
      return haltedReply(LOST_ANSWER);
    case 'known':
      return { ...signedReply(digests, verdict.known), replayed: true };
  }

  const order: SignOrder = { digests, fresh: verdict.fresh, known: verdict.known };
  if (asker === APPROVED_DEVICE)
    return (await refusalOfApplication()) ?? send(table, order, () => askForDevice(order.fresh));
  // Whatever an approval or a paired computer's owner would allow: a page could ask for it again and again.
  if (!pinUser) return failReply('NOT_ARMED');
  const pin = await takeArmedPin(pinUser);
  if (pin || (await maySignWithSavedPin(request, asker, digests, verdict.fresh)))
    return (await refusalOfApplication()) ?? send(table, order, () => askToSign(order.fresh, pin));
  const gone = await goneForPairedToken();
  if (!gone) return failReply('NOT_ARMED');
  return (await refusalOfInstall()) ?? send(table, order, async () => gone);
}

/** The portal's page may have one request signed after each press of its sign button, and else none. */
function pinUserOf({ pressed }: Incoming<'sign'>, asker: Asker): PinUser | null {
  if (asker === INTERNAL_SENDER) return 'run';
  return asker !== APPROVED_DEVICE && pressed === true ? 'press' : null;
}

/** Whoever armed a PIN meant one signature: the request that it was for uses it up, though it is refused. */
async function spendingPin(user: PinUser | null, refusal: Refusal): Promise<Refusal> {
  await takeArmedPin(user).catch(() => undefined);
  return refusal;
}

function maySign(asker: Asker): boolean {
  return asker === INTERNAL_SENDER || asker === APPROVED_DEVICE || isPortalScript(asker as Sender);
}

/** The runner signs only what its owner approved; the portal page has to prove as much. */
async function maySignWithSavedPin(
  request: Incoming<'sign'>,
  asker: Asker,
  digests: readonly string[],
  fresh: readonly string[],
): Promise<boolean> {
  if (asker === INTERNAL_SENDER) return true;
  return neighbours.runner.portalPageMayUseSavedPin(asker as Sender, request, digests, fresh);
}

/** The marks are on disk before the request leaves, so a worker that dies is found out. */
async function send(table: DigestTable, order: SignOrder, ask: () => Promise<NativeResult>): Promise<Sent> {
  const now = Date.now();
  for (const digest of order.fresh) table[digest] = { state: 'in_flight', at: now };
  await storageSet(localArea(), { [KEY_DIGESTS]: table });
  for (const digest of order.fresh) openDigests.add(digest);
  return { order, answer: ask() };
}

function askToSign(digests: readonly string[], pin: string): Promise<NativeResult> {
  return callNative({ digests, pin, ...(pin && { remember_pin: true }) }, hostTimeoutFor(digests.length));
}

/** With the saved PIN: one that was typed here is meant for the portal. The answer has a form of its own. */
async function askForDevice(digests: readonly string[]): Promise<NativeResult> {
  const result = await callNative({ cmd: 'sign_batch', digests }, DEVICE_TIMEOUT_MS);
  if (!result.ok) return result;
  const answer = fieldsOf(result.response);
  const cms = answer.signatures ?? [answer.cms].flat();
  return { ...result, response: { ...answer, ok: !answer.error, cms } };
}

/** Always shorter than a mark lives, which a worker that dies leaves behind. */
function hostTimeoutFor(digestCount: number): number {
  return Math.min(HOST_TIMEOUT_MS + 500 * (digestCount - 1), IN_FLIGHT_TTL_MS - 10_000);
}
