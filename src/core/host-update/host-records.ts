import { chain } from '../../shared/chain';
import { isRecent } from '../../shared/recent';
import { type Fields, fieldsOf, isFields, numberOf } from '../../shared/records';

/**
 * What the signing application last said of itself, kept as it came: every field has to be read
 * with care, since older and newer applications differ.
 */
export interface HostInfo {
  version?: unknown;
  build?: unknown;
  os?: unknown;
  arch?: unknown;
  protocol?: unknown;
  caps?: unknown;
  /** `state`, `staged`, `last_result`, `last_error`, `next_try_at`. */
  update?: unknown;
  path?: unknown;
  stray?: unknown;
  hwid?: unknown;
}

export interface HostStateRecord {
  host: HostInfo;
  updated_at: number;
}

/** The account server's version policy, kept as it came; each value counts for every system or per system. */
export interface HostPolicy {
  min?: unknown;
  latest?: unknown;
  required?: unknown;
  revoked?: unknown;
  legacy_blocked?: unknown;
}

/** Exists while an update of the signing application installs; nothing signs meanwhile. */
export interface UpdatingLease {
  version: string;
  at: number;
  ttlMs?: number;
  /** Where the application will run after the install, when it said so. */
  expected_path?: string;
}

export const KEY_HOST_STATE = 'quorvalen_host_state';
export const KEY_HOST_POLICY = 'quorvalen_host_policy';
export const KEY_HOST_HWID = 'quorvalen_host_hwid';
export const KEY_UPDATING_LEASE = 'quorvalen_host_updating';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_HOST_STATE]: HostStateRecord;
    [KEY_HOST_POLICY]: HostPolicy;
    [KEY_HOST_HWID]: string;
    [KEY_UPDATING_LEASE]: UpdatingLease;
  }
}

/** Every read-modify-write of the records about the signing application and its updates. */
export const changeHostRecords = chain();

export const UPDATING_LEASE_TTL_MS = 10 * 60_000;

export function isLeaseActive(lease: UpdatingLease | null | undefined, now: number): boolean {
  return isRecent(numberOf(lease?.at) ?? 0, numberOf(lease?.ttlMs) ?? UPDATING_LEASE_TTL_MS, now);
}

/** The stored host block, null when none was ever reported. */
export function hostOf(record: HostStateRecord | undefined): HostInfo | null {
  return isFields(record?.host) ? record.host : null;
}

export function hostCan(host: HostInfo | null, capability: 'update' | 'clear_halt'): boolean {
  return Array.isArray(host?.caps) && host.caps.includes(capability);
}

export function updateOf(host: HostInfo | null): Fields {
  return fieldsOf(host?.update);
}
