import { randomHex } from '../../shared/bytes';
import { isRecent } from '../../shared/recent';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { changeHostRecords } from './host-records';

/** Exists while an update port to the signing application is open: there is never more than one. */
export interface UpdatePortLease {
  owner: string;
  op: UpdateOperation;
  at: number;
}

export type UpdateOperation = 'stage' | 'apply';

export const KEY_UPDATE_PORT_LEASE = 'quorvalen_host_update_lease';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_UPDATE_PORT_LEASE]: UpdatePortLease;
  }
}

/** A lease of this age was left by a worker that the browser stopped. */
const UPDATE_PORT_LEASE_TTL_MS = 10 * 60_000;

/** The lease's owner, or null while another holds one. */
export function acquireUpdateLease(op: UpdateOperation): Promise<string | null> {
  return changeHostRecords(async () => {
    const now = Date.now();
    const held = await storedRecord(KEY_UPDATE_PORT_LEASE);
    if (held && isRecent(held.at, UPDATE_PORT_LEASE_TTL_MS, now)) return null;
    const owner = `${randomHex(8)}-${now}`;
    await storageSet(localArea(), { [KEY_UPDATE_PORT_LEASE]: { owner, op, at: now } });
    return owner;
  });
}

export function releaseUpdateLease(owner: string): Promise<void> {
  return changeHostRecords(async () => {
    const held = await storedRecord(KEY_UPDATE_PORT_LEASE);
    if (held?.owner === owner) await storageRemove(localArea(), [KEY_UPDATE_PORT_LEASE]);
  });
}
