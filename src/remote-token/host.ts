/*
 * Serves the device whose token signs for others: it takes requests in from the relay, keeps them
 * for the owner, and sends back a signed or rejected answer. A request goes from `pollRequests`
 * through decryption and the firewall into the `KEY_RT_PENDING` record, where `decideRequest`
 * finds it by id. The answer is stored on that record before it is sent and the record goes once
 * the relay has heard it, so a lost connection does not cost a second signature. Nonces live in a
 * record of their own and outlast the requests.
 */
import type { Failure } from '../shared/messages';
import { fieldsOf, listOf, textOf } from '../shared/records';
import { changeRecord, changeRecords, storedRecord } from '../shared/storage';
import { appendRtAudit } from './audit';
import { ensureStoredIdentity } from './device-identity';
import { derivePairAesKey, openEnvelope, wrapEnvelope } from './envelope/envelope';
import {
  type FirewallRefusal,
  freshNonces,
  isTimely,
  type ReplayMap,
  validateDigestSignPayload,
} from './envelope/firewall';
import type { DeviceIdentity } from './envelope/identity';
import type { RtReplies } from './messages';
import { listedPairs } from './peers';
import { KEY_RT_NONCES, KEY_RT_PENDING, type Outcome, type RtPair, type RtPendingApproval } from './records';
import { type Relay, UNHEARD } from './relay';

/** Has this device's own token sign; null where none can be reached. */
export type LocalSigner = ((digests: readonly string[]) => Promise<LocalSignature>) | null;
export type LocalSignature = { ok: true; signatures: string[] } | Failure;

/**
 * New requests are put in front, so beyond twenty the ones at the end of the list fall out.
 */
const KEPT = 20;

/** Fetches what waits for the owner. Only this asks for new requests. */
export async function pollRequests(relay: Relay): Promise<RtReplies['host_poll'] | Failure> {
  const identity = await ensureStoredIdentity();
  const listed = await listedPairs(relay);
  if (!listed.ok) return listed;
  // Requests are matched against these pairs only, so one for a revoked pair, or for a pair where
  // this device is the client, is passed over.
  const hosted = listed.pairs.filter(isHosted);
  if (hosted.length === 0) return { ok: true, pending: [] };
  const answer = await relay('host_poll');
  if (answer.ok !== true || !Array.isArray(answer.requests))
    return { ok: false, error: textOf(answer.error) || 'BAD_RELAY_JSON' };

  let refused: FirewallRefusal | undefined;
  // Requests and nonces change together: a request stored without its nonce could be taken a
  // second time, and a nonce without its request would block one the owner never saw.
  const records = await changeRecords([KEY_RT_PENDING, KEY_RT_NONCES], async (stored) => {
    const nonces = freshNonces(stored[KEY_RT_NONCES] ?? {});
    const pending = [...waiting(stored[KEY_RT_PENDING])];
    for (const request of listOf(answer.requests)) {
      const { req_id, pair_id, envelope } = fieldsOf(request);
      const pair = hosted.find((known) => known.pair_id === pair_id);
      // A request that is still listed has to be skipped before it is opened: its nonce is already
      // noted, so the firewall would report a replay.
      if (!textOf(req_id) || !pair || pending.some((known) => known.req_id === req_id)) continue;
      const taken = await takeIn(envelope, pair, identity, nonces);
      // An envelope that doesn't open gives null and is dropped without a word; one that opens but
      // breaks a firewall rule is reported. With several of those in one poll, the last error
      // stands.
      if (taken && 'error' in taken) refused = taken.error;
      else if (taken) pending.unshift({ req_id: textOf(req_id), ...taken });
    }
    // `nonces` was filled in place by the firewall while the requests were taken in.
    return { [KEY_RT_PENDING]: pending.slice(0, KEPT), [KEY_RT_NONCES]: nonces };
  });
  return { ok: true, pending: shown(records[KEY_RT_PENDING]), ...(refused && { refused }) };
}

/** Null for an envelope that the paired device didn't make for this one. */
async function takeIn(envelope: unknown, pair: RtPair, identity: DeviceIdentity, nonces: ReplayMap) {
  const { pair_id, client_label } = pair;
  const payload = await openEnvelope({
    envelope,
    aesKey: await derivePairAesKey(identity.ecdhPrivJwk, pair.client_ecdh_spki, pair_id),
    verifySpkiB64: pair.client_ecdsa_spki,
    pairId: pair_id,
    expectedRole: 'client_req',
  }).catch(() => null);
  if (payload === null) return null;
  // Without a `nowMs` the firewall uses this device's clock. Accepting also writes the nonce into
  // `nonces`, so two requests with one nonce in the same poll give one approval.
  const verdict = validateDigestSignPayload(payload, nonces);
  if (!verdict.ok) return verdict;
  return {
    pair_id,
    client_label: client_label || 'جهاز بعيد',
    taxRin: textOf(payload.taxRin),
    digests: verdict.digests,
    summary: listOf(payload.summary),
    nonce: textOf(payload.nonce),
    ts: Number(payload.ts),
    receivedAt: Date.now(),
  };
}

function isHosted({ role, state }: RtPair): boolean {
  return role === 'host' && state === 'active';
}

/** Those that the other device can still be waiting for, or whose answer it has yet to get. */
function waiting(pending: readonly RtPendingApproval[] = []): readonly RtPendingApproval[] {
  return pending.filter(({ ts, answer }) => answer || isTimely(ts));
}

/** As pages get them: without signatures. */
export function shown(pending?: readonly RtPendingApproval[]): RtPendingApproval[] {
  return waiting(pending).map(({ answer: _, ...approval }) => approval);
}

/** The requests whose decision is under way: both buttons pressed at once give one outcome. */
const deciding = new Set<string>();

/**
 * The id is noted before the first await, so a second call in the same worker finds it and leaves
 * at once.
 */
export async function decideRequest(
  relay: Relay,
  sign: LocalSigner,
  requestId: string,
  approve: boolean,
): Promise<RtReplies['host_decide'] | Failure> {
  if (deciding.has(requestId)) return { ok: false, error: 'DECISION_IN_PROGRESS' };
  deciding.add(requestId);
  try {
    return await decide(relay, sign, requestId, approve);
  } finally {
    // Also runs when the decision throws; otherwise the request would answer DECISION_IN_PROGRESS
    // for as long as this set lives.
    deciding.delete(requestId);
  }
}

async function decide(relay: Relay, sign: LocalSigner, requestId: string, approve: boolean) {
  const pending = await storedRecord(KEY_RT_PENDING);
  const approval = pending?.find(({ req_id }) => req_id === requestId);
  if (!approval) return failure('PENDING_REQUEST_NOT_FOUND');
  // An answer kept from an earlier try is sent as it stands, without asking the token again. It
  // also outweighs `approve`: once signed, a later rejection still sends the signatures.
  const answer = approval.answer ?? (await answerFor(approval, relay, sign, approve));
  if ('error' in answer) {
    // Two failures end the request: approving it too late, and rejecting it when its pair is gone,
    // which counts as rejected although nobody is told. Others, such as NATIVE_HOST_UNAVAILABLE,
    // leave it in place for another try.
    const isOver = answer.error === 'REQUEST_EXPIRED' || (answer.error === 'PAIR_NOT_FOUND' && !approve);
    if (!isOver) return failure(answer.error);
    await removeRequest(requestId);
    return approve
      ? failure(answer.error)
      : { ok: true as const, outcome: 'rejected' as const, relay: answer };
  }

  const { outcome, envelope } = answer;
  const heard = await relay('host_respond', { req_id: requestId, outcome, envelope });
  // For the errors in `UNHEARD` the request stays with its answer, and the next decision sends the
  // same envelope. Any other reply removes it, even one that reports a failure.
  if (UNHEARD.includes(heard.error)) return failure(textOf(heard.error));
  await removeRequest(requestId);
  const action = outcome === 'signed' ? 'approved_and_signed_locally' : 'rejected_remote_request';
  await appendRtAudit('host', action, approval.digests.length, approval.client_label);
  return { ok: true as const, outcome, relay: heard };
}

async function answerFor(approval: RtPendingApproval, relay: Relay, sign: LocalSigner, approve: boolean) {
  const { req_id, pair_id, nonce, digests } = approval;
  // Only approval has a deadline; a late request can still be rejected.
  if (approve && !isTimely(approval.ts)) return failure('REQUEST_EXPIRED');
  // The pair is looked up anew, since it may have ended after the request came in.
  const listed = await listedPairs(relay);
  if (!listed.ok) return listed;
  const pair = listed.pairs.find((known) => known.pair_id === pair_id && isHosted(known));
  if (!pair) return failure('PAIR_NOT_FOUND');
  if (approve && !sign) return failure('NATIVE_HOST_UNAVAILABLE');
  const signed = approve && sign ? await sign(digests) : null;
  // Nothing has been stored yet, so after a failed signature the owner can decide again.
  if (signed && !signed.ok) return signed;

  const identity = await ensureStoredIdentity();
  // Both payloads carry the request's nonce, which ties the answer to that one request.
  const payload = signed
    ? { ok: true, ts: Date.now(), nonce, digests, signatures: signed.signatures }
    : { ok: false, error: 'HOST_OWNER_REJECTED', ts: Date.now(), nonce };
  const envelope = await wrapEnvelope({
    aesKey: await derivePairAesKey(identity.ecdhPrivJwk, pair.client_ecdh_spki, pair_id),
    signPrivJwk: identity.ecdsaPrivJwk,
    pairId: pair_id,
    role: 'host_resp',
    payload,
  });
  const answer = { outcome: (signed ? 'signed' : 'rejected') as Outcome, envelope };
  // The owner may have revoked the device while the token signed: then its request is gone.
  const kept = await changeRecord(KEY_RT_PENDING, (pending = []) =>
    pending.map((known) => (known.req_id === req_id ? { ...known, answer } : known)),
  );
  // If the request is gone, `map` had nothing to put the answer on. The envelope is then not
  // returned, and the signatures do not leave this device.
  return kept?.some((known) => known.req_id === req_id) ? answer : failure('PAIR_NOT_FOUND');
}

function removeRequest(requestId: string): Promise<unknown> {
  return dropRequests(({ req_id }) => req_id === requestId);
}

/**
 * Filters the list as it is at the time of the change, so requests that a poll added meanwhile are
 * kept.
 */
export function dropRequests(isOver: (approval: RtPendingApproval) => boolean): Promise<unknown> {
  return changeRecord(KEY_RT_PENDING, (pending = []) => pending.filter((known) => !isOver(known)));
}

function failure(error: string): Failure {
  return { ok: false, error };
}
