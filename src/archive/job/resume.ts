import { storedRecord } from '../../shared/storage';
import type { ArchiveSyncReply } from '../messages';
import { KEY_ARCHIVE_SYNC_JOB, KEY_ARCHIVE_SYNC_PROGRESS } from '../records';
import { setArchiveSyncProgress } from './progress';
import { isArchiveSyncRunning, runPortalArchiveSync } from './run-sync';
import { CUT_OFF } from './sync-texts';

/** Goes on with a sync that a lost connection or the browser's end cut off. */
export async function resumeArchiveSync(): Promise<ArchiveSyncReply> {
  const job = await storedRecord(KEY_ARCHIVE_SYNC_JOB);
  if (!job || isArchiveSyncRunning()) return { ok: true, skipped: true };
  return runPortalArchiveSync({ fromDate: job.fromDate, toDate: job.toDate }, false);
}

/** A sync ends with its worker; without this its progress would show it as running for ever. */
export async function noteCutOffSync(): Promise<void> {
  const progress = await storedRecord(KEY_ARCHIVE_SYNC_PROGRESS);
  if (!progress?.running || isArchiveSyncRunning()) return;
  const { updatedAt: _, cancelling: __, ...rest } = progress;
  await setArchiveSyncProgress({
    ...rest,
    running: false,
    phase: 'error',
    error: 'SYNC_CUT_OFF',
    detail: CUT_OFF,
  });
}
