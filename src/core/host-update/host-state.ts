import { isFields, numberOf, textOf } from '../../shared/records';
import { localArea, storageGet, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { type HostClass, hostState } from './host-class';
import {
  changeHostRecords,
  type HostInfo,
  type HostPolicy,
  type HostStateRecord,
  hostOf,
  isLeaseActive,
  KEY_HOST_HWID,
  KEY_HOST_POLICY,
  KEY_HOST_STATE,
  KEY_UPDATING_LEASE,
  type UpdatingLease,
  updateOf,
} from './host-records';
import { compareVersions } from './versions';

/** The signing application's class now, from what is stored about it. */
export async function readHostState(): Promise<HostClass> {
  const stored = await storageGet(localArea(), [KEY_HOST_STATE, KEY_HOST_POLICY, KEY_UPDATING_LEASE]);
  return hostState(
    hostOf(stored[KEY_HOST_STATE]),
    stored[KEY_HOST_POLICY] ?? null,
    leaseNow(stored[KEY_UPDATING_LEASE]),
    Date.now(),
  );
}

export async function isHostUpdating(): Promise<boolean> {
  return isLeaseActive(leaseNow(await storedRecord(KEY_UPDATING_LEASE)), Date.now());
}

let installRunning = false;

/** A lease never ends before the install that this worker watches, however long that takes. */
function leaseNow(stored: UpdatingLease | undefined): UpdatingLease | null {
  return stored && installRunning ? { ...stored, at: Date.now() } : (stored ?? null);
}

/** From here until the application tells how the install ended, its status answers do not open signing. */
export async function whileInstalling<T>(install: () => Promise<T>): Promise<T> {
  installRunning = true;
  try {
    return await install();
  } finally {
    installRunning = false;
  }
}

export function isInstallRunning(): boolean {
  return installRunning;
}

/** Keeps the `host` block of a status answer; one that reports the install's end opens signing again. */
export async function cacheHostStatus(host: unknown): Promise<HostStateRecord | null> {
  if (!isFields(host)) return null;
  return changeHostRecords(async () => {
    const lease = await storedRecord(KEY_UPDATING_LEASE);
    const record: HostStateRecord = { host, updated_at: Date.now() };
    const hwid = textOf(host.hwid).trim().toLowerCase();
    await storageSet(localArea(), {
      [KEY_HOST_STATE]: record,
      ...(/^[0-9a-f]{16,64}$/.test(hwid) && { [KEY_HOST_HWID]: hwid }),
    });
    if (lease && hasSettled(host, lease)) await storageRemove(localArea(), [KEY_UPDATING_LEASE]);
    return record;
  });
}

function hasSettled(host: HostInfo, lease: UpdatingLease): boolean {
  // `last_result` is still that of an earlier install.
  if (installRunning) return false;
  const update = updateOf(host);
  if (update.state === 'applying') return false;
  const installed = lease.version !== '' && compareVersions(textOf(host.version), lease.version) >= 0;
  return installed || ['ok', 'rolled_back', 'failed'].includes(textOf(update.last_result));
}

/** Keeps the account server's version policy; anything but a record leaves the stored one. */
export async function applyHostPolicy(policy: unknown): Promise<HostPolicy | null> {
  if (!isFields(policy)) return null;
  await storageSet(localArea(), { [KEY_HOST_POLICY]: policy });
  return policy;
}

/** What the account server may know: never an install path or the hardware id. */
function reducedHostTelemetry(host: HostInfo) {
  const update = updateOf(host);
  return {
    version: textOf(host.version),
    build: numberOf(host.build) ?? 0,
    os: textOf(host.os),
    arch: textOf(host.arch),
    protocol: numberOf(host.protocol) ?? 0,
    update_state: textOf(update.state) || 'idle',
    last_result: textOf(update.last_result),
    last_error: textOf(update.last_error),
    stray: Array.isArray(host.stray) ? host.stray.length > 0 : Boolean(host.stray),
  };
}

type HostTelemetry = ReturnType<typeof reducedHostTelemetry>;

export async function getReducedHostTelemetry(): Promise<HostTelemetry | null> {
  const host = hostOf(await storedRecord(KEY_HOST_STATE));
  return host && reducedHostTelemetry(host);
}
