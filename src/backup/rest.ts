import { isRecent } from '../shared/recent';
import { changeRecord, storedRecord } from '../shared/storage';
import { KEY_AUTO_BACKUP_META } from './records';

const LONGEST_MS = 10 * 60_000;

/** That of a small company, which may be sent after every change. */
const SMALL_BYTES = 500_000;
/** What changes may send in the long run, beyond that. */
const BYTES_PER_MS = 8;

/**
 * A snapshot holds everything. After a large one, or one that took long on a slow line, the changes that follow are
 * saved together. To be told of an upload before it, since its page may be closed meanwhile, and after it.
 */
export async function restAfter(sentBytes: number, startedAt: number): Promise<void> {
  const from = Date.now();
  const forSize = (sentBytes - SMALL_BYTES) / BYTES_PER_MS;
  const ms = Math.min(Math.max(from - startedAt, forSize), LONGEST_MS);
  await changeRecord(KEY_AUTO_BACKUP_META, (meta) => ({ ...meta, rest: { from, ms } })).catch(
    () => undefined,
  );
}

/** How long changes alone still bring about no snapshot, whichever page made the last one. */
export async function restLeft(): Promise<number> {
  const { from = 0, ms = 0 } = (await storedRecord(KEY_AUTO_BACKUP_META))?.rest ?? {};
  return isRecent(from, ms) ? from + ms - Date.now() : 0;
}
