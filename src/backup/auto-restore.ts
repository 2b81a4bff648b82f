import { KEY_ACCOUNT } from '../core/account/account-record';
import { storedRecord } from '../shared/storage';
import { failureText } from '../shared/text';
import { cloudSnapshots, pullSnapshot } from './cloud';
import { type CredentialOptions, resolveActiveCredentials } from './credentials';
import { readSnapshot, unlockSnapshot } from './envelope/decrypt';
import type { VaultSnapshot } from './envelope/snapshot';
import { backupEvents } from './events';
import { hasOwnData } from './has-own-data';
import type { CloudSnapshot } from './messages';
import { putBackForSure } from './pending-restore';
import type { PutBack } from './put-back';
import { unlessRestoring } from './restore-turn';
import { saveLocalSnapshot } from './timeline';
import { unlockWithAnyKey } from './unlock';
import { readSyncVaultKey, saveAutoVaultKey } from './vault-key';

export type AutoRestoreResult =
  | {
      ok: true;
      skipped: true;
      reason: 'RESTORE_IN_FLIGHT' | 'NOT_LINKED' | 'LOCAL_HAS_DATA' | 'NO_CLOUD_SNAPSHOTS';
    }
  | (PutBack & { restored: true; snapshotId: string })
  | { ok: false; error: string; snapshotId?: string };

/** On a device that holds nothing of the owner's yet, brings back what the account server has of him. */
export async function autoRestoreFromCloudIfEmpty(options?: CredentialOptions): Promise<AutoRestoreResult> {
  const result = await unlessRestoring(() => restoreIfEmpty(options));
  return result ?? { ok: true, skipped: true, reason: 'RESTORE_IN_FLIGHT' };
}

async function restoreIfEmpty(options?: CredentialOptions): Promise<AutoRestoreResult> {
  if ((await storedRecord(KEY_ACCOUNT))?.linked !== true)
    return { ok: true, skipped: true, reason: 'NOT_LINKED' };
  if (await hasOwnData()) return { ok: true, skipped: true, reason: 'LOCAL_HAS_DATA' };
  const listed = await cloudSnapshots().catch(() => []);
  const chosen = listed.find(holdsSomething) ?? listed[0];
  if (!chosen) return { ok: true, skipped: true, reason: 'NO_CLOUD_SNAPSHOTS' };
  backupEvents.cloudListed(listed);

  const snapshotId = chosen.snapshot_id;
  const pulled = await pullSnapshot(snapshotId, 'CLOUD_PULL_FAILED').catch(failureText);
  if (typeof pulled === 'string') return { ok: false, error: pulled };
  const envelope = { ...pulled, syncedCloud: true };
  const dataKey = await opened(envelope, options);
  if (!dataKey) return { ok: false, error: 'KEY_REQUIRED_FOR_CLOUD_RESTORE', snapshotId };
  const { payload } = await readSnapshot(envelope, dataKey);
  const restore = { envelope, dataKey, replaceMode: false };
  const putBack = await putBackForSure(restore, payload, { triesAgain: true });
  await saveLocalSnapshot(envelope);
  backupEvents.restoredByItself(putBack);
  return { ...putBack, restored: true, snapshotId };
}

function holdsSomething({ counts = {} }: CloudSnapshot): boolean {
  const { docs, expenses, employees, hasPortalCred, hasSapCred, keysCount } = counts;
  return Boolean(docs || expenses || employees || hasPortalCred || hasSapCred || keysCount);
}

/** Null where it takes a key that only the owner has. */
async function opened(envelope: VaultSnapshot, options?: CredentialOptions): Promise<CryptoKey | null> {
  const dataKey = await unlockWithAnyKey(envelope, await resolveActiveCredentials(options)).catch(() => null);
  if (dataKey) return dataKey;
  const synced = await readSyncVaultKey();
  const bySynced = await unlockSnapshot(envelope, { recoveryKey: synced }).catch(() => null);
  if (bySynced) await saveAutoVaultKey(synced);
  return bySynced;
}
