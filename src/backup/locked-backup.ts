import { belongsTo, companyOf } from '../company/company';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { localArea, type Stored, storageRemove, storageSet, storedRecord } from '../shared/storage';
import type { CloudSnapshot } from './messages';

/**
 * The account's backup on the server that only the owner's key opens. It waits for him on every page, and also
 * after he has begun to work here, until he has brought it back.
 */
const KEY_LOCKED_BACKUP = 'quorvalen_locked_backup';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_LOCKED_BACKUP]: { company_id: string; snapshot: CloudSnapshot };
  }
}

/** What `lockedBackup` is told from. */
export const LOCKED_BACKUP_KEYS = [KEY_LOCKED_BACKUP, KEY_ACCOUNT] as const;

export function lockedBackup(records: Stored<(typeof LOCKED_BACKUP_KEYS)[number]>): CloudSnapshot | null {
  const { [KEY_LOCKED_BACKUP]: locked, [KEY_ACCOUNT]: account } = records;
  return locked && account?.linked && belongsTo(locked, companyOf(account)) ? locked.snapshot : null;
}

export async function askForKeyOf(snapshot: CloudSnapshot): Promise<void> {
  const { id: company_id } = companyOf(await storedRecord(KEY_ACCOUNT));
  await storageSet(localArea(), { [KEY_LOCKED_BACKUP]: { company_id, snapshot } });
}

/** The owner has his data back, or does without it. */
export async function stopAskingForKey(): Promise<void> {
  await storageRemove(localArea(), [KEY_LOCKED_BACKUP]);
}
