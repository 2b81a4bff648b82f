import { KEY_ARCHIVE_SYNC_PROGRESS } from '../../archive/records';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { follow } from '../../shared/view/follow';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { followPeriod, THIS_YEAR } from '../period/periods';
import type { ChosenPeriod } from '../records';
import { paintFrame } from './frame';
import { followStoredBooks } from './live-reload';
import { completeArchive } from './sync/portal-sync';
import { syncMoved } from './sync/sync-end';
import { readLastTab, shownTab, showRoute } from './tab-route';
import {
  COMMON_KEYS,
  changeWorkspace,
  keepPeriods,
  onWorkspaceChange,
  openWorkspace,
  reloadBooks,
  workspace,
} from './workspace';

/** The lines that tell how long ago something was. */
const AGES_MS = 60_000;

/** The books: their frame, and whichever tab shows. Resolves once it is known which tab that is. */
export async function install(page: Document): Promise<boolean> {
  const region = page.getElementById('accounting-view');
  if (!region) return false;
  const paint = () => {
    if (!region.hidden) paintFrame(region);
  };
  onWorkspaceChange(paint);
  let loaded = workspace.books;
  onWorkspaceChange(() => {
    if (workspace.books === loaded) return;
    loaded = workspace.books;
    void completeArchive();
  });
  pageNeighbours.accounting = {
    show(tab, sub) {
      const shown = showRoute(tab, sub);
      paint();
      void openWorkspace();
      return shown;
    },
    async earlierSales() {
      await openWorkspace();
      return workspace.books?.ask('earlierSales', null) ?? { docs: [], numbers: [] };
    },
  };
  follow(COMMON_KEYS, (common) => {
    const before = workspace.common[KEY_ARCHIVE_SYNC_PROGRESS];
    changeWorkspace({ common });
    syncMoved(before, common[KEY_ARCHIVE_SYNC_PROGRESS]);
  });
  followStoredBooks();
  setInterval(paint, AGES_MS);
  await readLastTab();
  return true;
}

/** From here on what scripts of the page may call. */
export const reload = reloadBooks;
export const refresh = () => changeWorkspace({});
export const getActiveTab = shownTab;

export function switchTab(tab: string, { sub2 = '' } = {}): void {
  showRoute(tab, sub2);
  refresh();
}

/** The ledger, as far as the page has it: its documents lie in a thread of their own, and come for the next call. */
export function getAllDocs(): LedgerDocument[] {
  void workspace.books?.ask('documents', null).catch(() => undefined);
  const known = workspace.books?.answered('documents', null);
  return known && 'answer' in known ? [...known.answer] : [];
}

export function setPeriod(period: string | ChosenPeriod): void {
  const { books, periods } = workspace;
  const chosen = typeof period === 'string' ? { ...THIS_YEAR, preset: period } : period;
  if (books && periods) keepPeriods(followPeriod(periods, chosen, books.outline));
}
