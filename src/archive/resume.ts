import { neighbours } from '../core/neighbours';
import { storedRecord } from '../shared/storage';
import { KEY_ARCHIVE_SYNC_JOB } from './records';

declare module '../shared/messages' {
  interface Messages {
    /** Replies what the resumed sync came to, or `skipped` when there was none to resume. */
    'archive-resume-if-needed': { reply: unknown };
  }
}

/** Goes on with an archive sync that a lost connection paused. */
export async function resumeArchiveSync(): Promise<unknown> {
  const job = await storedRecord(KEY_ARCHIVE_SYNC_JOB);
  const { runSync } = neighbours.archive;
  if (job?.status !== 'paused_network' || !runSync) return { ok: true, skipped: true };
  return runSync({ fromDate: job.fromDate, toDate: job.toDate });
}
