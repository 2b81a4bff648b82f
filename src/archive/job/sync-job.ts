import { quietly } from '../../shared/quietly';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { type ArchiveSyncJob, KEY_ARCHIVE_SYNC_JOB } from '../records';

/** The range and the company of a sync; both must be the same for it to go on where an earlier one ended. */
export type SyncScope = Pick<ArchiveSyncJob, 'fromDate' | 'toDate' | 'taxRin'>;

/** After this long documents may have been cancelled or sent in late, and every month is read again. */
const STALE_MS = 12 * 3_600_000;

/**
 * Months that an interrupted sync has done. The month in which it ended may have grown since, and is read
 * again.
 */
export async function monthsDoneBefore(scope: SyncScope): Promise<string[]> {
  const job = await storedRecord(KEY_ARCHIVE_SYNC_JOB).catch(() => undefined);
  const isSame =
    job?.fromDate === scope.fromDate && job.toDate === scope.toDate && job.taxRin === scope.taxRin;
  if (!isSame || Date.now() - job.updatedAt > STALE_MS) return [];
  const lastMonth = new Date(job.updatedAt).toISOString().slice(0, 7);
  return job.completedMonths.filter((month) => month < lastMonth);
}

export function saveSyncJob(
  scope: SyncScope,
  status: ArchiveSyncJob['status'],
  completedMonths: readonly string[],
): void {
  const job = { ...scope, status, completedMonths, updatedAt: Date.now() };
  quietly(() => storageSet(localArea(), { [KEY_ARCHIVE_SYNC_JOB]: job }));
}

export function removeSyncJob(): Promise<void> {
  return storageRemove(localArea(), [KEY_ARCHIVE_SYNC_JOB]);
}
