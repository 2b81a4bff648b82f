import { localArea, storageGet, storageSet, storedRecord } from '../../shared/storage';
import { changeHostRecords, hostOf, KEY_HOST_STATE, updateOf } from './host-records';

/** The extension's own record of its attempts to update the signing application. */
export interface HostUpdateRecord {
  lastCheckAt?: number;
  /** Failed stages and installs since the last success. */
  failCount?: number;
  /** What the last failed stage was to fetch. */
  failedVersion?: string;
  lastAttemptAt?: number;
  /** 0 for no wait. */
  nextTryAt?: number;
  /** The version that the last stage left ready to install. */
  stagedVersion?: string;
  /** The staged version whose install failed last, and how often it did. */
  applyVersion?: string;
  applyTries?: number;
  /** The version that may not sign any more, and yet found no newer one. */
  stuckVersion?: string;
  lastSignAt?: number;
}

export const KEY_HOST_UPDATE = 'quorvalen_host_update';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_HOST_UPDATE]: HostUpdateRecord;
  }
}

/** Merges the change into the record as it is stored by then. */
export function changeUpdateRecord(change: (stored: HostUpdateRecord) => HostUpdateRecord): Promise<void> {
  return changeHostRecords(async () => {
    const stored = (await storedRecord(KEY_HOST_UPDATE)) ?? {};
    await storageSet(localArea(), { [KEY_HOST_UPDATE]: { ...stored, ...change(stored) } });
  });
}

/**
 * Notes after a success which version is ready to install (empty for none). The application's last
 * report changes with it, or an installed version would count as ready until the next report.
 */
export function recordStaged(version: string, changes: HostUpdateRecord): Promise<void> {
  return changeHostRecords(async () => {
    const stored = await storageGet(localArea(), [KEY_HOST_UPDATE, KEY_HOST_STATE]);
    const success = { failCount: 0, nextTryAt: 0, stagedVersion: version, ...changes };
    const reported = stored[KEY_HOST_STATE];
    const host = hostOf(reported);
    const update = { ...updateOf(host), state: version ? 'staged' : 'idle', staged: version };
    await storageSet(localArea(), {
      [KEY_HOST_UPDATE]: { ...stored[KEY_HOST_UPDATE], ...success },
      ...(reported && host && { [KEY_HOST_STATE]: { ...reported, host: { ...host, update } } }),
    });
  });
}
