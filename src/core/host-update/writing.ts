import { isRecent } from '../../shared/recent';
import { sessionArea, storageGet } from '../../shared/storage';

/** When the owner last wrote something on one of the extension's pages. */
export const KEY_WRITTEN_AT = 'quorvalen_written_at';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_WRITTEN_AT]: number;
  }
}

/** Long forms are kept and offered again; this is for the short ones. */
const PAUSE_MS = 30 * 60_000;

/** Whether somebody is filling in a form: its page goes with an update. */
export async function isWriting(): Promise<boolean> {
  const area = sessionArea();
  const stored = area && (await storageGet(area, [KEY_WRITTEN_AT]));
  return isRecent(stored?.[KEY_WRITTEN_AT] ?? 0, PAUSE_MS);
}
