import { isRecent } from '../../shared/recent';
import { sessionArea, storageGet } from '../../shared/storage';

/** When the owner last wrote something on one of the extension's pages. */
export const KEY_WRITTEN_AT = 'quorvalen_written_at';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_WRITTEN_AT]: number;
  }
}

/** Longer than a meal or a meeting; at night nobody writes. */
const PAUSE_MS = 4 * 3_600_000;

/** Whether a form may be half filled in: what stands in it goes with its page. */
export async function isWriting(): Promise<boolean> {
  const area = sessionArea();
  const stored = area && (await storageGet(area, [KEY_WRITTEN_AT]));
  return isRecent(stored?.[KEY_WRITTEN_AT] ?? 0, PAUSE_MS);
}
