import { belongsTo, companyOf } from '../company/company';
import { type AccountRecord, KEY_ACCOUNT } from '../core/account/account-record';
import { changeRecord, localArea, type Stored, storageGet, storedRecord } from '../shared/storage';
import type { CloudSnapshot } from './messages';

/**
 * The account's backup on the server that only the owner's key opens. It waits for him on every page, and also
 * after he has begun to work here, until he has brought it back.
 */
const KEY_LOCKED_BACKUP = 'quorvalen_locked_backup';

interface LockedBackup {
  company_id: string;
  snapshot: CloudSnapshot;
  /** The owner goes on without it, and is asked no more. */
  isHidden?: boolean;
}

declare module '../shared/storage' {
  interface StoredRecords {
    /** That of each company which was linked here; older versions kept the last one's alone. */
    [KEY_LOCKED_BACKUP]: LockedBackup | readonly LockedBackup[];
  }
}

/** What `lockedBackup` is told from. */
export const LOCKED_BACKUP_KEYS = [KEY_LOCKED_BACKUP, KEY_ACCOUNT] as const;
type Records = Stored<(typeof LOCKED_BACKUP_KEYS)[number]>;

export function lockedBackup(records: Records): CloudSnapshot | null {
  const locked = records[KEY_ACCOUNT]?.linked && awaitedOf(records);
  return locked && !locked.isHidden ? locked.snapshot : null;
}

export async function askForKeyOf(snapshot: CloudSnapshot): Promise<void> {
  const { id: company_id } = companyOf(await storedRecord(KEY_ACCOUNT));
  await changeAwaited((known) => ({ ...known, company_id, snapshot }));
}

export async function hideLockedBackup(): Promise<void> {
  await changeAwaited((locked) => locked && { ...locked, isHidden: true });
}

/** The owner wants a backup after all, or has found his card: the one that he put off waits again. */
export async function offerHiddenBackup(): Promise<CloudSnapshot | null> {
  await changeAwaited((locked) => (locked?.isHidden ? { ...locked, isHidden: false } : locked));
  return lockedBackup(await storageGet(localArea(), LOCKED_BACKUP_KEYS));
}

/** Whether the account's backup is still to be brought back, though it may have been put off: this one, or any. */
export async function isBackupAwaited(id?: string): Promise<boolean> {
  const awaited = awaitedOf(await storageGet(localArea(), LOCKED_BACKUP_KEYS));
  return awaited !== undefined && (id === undefined || awaited.snapshot.snapshot_id === id);
}

/** The owner has a snapshot back. Who took another from the server than the one that waits has put that off. */
export async function noteRestored(id: string, isFromServer: boolean): Promise<void> {
  if (await isBackupAwaited(id)) await stopAskingForKey();
  else if (isFromServer) await hideLockedBackup();
}

/** The owner has his data back, or the server has none of it. */
export async function stopAskingForKey(): Promise<void> {
  await changeAwaited(() => undefined);
}

function awaitedOf({ [KEY_LOCKED_BACKUP]: stored = [], [KEY_ACCOUNT]: account }: Records) {
  return [stored].flat().find(isOf(account));
}

/** The others' wait on for their accounts to be linked again. */
async function changeAwaited(change: (locked?: LockedBackup) => LockedBackup | undefined): Promise<void> {
  const isOwn = isOf(await storedRecord(KEY_ACCOUNT));
  await changeRecord(KEY_LOCKED_BACKUP, (stored = []) => {
    const all = [stored].flat();
    const own = all.find(isOwn);
    const changed = change(own);
    return changed === own ? undefined : [...all.filter((one) => one !== own), ...(changed ? [changed] : [])];
  });
}

const isOf = (account: AccountRecord | undefined) => (locked: LockedBackup) =>
  !account || belongsTo(locked, companyOf(account));
