import { belongsTo, companyOf } from '../company/company';
import { KEY_ACCOUNT } from '../core/account/account-record';
import {
  changeRecord,
  localArea,
  type Stored,
  storageGet,
  storageRemove,
  storedRecord,
} from '../shared/storage';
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
      snapshot: CloudSnapshot;
      /** The owner goes on without it, and is asked no more. */
      isHidden?: boolean;
    };
  }
}

/** What `lockedBackup` is told from. */
export const LOCKED_BACKUP_KEYS = [KEY_LOCKED_BACKUP, KEY_ACCOUNT] as const;

export function lockedBackup(records: Stored<(typeof LOCKED_BACKUP_KEYS)[number]>): CloudSnapshot | null {
  const { [KEY_LOCKED_BACKUP]: locked, [KEY_ACCOUNT]: account } = records;
  const isAsked = locked && !locked.isHidden && account?.linked && belongsTo(locked, companyOf(account));
  return isAsked ? locked.snapshot : null;
}

export async function askForKeyOf(snapshot: CloudSnapshot): Promise<void> {
  const company = companyOf(await storedRecord(KEY_ACCOUNT));
  await changeRecord(KEY_LOCKED_BACKUP, (stored) => {
    const known = stored && belongsTo(stored, company) ? stored : {};
    return { ...known, company_id: company.id, snapshot };
  });
}

export async function hideLockedBackup(): Promise<void> {
  await changeRecord(KEY_LOCKED_BACKUP, (stored) => stored && { ...stored, isHidden: true });
}

/** The owner wants a backup after all, or has found his card: the one that he put off waits again. */
export async function offerHiddenBackup(): Promise<CloudSnapshot | null> {
  await changeRecord(KEY_LOCKED_BACKUP, (stored) =>
    stored?.isHidden ? { ...stored, isHidden: false } : undefined,
  );
  return lockedBackup(await storageGet(localArea(), LOCKED_BACKUP_KEYS));
}

/** Whether the account's backup is still to be brought back, though it may have been put off. */
export async function isBackupAwaited(): Promise<boolean> {
  const stored = await storageGet(localArea(), LOCKED_BACKUP_KEYS);
  const { [KEY_LOCKED_BACKUP]: locked, [KEY_ACCOUNT]: account } = stored;
  return locked !== undefined && (!account || belongsTo(locked, companyOf(account)));
}

/** The owner has a snapshot back. Who took another from the server than the one that waits has put that off. */
export async function noteRestored(id: string, isFromServer: boolean): Promise<void> {
  const awaited = await storedRecord(KEY_LOCKED_BACKUP);
  if (awaited?.snapshot.snapshot_id === id) await stopAskingForKey();
  else if (isFromServer) await hideLockedBackup();
}

/** The owner has his data back, or the server has none of it. */
export async function stopAskingForKey(): Promise<void> {
  await storageRemove(localArea(), [KEY_LOCKED_BACKUP]);
}
