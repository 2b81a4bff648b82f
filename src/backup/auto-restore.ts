import { KEY_ACCOUNT } from '../core/account/account-record';
import { storedRecord } from '../shared/storage';
import { failureText } from '../shared/text';
import { cloudSnapshots, pullSnapshot } from './cloud';
import { openingCredentials } from './credentials';
import { readSnapshot } from './envelope/decrypt';
import type { Credentials } from './envelope/keys';
import { backupEvents } from './events';
import { hasOwnData } from './has-own-data';
import { newestOfUse, noteLeft } from './listed';
import { askForKeyOf, stopAskingForKey } from './locked-backup';
import { putBackForSure } from './pending-restore';
import type { PutBack } from './put-back';
import { inRestoreTurn } from './restore-turn';
import { saveLocalSnapshot } from './timeline';
import { settleCard, unlockWithAnyKey } from './unlock';
import { readSyncVaultKey } from './vault-key';

export type AutoRestoreResult =
  | { ok: true; skipped: true; reason: 'NOT_LINKED' | 'LOCAL_HAS_DATA' | 'NO_CLOUD_SNAPSHOTS' }
  | (PutBack & { restored: true; snapshotId: string })
  | { ok: false; error: string; snapshotId?: string };

/** The snapshot and the keys that didn't open it: it has several megabytes, which aren't asked for again. */
let inVain = '';

/**
 * On a device that holds nothing of the owner's yet, brings back what the account server has of him. It waits for
 * another restore to end: that one may have begun before the account was linked.
 */
export function autoRestoreFromCloudIfEmpty(options?: Credentials): Promise<AutoRestoreResult> {
  return inRestoreTurn(() => restoreIfEmpty(options));
}

async function restoreIfEmpty(options?: Credentials): Promise<AutoRestoreResult> {
  if ((await storedRecord(KEY_ACCOUNT))?.linked !== true)
    return { ok: true, skipped: true, reason: 'NOT_LINKED' };
  if (await hasOwnData()) return { ok: true, skipped: true, reason: 'LOCAL_HAS_DATA' };
  const listed = await cloudSnapshots().catch(() => null);
  if (listed?.length === 0) await stopAskingForKey();
  const chosen = listed && newestOfUse(listed);
  if (!listed || !chosen) return { ok: true, skipped: true, reason: 'NO_CLOUD_SNAPSHOTS' };
  backupEvents.cloudListed(listed);

  const snapshotId = chosen.snapshot_id;
  const needed = { ok: false, error: 'KEY_REQUIRED_FOR_CLOUD_RESTORE', snapshotId } as const;
  const attempt = JSON.stringify([snapshotId, await openingCredentials(options), await readSyncVaultKey()]);
  if (attempt === inVain) return needed;
  const pulled = await pullSnapshot(snapshotId, 'CLOUD_PULL_FAILED').catch(failureText);
  if (typeof pulled === 'string') return { ok: false, error: pulled };
  const envelope = { ...pulled, syncedCloud: true };
  const unlocked = await unlockWithAnyKey(envelope, options).catch(() => null);
  if (!unlocked) {
    await askForKeyOf(chosen);
    inVain = attempt;
    return needed;
  }
  const { dataKey } = unlocked;
  const { payload } = await readSnapshot(envelope, dataKey);
  const newCard = await settleCard(unlocked, envelope, 'server');
  // An older one may have waited: this is the newest.
  await stopAskingForKey();
  const restore = { envelope, dataKey, replaceMode: false, isFirst: true, origin: 'server' } as const;
  const putBack = await putBackForSure(restore, payload, { triesAgain: true });
  await saveLocalSnapshot(envelope);
  const isAll = !(await noteLeft(listed));
  backupEvents.restoredByItself({ ...putBack, newCard, isAll });
  return { ...putBack, restored: true, snapshotId };
}
