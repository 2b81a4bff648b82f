import { ownPageMessages } from '../core/message-table';
import { neighbours } from '../core/neighbours';
import { storedRecord } from '../shared/storage';
import { KEY_ARCHIVE_SYNC_JOB } from './records';

/** Goes on with an archive sync that a lost connection paused. */
async function resumeArchiveSync(): Promise<unknown> {
  const job = await storedRecord(KEY_ARCHIVE_SYNC_JOB);
  const { runSync } = neighbours.archive;
  if (job?.status !== 'paused_network' || !runSync) return { ok: true, skipped: true };
  return runSync({ fromDate: job.fromDate, toDate: job.toDate });
}

export const archiveMessages = ownPageMessages({ 'archive-resume-if-needed': resumeArchiveSync });
