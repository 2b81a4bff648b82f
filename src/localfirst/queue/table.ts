import { KEY_Q_ITEMS } from '../../queue/records';
import { localArea, storageSet } from '../../shared/storage';
import type { LocalQueueItem } from './records';
import { rowsOf } from './store';

/** Between two writes passes at least this many times what the last one took. */
const REST = 4;

/**
 * The table of a long queue, as the pages show it. Writing it takes the browser so long that it follows
 * the invoices at some distance instead of holding up each of their steps.
 */
export function longTable(items: () => readonly LocalQueueItem[], isShown: () => boolean) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let restUntil = 0;

  async function write(): Promise<void> {
    clearTimeout(waiting);
    waiting = undefined;
    if (!isShown()) return;
    const start = Date.now();
    await storageSet(localArea(), { [KEY_Q_ITEMS]: rowsOf(items()) });
    restUntil = Date.now() + REST * (Date.now() - start);
  }

  return {
    write,
    writeSoon() {
      // The next write after a failed one has all that it lacked.
      waiting ??= setTimeout(() => write().catch(() => undefined), Math.max(0, restUntil - Date.now()));
    },
  };
}
