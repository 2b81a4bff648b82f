import type { Failure } from '../shared/messages';
import { textOf } from '../shared/records';
import { changeRecord, storedRecord } from '../shared/storage';
import { appendRtAudit } from './audit';
import { ensureStoredIdentity } from './device-identity';
import { derivePairAesKey, wrapEnvelope } from './envelope/envelope';
import { isTimely } from './envelope/firewall';
import type { RtReplies } from './messages';
import { isHosted, listedPairs } from './peers';
import { KEY_RT_PENDING, type Outcome, type RtPendingApproval } from './records';
import { type Relay, UNHEARD } from './relay';
import { dropRequests } from './requests';

/** Has this device's own token sign; null where none can be reached. */
export type LocalSigner = ((digests: readonly string[]) => Promise<LocalSignature>) | null;
export type LocalSignature = { ok: true; signatures: string[] } | Failure;

/** The requests whose decision is under way: both buttons pressed at once give one outcome. */
const deciding = new Set<string>();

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
    deciding.delete(requestId);
  }
}

async function decide(relay: Relay, sign: LocalSigner, requestId: string, approve: boolean) {
  const pending = await storedRecord(KEY_RT_PENDING);
  const approval = pending?.find(({ req_id }) => req_id === requestId);
  if (!approval) return failure('PENDING_REQUEST_NOT_FOUND');
  // One that the relay may not have got is sent again, unless the owner has changed his mind.
  const earlier = approval.answer?.outcome === (approve ? 'signed' : 'rejected') ? approval.answer : null;
  const answer = earlier ?? (await answerFor(approval, relay, sign, approve));
  if ('error' in answer) {
    const isOver = answer.error === 'REQUEST_EXPIRED' || (answer.error === 'PAIR_NOT_FOUND' && !approve);
    if (!isOver) return failure(answer.error);
    await removeRequest(requestId);
    return approve
      ? failure(answer.error)
      : { ok: true as const, outcome: 'rejected' as const, relay: answer };
  }

  const { outcome, envelope } = answer;
  const heard = await relay('host_respond', { req_id: requestId, outcome, envelope });
  if (UNHEARD.includes(heard.error)) return failure(textOf(heard.error));
  await removeRequest(requestId);
  const action = outcome === 'signed' ? 'approved_and_signed_locally' : 'rejected_remote_request';
  await appendRtAudit('host', action, approval.digests.length, approval.client_label);
  return { ok: true as const, outcome, relay: heard };
}

async function answerFor(approval: RtPendingApproval, relay: Relay, sign: LocalSigner, approve: boolean) {
  const { req_id, pair_id, nonce, digests } = approval;
  if (approve && !isTimely(approval.ts)) return failure('REQUEST_EXPIRED');
  const listed = await listedPairs(relay);
  if (!listed.ok) return listed;
  const pair = listed.pairs.find((known) => known.pair_id === pair_id && isHosted(known));
  if (!pair) return failure('PAIR_NOT_FOUND');
  if (approve && !sign) return failure('NATIVE_HOST_UNAVAILABLE');
  const signed = approve && sign ? await sign(digests) : null;
  if (signed && !signed.ok) return signed;

  const identity = await ensureStoredIdentity();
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
  return kept?.some((known) => known.req_id === req_id) ? answer : failure('PAIR_NOT_FOUND');
}

function removeRequest(requestId: string): Promise<unknown> {
  return dropRequests(({ req_id }) => req_id === requestId);
}

function failure(error: string): Failure {
  return { ok: false, error };
}
