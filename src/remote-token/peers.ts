import type { Failure } from '../shared/messages';
import { fieldsOf, listOf, textOf } from '../shared/records';
import { changeRecord, storedRecord } from '../shared/storage';
import { cut } from '../shared/text';
import { KEY_RT_PEERS, type Peer, type RtPair, type RtPeers } from './records';
import type { Relay } from './relay';

const MAX_LABEL = 80;
const NONE: RtPeers = { known: {}, openCodes: 0 };

/**
 * This device's pairs. Each carries the other device's keys and name as they were at the pairing, whatever
 * the relay says of them today; one that it lists with other keys, or that was never made here, is "untrusted".
 */
export async function listedPairs(relay: Relay): Promise<{ ok: true; pairs: RtPair[] } | Failure> {
  const answer = await relay('status');
  if (answer.ok !== true) return { ok: false, error: textOf(answer.error) || 'BAD_RELAY_JSON' };
  const pairs = listOf(answer.pairs).flatMap((listed) => readPair(listed) ?? []);
  const peers = await meetNewClients(pairs);
  return { ok: true, pairs: pairs.map((pair) => asKnown(pair, knownPeer(peers, pair.pair_id))) };
}

export function readPair(listed: unknown): RtPair | null {
  const fields = fieldsOf(listed);
  const text = (name: keyof RtPair) => textOf(fields[name]);
  const label = (name: keyof RtPair) => cut(text(name).trim(), MAX_LABEL);
  const role = text('role');
  if (!text('pair_id') || (role !== 'host' && role !== 'client')) return null;
  return {
    pair_id: text('pair_id'),
    role,
    state: text('state'),
    host_label: label('host_label'),
    client_label: label('client_label'),
    host_ecdh_spki: text('host_ecdh_spki'),
    host_ecdsa_spki: text('host_ecdsa_spki'),
    client_ecdh_spki: text('client_ecdh_spki'),
    client_ecdsa_spki: text('client_ecdsa_spki'),
  };
}

/** Who sits at the other end, by the relay's word. */
export function peerIn(pair: RtPair): Peer {
  return pair.role === 'host'
    ? { ecdhSpki: pair.client_ecdh_spki, ecdsaSpki: pair.client_ecdsa_spki, label: pair.client_label }
    : { ecdhSpki: pair.host_ecdh_spki, ecdsaSpki: pair.host_ecdsa_spki, label: pair.host_label };
}

/** Whether this device's token signs for the other one. */
export function isHosted({ role, state }: RtPair): boolean {
  return role === 'host' && state === 'active';
}

/** Keeps what the other device is known by from now on. */
export function keepPeer(pairId: string, peer: Peer): Promise<unknown> {
  return changePeers((peers) => ({ ...peers, known: { ...peers.known, [pairId]: peer } }));
}

/** One more device may come with a code. */
export function expectClient(): Promise<unknown> {
  return changePeers((peers) => ({ ...peers, openCodes: peers.openCodes + 1 }));
}

/** Ends a pair for this device, also when the relay keeps listing it. Resolves the other device's name. */
export async function forgetPeer(pairId: string): Promise<string> {
  const peers = await changePeers((before) => {
    const peer: Peer = { ...(knownPeer(before, pairId) ?? NOBODY), revoked: true };
    return { ...before, known: { ...before.known, [pairId]: peer } };
  });
  return knownPeer(peers, pairId)?.label ?? '';
}

/** The relay chooses the ids, "constructor" too. */
function knownPeer({ known }: RtPeers, pairId: string): Peer | undefined {
  return Object.hasOwn(known, pairId) ? known[pairId] : undefined;
}

async function changePeers(change: (peers: RtPeers) => RtPeers): Promise<RtPeers> {
  return (await changeRecord(KEY_RT_PEERS, (peers = NONE) => change(peers))) ?? NONE;
}

const NOBODY: Peer = { ecdhSpki: '', ecdsaSpki: '', label: '' };

/** The first active listing of a pair that this device hosts tells who came with the code. */
async function meetNewClients(pairs: readonly RtPair[]): Promise<RtPeers> {
  const isNew = (peers: RtPeers, { role, state, pair_id, client_ecdh_spki, client_ecdsa_spki }: RtPair) =>
    role === 'host' &&
    state === 'active' &&
    !knownPeer(peers, pair_id) &&
    client_ecdh_spki &&
    client_ecdsa_spki;
  const stored = (await storedRecord(KEY_RT_PEERS)) ?? NONE;
  if (stored.openCodes === 0 || !pairs.some((pair) => isNew(stored, pair))) return stored;
  return changePeers((peers) => {
    const come = pairs.filter((pair) => isNew(peers, pair)).slice(0, peers.openCodes);
    return {
      known: { ...peers.known, ...Object.fromEntries(come.map((pair) => [pair.pair_id, peerIn(pair)])) },
      openCodes: peers.openCodes - come.length,
    };
  });
}

function asKnown(pair: RtPair, peer: Peer | undefined): RtPair {
  if (!peer) return pair.state === 'active' ? { ...pair, state: 'untrusted' } : pair;
  const listed = peerIn(pair);
  const isSame = listed.ecdhSpki === peer.ecdhSpki && listed.ecdsaSpki === peer.ecdsaSpki;
  const state =
    pair.state !== 'active' ? pair.state : peer.revoked ? 'revoked' : isSame ? 'active' : 'untrusted';
  return pair.role === 'host'
    ? {
        ...pair,
        state,
        client_label: peer.label,
        client_ecdh_spki: peer.ecdhSpki,
        client_ecdsa_spki: peer.ecdsaSpki,
      }
    : {
        ...pair,
        state,
        host_label: peer.label,
        host_ecdh_spki: peer.ecdhSpki,
        host_ecdsa_spki: peer.ecdsaSpki,
      };
}
