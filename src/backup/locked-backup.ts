import { belongsTo, companyOf } from '../company/company';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { changeRecord, localArea, type Stored, storageRemove, storedRecord } from '../shared/storage';
import type { CloudSnapshot } from './messages';

/**
 * The account's backup on the server that only the owner's key opens. It waits for him on every page, and also
 * after he has begun to work here, until he has brought it back.
 */
const KEY_LOCKED_BACKUP = 'quorvalen_locked_backup';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_LOCKED_BACKUP]: {
      company_id: string;
      snapshot: CloudSnapshot | null;
      /** The owner has put it off once: from then on it stands in nothing else's way. */
      wasHidden?: true;
    };
  }
}

/** What `lockedBackup` is told from. */
export const LOCKED_BACKUP_KEYS = [KEY_LOCKED_BACKUP, KEY_ACCOUNT] as const;

export function lockedBackup(records: Stored<(typeof LOCKED_BACKUP_KEYS)[number]>): CloudSnapshot | null {
  const { [KEY_LOCKED_BACKUP]: locked, [KEY_ACCOUNT]: account } = records;
  return locked && account?.linked && belongsTo(locked, companyOf(account)) ? locked.snapshot : null;
}

/** It brings back all that the owner lost: nothing else is worth trying before. */
export function comesFirst(records: Stored<(typeof LOCKED_BACKUP_KEYS)[number]>): boolean {
  return lockedBackup(records) !== null && !records[KEY_LOCKED_BACKUP]?.wasHidden;
}

export async function askForKeyOf(snapshot: CloudSnapshot): Promise<void> {
  const company = companyOf(await storedRecord(KEY_ACCOUNT));
  await changeRecord(KEY_LOCKED_BACKUP, (stored) => {
    const known = stored && belongsTo(stored, company) ? stored : {};
    return { ...known, company_id: company.id, snapshot };
  });
}

export async function hideLockedBackup(): Promise<void> {
  await changeRecord(KEY_LOCKED_BACKUP, (stored) => stored && { ...stored, snapshot: null, wasHidden: true });
}

/** The owner has his data back, or the server has none of it. */
export async function stopAskingForKey(): Promise<void> {
  await storageRemove(localArea(), [KEY_LOCKED_BACKUP]);
}
