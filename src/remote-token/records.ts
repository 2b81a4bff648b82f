import type { Sealed } from '../shared/sealed';
import type { RtEnvelope } from './envelope/envelope';
import type { ReplayMap } from './envelope/firewall';
import type { DeviceIdentity } from './envelope/identity';

/** This device's keys; the private ones are encrypted under a key that cannot leave the device. */
export interface StoredIdentity extends Omit<DeviceIdentity, 'ecdhPrivJwk' | 'ecdsaPrivJwk'> {
  ecdhPrivJwk: Sealed;
  ecdsaPrivJwk: Sealed;
}

/** Two paired devices, as the relay lists them to this one. */
export interface RtPair {
  pair_id: string;
  /** This device's part: the host has the token. */
  role: 'host' | 'client';
  /**
   * "active", "waiting_client" while the code waits to be typed, or another word of the relay. This device
   * adds "untrusted" for keys that it never paired with, and "revoked" for what it alone has ended.
   */
  state: string;
  host_label: string;
  client_label: string;
  host_ecdh_spki: string;
  host_ecdsa_spki: string;
  client_ecdh_spki: string;
  client_ecdsa_spki: string;
}

/** The other device of a pair as it was when the two were paired. No listing changes it. */
export interface Peer {
  ecdhSpki: string;
  ecdsaSpki: string;
  label: string;
  revoked?: true;
}

export interface RtPeers {
  /** By pair id. */
  known: Record<string, Peer>;
  /** Codes that the owner made here and nobody has come with yet: only so many hosts' pairs are new. */
  openCodes: number;
}

export interface RtPolicy {
  mode: 'approve_each' | 'bounded_auto';
  /** Documents a day. */
  dailyCap: number;
}

/** A request that waits for the token's owner. */
export interface RtPendingApproval {
  req_id: string;
  pair_id: string;
  client_label: string;
  taxRin: string;
  digests: readonly string[];
  summary: readonly unknown[];
  nonce: string;
  /** By the client's clock. */
  ts: number;
  receivedAt: number;
  /** What was decided, until the relay has it: nothing is signed twice because the network failed. */
  answer?: { outcome: Outcome; envelope: RtEnvelope };
}

export type Outcome = 'signed' | 'rejected';

export interface RtAuditEntry {
  /** ISO 8601, in UTC. */
  at: string;
  role: 'client' | 'host' | 'owner' | 'sandbox';
  action:
    | 'remote_batch_signed'
    | 'pair_code_created'
    | 'paired_with_host'
    | 'device_revoked'
    | 'approved_and_signed_locally'
    | 'rejected_remote_request'
    | 'e2ee_loopback_verified';
  /** Of digests. */
  count: number;
  peer: string;
}

export const KEY_RT_IDENTITY = 'quorvalen_rt_identity';
/** The pair in which this device is the client. */
export const KEY_RT_CLIENT_PAIR = 'quorvalen_rt_client_pair';
export const KEY_RT_PEERS = 'quorvalen_rt_peers';
export const KEY_RT_POLICY = 'quorvalen_rt_policy';
export const KEY_RT_PENDING = 'quorvalen_rt_pending_approvals';
/** Outlives the worker and the browser, or a request could be repeated after a restart. */
export const KEY_RT_NONCES = 'quorvalen_rt_nonces';
export const KEY_RT_AUDIT = 'quorvalen_rt_audit_log';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_RT_IDENTITY]: StoredIdentity;
    [KEY_RT_CLIENT_PAIR]: RtPair | null;
    [KEY_RT_PEERS]: RtPeers;
    [KEY_RT_POLICY]: RtPolicy;
    [KEY_RT_PENDING]: readonly RtPendingApproval[];
    [KEY_RT_NONCES]: ReplayMap;
    [KEY_RT_AUDIT]: readonly RtAuditEntry[];
  }
}
