import { cmsListFrom } from '../core/sign-gate/outcome';
import { randomHex } from '../shared/bytes';
import { pause } from '../shared/pause';
import { type Fields, textOf } from '../shared/records';
import { changeRecord, storedRecord } from '../shared/storage';
import { appendRtAudit } from './audit';
import { ensureStoredIdentity } from './device-identity';
import { derivePairAesKey, openEnvelope, wrapEnvelope } from './envelope/envelope';
import { MAX_REMOTE_BATCH, type RtRequest } from './envelope/firewall';
import { keepPeer, peerIn, readPair } from './peers';
import { KEY_RT_CLIENT_PAIR, type RtPair } from './records';
import type { Relay } from './relay';

export type RemoteSignResult =
  { ok: true; signatures: string[] } | { ok: false; error: string; message?: string };

/** How long the token's owner has for his answer. */
const ANSWER_MS = 65_000;
const POLL_MS = 1800;
const POLL_TIMEOUT_MS = 15_000;
/** What a poll may take that leaves as the time runs out. */
const LAST_POLL_MS = 3000;
const SUMMARY_LINES = 10;

/** Takes the host's pair by its code. From now on its token signs for this device. */
export async function joinPair(relay: Relay, pairCode: string, clientLabel: string): Promise<Fields> {
  const identity = await ensureStoredIdentity();
  const answer = await relay('pair_join', {
    pair_code: pairCode,
    client_label: clientLabel || 'جهاز بعيد للتوقيع',
    client_ecdh_spki: identity.ecdhSpki,
    client_ecdsa_spki: identity.ecdsaSpki,
  });
  if (answer.ok !== true || !answer.pair) return answer;
  const pair = readPair({ role: 'client', state: 'active', ...(answer.pair as Fields) });
  const host = pair && peerIn(pair);
  if (pair?.role !== 'client' || !host?.ecdsaSpki) return { ok: false, error: 'BAD_PAIR' };
  try {
    // A key that can't be used must show now, and not at the first signature.
    await derivePairAesKey(identity.ecdhPrivJwk, host.ecdhSpki, pair.pair_id);
  } catch {
    return { ok: false, error: 'BAD_PAIR' };
  }
  await keepPeer(pair.pair_id, host);
  await changeRecord(KEY_RT_CLIENT_PAIR, () => pair);
  await appendRtAudit('client', 'paired_with_host', 0, host.label || 'جهاز الفلاشة');
  return answer;
}

/** Whether a sign request without a token here has a token elsewhere. */
export async function isPairedWithHost(): Promise<boolean> {
  return isJoined(await storedRecord(KEY_RT_CLIENT_PAIR));
}

/** One whose keys have changed is asked too, so that its owner learns of that. */
function isJoined(pair: RtPair | null | undefined): pair is RtPair {
  return pair?.state === 'active' || pair?.state === 'untrusted';
}

/** Has the digests signed by the paired token, once its owner approves; null while no token is paired. */
export async function tryRemoteDigestSign(
  relay: Relay,
  pendingDigests: readonly string[],
  taxRin = '',
  summaryItems: readonly unknown[] = [],
  onAsked: (host: string) => void = () => undefined,
): Promise<RemoteSignResult | null> {
  const pair = await storedRecord(KEY_RT_CLIENT_PAIR);
  if (!isJoined(pair)) return null;
  if (pair.state === 'untrusted') return { ok: false, error: 'REMOTE_KEYS_CHANGED' };
  if (pendingDigests.length > MAX_REMOTE_BATCH) return { ok: false, error: 'INVALID_DIGEST_BATCH_SIZE' };
  const identity = await ensureStoredIdentity();
  const aesKey = await derivePairAesKey(identity.ecdhPrivJwk, pair.host_ecdh_spki, pair.pair_id);
  const payload: RtRequest = {
    op: 'sign_digests',
    ts: Date.now(),
    nonce: randomHex(16),
    taxRin,
    digests: pendingDigests,
    summary: summaryItems.slice(0, SUMMARY_LINES),
  };
  const envelope = await wrapEnvelope({
    aesKey,
    signPrivJwk: identity.ecdsaPrivJwk,
    pairId: pair.pair_id,
    role: 'client_req',
    payload,
  });
  const pushed = await relay('request_push', { pair_id: pair.pair_id, envelope });
  const requestId = textOf(pushed.req_id);
  if (pushed.ok !== true || !requestId)
    return {
      ok: false,
      error: textOf(pushed.error) || 'REMOTE_PUSH_FAILED',
      message: textOf(pushed.message),
    };

  const host = pair.host_label || 'جهاز الفلاشة المضيف';
  onAsked(host);
  const answer = await answerTo(relay, requestId);
  if ('error' in answer) return { ok: false, error: String(answer.error) };
  const result = await openAnswer(answer.envelope, payload, pair, aesKey);
  if (result.ok) await appendRtAudit('client', 'remote_batch_signed', pendingDigests.length, host);
  return result;
}

async function answerTo(relay: Relay, requestId: string): Promise<{ envelope: unknown } | { error: string }> {
  const deadline = Date.now() + ANSWER_MS;
  while (Date.now() < deadline) {
    await pause(POLL_MS);
    const timeout = Math.min(POLL_TIMEOUT_MS, Math.max(deadline - Date.now(), 0) + LAST_POLL_MS);
    // Each poll reads the account's token from storage, and so keeps the browser from ending the worker.
    const { ok, state, envelope } = await relay('request_poll', { req_id: requestId }, timeout);
    if (ok !== true || state === 'pending') continue;
    if (state === 'rejected') return { error: 'REMOTE_HOST_REJECTED' };
    if (state === 'expired' || !envelope) break;
    return { envelope };
  }
  return { error: 'REMOTE_SIGN_TIMEOUT' };
}

/** Only the paired host's own answer to exactly this request counts. */
async function openAnswer(
  envelope: unknown,
  { nonce, digests }: RtRequest,
  pair: RtPair,
  aesKey: CryptoKey,
): Promise<RemoteSignResult> {
  const invalid = { ok: false, error: 'REMOTE_SIGNATURE_INVALID' } as const;
  const answer = await openEnvelope({
    envelope,
    aesKey,
    verifySpkiB64: pair.host_ecdsa_spki,
    pairId: pair.pair_id,
    expectedRole: 'host_resp',
  }).catch(() => null);
  if (answer?.nonce !== nonce) return invalid;
  if (answer.ok !== true) return { ok: false, error: textOf(answer.error) || invalid.error };
  const signatures = cmsListFrom(answer.signatures, digests.length);
  const isSame = JSON.stringify(answer.digests) === JSON.stringify(digests);
  return signatures && isSame ? { ok: true, signatures } : invalid;
}
