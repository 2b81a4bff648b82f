import { KEY_ARCHIVE_SYNC_PROGRESS } from '../archive/records';
import { KEY_SAP_SYNC_PROGRESS } from '../core-taxation/records';
import { quietly } from '../shared/quietly';
import { isRecent } from '../shared/recent';
import { localArea, storageGet } from '../shared/storage';
import { KEY_RUN_LOCK, RUN_LOCK_TTL_MS } from '../submissions/records';
import { type AutoRestoreResult, autoRestoreFromCloudIfEmpty } from './auto-restore';
import { autoBackup, type BackupOptions, type BackupResult } from './back-up';
import { KEY_AUTO_BACKUP, KEY_AUTO_BACKUP_META } from './records';
import { restLeft } from './rest';
import { isRestoring } from './restore-turn';
import { snapshotHeads } from './timeline';

const QUIET_MS = 2500;
const HOUR_MS = 3_600_000;

/** A sync that has told nothing for this long was cut off. */
const SYNC_SILENCE_MS = 5 * 60_000;

let waiting: ReturnType<typeof setTimeout> | undefined;

/** One snapshot for a burst of edits, a while after the last of them. */
export function scheduleActionGroupBackup(reason = '', options: BackupOptions = {}): void {
  saveIn(QUIET_MS, () => saveOrWait(reason, options));
}

/** Makes the snapshot that waits, if one does, at once: the page may not live to see its time come. */
export async function saveBeforeEnd(reason: string): Promise<void> {
  if (waiting !== undefined) await autoBackup(reason, 'action');
}

function saveIn(ms: number, save: () => Promise<number>): void {
  clearTimeout(waiting);
  waiting = setTimeout(() => {
    waiting = undefined;
    quietly(async () => {
      const wait = await save();
      // Edits since then have begun a wait of their own.
      if (wait > 0 && waiting === undefined) saveIn(wait, save);
    });
  }, ms);
}

/** Resolves how long the edits have to wait; 0 once they are saved. */
async function saveOrWait(reason: string, options: BackupOptions): Promise<number> {
  const rest = await restLeft();
  if (rest > 0) return rest;
  if (await isWorkUnderWay()) return QUIET_MS;
  const made = await autoBackup(reason || 'بعد مجموعة عمليات', 'action', options);
  // The snapshot that is being made may have been begun before them.
  return made.ok && made.skipped && made.reason === 'BUSY' ? QUIET_MS : 0;
}

/** A run, a restore and a sync with either portal change records all the time, and make one snapshot when they end. */
async function isWorkUnderWay(): Promise<boolean> {
  const stored = await storageGet(localArea(), [
    KEY_ARCHIVE_SYNC_PROGRESS,
    KEY_SAP_SYNC_PROGRESS,
    KEY_RUN_LOCK,
  ]);
  const isSyncing = [stored[KEY_ARCHIVE_SYNC_PROGRESS], stored[KEY_SAP_SYNC_PROGRESS]].some(
    (progress) => progress?.running === true && isRecent(progress.updatedAt, SYNC_SILENCE_MS),
  );
  const lock = stored[KEY_RUN_LOCK];
  const runs = lock !== undefined && isRecent(lock.at, RUN_LOCK_TTL_MS);
  return isSyncing || runs || isRestoring();
}

export type CheckResult = BackupResult | AutoRestoreResult | { ok: true; skipped: true; reason?: 'NOT_DUE' };

/** Makes the daily or the hourly snapshot when it is time. */
export async function runScheduledCheck(options: BackupOptions = {}): Promise<CheckResult> {
  const stored = await storageGet(localArea(), [KEY_AUTO_BACKUP, KEY_AUTO_BACKUP_META]);
  if (stored[KEY_AUTO_BACKUP] === false) return { ok: true, skipped: true };
  const restored = (await isRestoring())
    ? null
    : await autoRestoreFromCloudIfEmpty(options).catch(() => null);
  if (restored && 'restored' in restored) return restored;

  const { lastDailyAt = 0, lastHourlyAt = 0 } = stored[KEY_AUTO_BACKUP_META] ?? {};
  const now = new Date();
  const day = now.toLocaleDateString('sv');
  if ((await snapshotHeads()).length === 0)
    return autoBackup(`نسخة احتياطية أولية تلقائية (${day})`, 'daily', options);
  if (!isRecent(lastDailyAt, 24 * HOUR_MS))
    return autoBackup(`نسخة تلقائية يومية (${day})`, 'daily', options);
  const hour = `${String(now.getHours()).padStart(2, '0')}:00`;
  if (!isRecent(lastHourlyAt, HOUR_MS))
    return autoBackup(`نسخة تلقائية بالساعة (${hour})`, 'hourly', options);
  return { ok: true, skipped: true, reason: 'NOT_DUE' };
}
