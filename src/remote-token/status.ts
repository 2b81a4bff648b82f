/*
 * Gathers what the pages show of remote signing: this device's fingerprint, its pairs, the policy,
 * the waiting approvals and the log. Reading it also has effects: it brings the stored client pair
 * in line with the relay's list. When the relay can't list the pairs, the rest is still returned,
 * with the reason in `unlisted`.
 */
import { changeRecord, localArea, storageGet, storedRecord } from '../shared/storage';
import { ensureStoredIdentity } from './device-identity';
import { fingerprintOfSpki } from './envelope/identity';
import type { RtStatus } from './messages';
import { listedPairs, peerIn } from './peers';
import {
  KEY_RT_AUDIT,
  KEY_RT_CLIENT_PAIR,
  KEY_RT_PENDING,
  KEY_RT_POLICY,
  type RtPair,
  type RtPolicy,
} from './records';
import type { Relay } from './relay';
import { shown } from './requests';

export const DEFAULT_POLICY: RtPolicy = { mode: 'approve_each', dailyCap: 25 };

export async function readStatus(relay: Relay): Promise<RtStatus> {
  const { fingerprint } = await ensureStoredIdentity();
  // Read before the relay is asked, so that a pair joined or revoked in the meantime can be
  // noticed afterwards.
  const before = (await storedRecord(KEY_RT_CLIENT_PAIR)) ?? null;
  const listed = await listedPairs(relay);
  const pairs = listed.ok ? listed.pairs : [];
  // A failed listing says nothing about the pair, so the stored one stays.
  const clientPair = listed.ok ? await followClientPair(before, pairs) : before;
  const stored = await storageGet(localArea(), [KEY_RT_POLICY, KEY_RT_PENDING, KEY_RT_AUDIT]);
  return {
    ok: true,
    fingerprint,
    policy: stored[KEY_RT_POLICY] ?? DEFAULT_POLICY,
    pairs: await Promise.all(
      pairs.map(async (pair) => ({ ...pair, fingerprint: await fingerprintOf(pair) })),
    ),
    ...(!listed.ok && { unlisted: listed.error }),
    clientPair,
    pendingApprovals: shown(stored[KEY_RT_PENDING]),
    auditLog: stored[KEY_RT_AUDIT] ?? [],
  };
}

/** The stored pair as it is listed now; without it the first other host that this device has joined. */
async function followClientPair(before: RtPair | null, pairs: readonly RtPair[]): Promise<RtPair | null> {
  const joined = pairs.filter(({ role }) => role === 'client');
  const isUsed = ({ pair_id, state }: RtPair) =>
    pair_id === before?.pair_id && (state === 'active' || state === 'untrusted');
  // The pair in use is kept even when untrusted, so that changed keys show instead of another host
  // quietly taking over. A replacement must be active.
  const now = joined.find(isUsed) ?? joined.find(({ state }) => state === 'active') ?? null;
  const changed = await changeRecord(KEY_RT_CLIENT_PAIR, (stored = null) => {
    // Joined or revoked while the relay was asked: its list is older.
    if (stored?.pair_id !== before?.pair_id) return undefined;
    // Writes only when something differs.
    return JSON.stringify(stored) === JSON.stringify(now) ? undefined : now;
  });
  return changed ?? null;
}

/** A key that can't be read has none. */
async function fingerprintOf(pair: RtPair): Promise<string> {
  return fingerprintOfSpki(peerIn(pair).ecdsaSpki).catch(() => '');
}
