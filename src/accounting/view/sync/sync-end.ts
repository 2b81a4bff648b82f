/*
 * Compares the stored progress before and after a change, and acts once a sync has ended. The
 * backup needs a change from running to done or cancelled, while the card's removal needs only a
 * whole end and runs through two timers.
 */
import { type ArchiveSyncProgress, KEY_ARCHIVE_SYNC_PROGRESS } from '../../../archive/records';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { counted, DOCUMENTS } from '../../../shared/arabic-count';
import { quietly } from '../../../shared/quietly';
import { workspace } from '../workspace';
import { dismiss, isWhole } from './progress-panel';

const SHOWN_MS = 4500;
const FADING_MS = 360;

/** After a change of the stored progress: new documents go into a backup, and a success goes by itself. */
export function syncMoved(
  before: ArchiveSyncProgress | undefined,
  now: ArchiveSyncProgress | undefined,
): void {
  if (!now || now.running || now.updatedAt === before?.updatedAt) return;
  if (before?.running && (now.phase === 'done' || now.phase === 'cancelled')) {
    const documents = now.totalStored ?? workspace.books?.outline.documents ?? 0;
    const reason = `بعد اكتمال سحب فواتير البوابة (${counted(documents, DOCUMENTS)})`;
    quietly(() => pageNeighbours.backup?.scheduleActionGroupBackup(reason));
  }
  if (!isWhole(now)) return;
  setTimeout(() => {
    // A newer sync or a dismissal during the wait means that the card belongs to another record,
    // or is gone.
    if (workspace.common[KEY_ARCHIVE_SYNC_PROGRESS]?.updatedAt !== now.updatedAt) return;
    document.getElementById('acc-sync-panel')?.classList.add('is-collapsing');
    setTimeout(dismiss, FADING_MS);
  }, SHOWN_MS);
}
