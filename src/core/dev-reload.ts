import { EXT_VERSION, extVersion } from '../shared/ext-version';
import { platform } from '../shared/platform';
import { isRecent } from '../shared/recent';
import { fieldsOf } from '../shared/records';
import { localArea, storageGet, storageSet, storedRecord } from '../shared/storage';
import { KEY_RUN_LOCK, KEY_SUBMITTED, RUN_LOCK_TTL_MS } from '../submissions/records';
import { isUpdatePortOpen } from './host-update/update-port';
import { neighbours } from './neighbours';
import { isInFlight, KEY_DIGESTS } from './sign-gate/digest-table';

/** The last reload of an extension that was loaded from a folder. */
export interface DevReloadRecord {
  to: string;
  at: number;
}

const KEY_DEV_RELOAD = 'quorvalen_dev_reload';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_DEV_RELOAD]: DevReloadRecord;
  }
}

/** A reload that didn't bring the new version is not tried again within this time. */
const DEV_RELOAD_MIN_GAP_MS = 10 * 60_000;

export type DevReloadOutcome =
  'not-development' | 'no-manifest' | 'bad-version' | 'same' | 'busy' | 'recent' | 'reload' | 'error';

/** Reloads an extension that was loaded from a folder once its manifest there names another version. */
export async function devSelfReloadTick(): Promise<DevReloadOutcome> {
  try {
    const { installType } = await platform.management.getSelf();
    if (installType !== 'development') return 'not-development';
    const manifest = await fetch(platform.runtime.getURL('manifest.json'), { cache: 'no-store' });
    if (!manifest.ok) return 'no-manifest';
    const onDisk = String(fieldsOf(await manifest.json()).version);
    const running = extVersion();
    if (!EXT_VERSION.test(onDisk) || !running) return 'bad-version';
    if (onDisk === running) return 'same';
    if (await devReloadBusy()) return 'busy';
    const last = await storedRecord(KEY_DEV_RELOAD);
    if (last?.to === onDisk && isRecent(last.at, DEV_RELOAD_MIN_GAP_MS)) return 'recent';
    await storageSet(localArea(), { [KEY_DEV_RELOAD]: { to: onDisk, at: Date.now() } });
    platform.runtime.reload();
    return 'reload';
  } catch {
    return 'error';
  }
}

/** Whether a reload now could cut off a run, a signature, a submission or an install. */
async function devReloadBusy(): Promise<boolean> {
  const {
    [KEY_RUN_LOCK]: lock,
    [KEY_DIGESTS]: digests = {},
    [KEY_SUBMITTED]: submitted = {},
  } = await storageGet(localArea(), [KEY_RUN_LOCK, KEY_DIGESTS, KEY_SUBMITTED]);
  return (
    neighbours.runner.isBusy() ||
    isUpdatePortOpen() ||
    isRecent(lock?.at ?? 0, RUN_LOCK_TTL_MS) ||
    Object.values(digests).some((digest) => isInFlight(digest, Date.now())) ||
    Object.values(submitted).some((entry) => entry.state === 'posting' && isRecent(entry.at, RUN_LOCK_TTL_MS))
  );
}
