import { autoRestoreFromCloudIfEmpty } from './auto-restore';
import { autoBackup } from './back-up';
import { backupBeforeLogout } from './before-logout';
import { changeVaultKey } from './change-vault-key';
import { cloudSnapshots, pullSnapshot } from './cloud';
import { collectLocalBackupPayload } from './collect';
import { setCredentialFields } from './credentials';
import { decryptSnapshot } from './envelope/decrypt';
import { encryptSnapshot } from './envelope/encrypt';
import { exportSnapshot } from './export-snapshot';
import { offerHiddenBackup } from './locked-backup';
import { isMeaningfulPayload } from './meaningful';
import { offerBackupOfOthers } from './offer-earlier-backup';
import { isOwnersData } from './parts';
import { applyRestoredPayload } from './put-back';
import { type RestoreOptions, restoreOnceHere, restoreWithSafetyBackups, resumeRestore } from './restore';
import { runScheduledCheck, saveBeforeEnd, scheduleActionGroupBackup } from './schedule';
import { listLocalSnapshots, localSnapshot, saveLocalSnapshot, snapshotHeads } from './timeline';
import { ensureAutoVaultKey, noteCard, saveAutoVaultKey } from './vault-key';

/**
 * Everything that the main page asks of the backup. It runs in a thread of its own, since a snapshot of
 * years of documents takes seconds in which the page must go on answering its owner.
 */
export const backupEngine = {
  ensureAutoVaultKey,
  saveAutoVaultKey,
  isMeaningfulPayload,
  autoRestoreFromCloudIfEmpty,
  encryptSnapshot,
  decryptSnapshot,
  collectLocalBackupPayload,
  applyRestoredPayload,
  saveLocalSnapshot,
  listLocalSnapshots,
  autoBackup,
  scheduleActionGroupBackup,
  backupBeforeLogout,
  restoreWithSafetyBackups,
  runScheduledCheck,

  changeVaultKey,
  noteCard,
  setCredentialFields,
  snapshotHeads,
  cloudSnapshots,
  offerBackupOfOthers,
  exportSnapshot,
  resumeRestore,
  restoreSnapshot,
  recordsChanged,
  saveEarlierChanges,
  saveChangesNow,
};

export type BackupEngine = typeof backupEngine;

/** Restores a snapshot of the timeline, or one that only the account server has. */
async function restoreSnapshot(id: string, options?: RestoreOptions) {
  const local = await localSnapshot(id);
  if (local) return restoreWithSafetyBackups(local, { ...options, origin: 'device' });
  const fetched = async () => {
    await offerHiddenBackup();
    return pullSnapshot(id);
  };
  return restoreOnceHere(fetched, { ...options, origin: 'server' });
}

const OF_CHANGES = 'حفظ ومزامنة تلقائية للإعدادات والبيانات';

/** Has a snapshot made a while after records of the owner's changed. */
function recordsChanged(keys: readonly string[]): void {
  if (keys.some(isOwnersData)) scheduleActionGroupBackup(OF_CHANGES);
}

/** Has it made now, where the page may end before that. */
function saveChangesNow(): Promise<void> {
  return saveBeforeEnd(OF_CHANGES);
}

/** Has one made of what still waited when the last page was closed, and of what changed since. */
function saveEarlierChanges(): void {
  scheduleActionGroupBackup(OF_CHANGES);
}
