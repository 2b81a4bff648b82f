/*
 * Brings the clients' signing requests from the relay into this device's list of pending
 * approvals. A poll first lists the pairs, then fetches requests, opens each envelope with the
 * keys recorded for its pair and checks the payload before the owner gets to see it. The pending
 * list and the nonces already seen are stored together, and pages get the list without the answers
 * it may hold.
 */
import type { Failure } from '../shared/messages';
import { fieldsOf, listOf, textOf } from '../shared/records';
import { changeRecord, changeRecords } from '../shared/storage';
import { cut } from '../shared/text';
import { ensureStoredIdentity } from './device-identity';
import { derivePairAesKey, openEnvelope } from './envelope/envelope';
import {
  type FirewallRefusal,
  freshNonces,
  isTimely,
  type ReplayMap,
  validateDigestSignPayload,
} from './envelope/firewall';
import type { DeviceIdentity } from './envelope/identity';
import type { RtReplies } from './messages';
import { isHosted, listedPairs } from './peers';
import { KEY_RT_NONCES, KEY_RT_PENDING, type RtPair, type RtPendingApproval } from './records';
import type { Relay } from './relay';

const KEPT = 20;
const MAX_TAX_NUMBER = 40;

/** Fetches what waits for the owner. Only this asks for new requests. */
export async function pollRequests(relay: Relay): Promise<RtReplies['host_poll'] | Failure> {
  const identity = await ensureStoredIdentity();
  const listed = await listedPairs(relay);
  if (!listed.ok) return listed;
  // Pairs found untrusted or revoked have lost their "active" state by now, so they drop out here;
  // with none left the relay isn't asked for requests.
  const hosted = listed.pairs.filter(isHosted);
  if (hosted.length === 0) return { ok: true, pending: [] };
  const answer = await relay('host_poll');
  if (answer.ok !== true || !Array.isArray(answer.requests))
    return { ok: false, error: textOf(answer.error) || 'BAD_RELAY_JSON' };

  let refused: FirewallRefusal | undefined;
  // One change covers both records, so a request is kept along with the nonces it was checked
  // against. The requests go one after another over the same nonces.
  const records = await changeRecords([KEY_RT_PENDING, KEY_RT_NONCES], async (stored) => {
    const nonces = freshNonces(stored[KEY_RT_NONCES] ?? {});
    const pending = [...waiting(stored[KEY_RT_PENDING])];
    for (const request of listOf(answer.requests)) {
      const { req_id, pair_id, envelope } = fieldsOf(request);
      const pair = hosted.find((known) => known.pair_id === pair_id);
      // Known ids must be skipped before the envelope is checked: a request that still waits would
      // otherwise meet its own nonce and be refused as a replay.
      if (!textOf(req_id) || !pair || pending.some((known) => known.req_id === req_id)) continue;
      const taken = await takeIn(envelope, pair, identity, nonces);
      // An envelope that didn't open gives null and is passed over in silence. Of several refusals
      // the last one is reported.
      if (taken && 'error' in taken) refused = taken.error;
      else if (taken) pending.unshift({ req_id: textOf(req_id), ...taken });
    }
    // New requests are put in front, so the cut drops from the old end: with 20 waiting and one
    // more taken in, the last in the list goes.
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
  const verdict = validateDigestSignPayload(payload, nonces);
  if (!verdict.ok) return verdict;
  return {
    pair_id,
    client_label: client_label || 'جهاز بعيد',
    taxRin: cut(textOf(payload.taxRin), MAX_TAX_NUMBER),
    digests: verdict.digests,
    summary: listOf(payload.summary),
    nonce: textOf(payload.nonce),
    ts: Number(payload.ts),
    receivedAt: Date.now(),
  };
}

/** Those that the other device can still be waiting for, or whose answer it has yet to get. */
function waiting(pending: readonly RtPendingApproval[] = []): readonly RtPendingApproval[] {
  return pending.filter(({ ts, answer }) => answer || isTimely(ts));
}

/** As pages get them: without signatures. */
export function shown(pending?: readonly RtPendingApproval[]): RtPendingApproval[] {
  return waiting(pending).map(({ answer: _, ...approval }) => approval);
}

/**
 * Removes the approvals for which `isOver` is true and keeps the rest in their order.
 */
export function dropRequests(isOver: (approval: RtPendingApproval) => boolean): Promise<unknown> {
  return changeRecord(KEY_RT_PENDING, (pending = []) => pending.filter((known) => !isOver(known)));
}
