import { KEY_ARCHIVE_SYNC_PROGRESS } from '../../archive/records';
import { linkedCompany } from '../../company/linked-company';
import { numbersOf } from '../../company/tax-numbers';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { navigate } from '../../navigation/view/router';
import { closeDialog } from '../../shared/view/dialog';
import { follow } from '../../shared/view/follow';
import { type Books, booksLoader } from '../books';
import { NO_NUMBER } from '../companies';
import { choosePeriod } from '../period/periods';
import { isTabId } from '../tabs';
import { connectThread } from './connection';
import { DRAWER } from './document/document-drawer';
import { paintFrame } from './frame';
import { showAllOf } from './ledger/filters';
import { followStoredBooks } from './live-reload';
import { completeArchive } from './sync/portal-sync';
import { syncMoved } from './sync/sync-end';
import { hasTab, leaveMissingTab, readLastTab, showRoute } from './tab-route';
import {
  COMMON_KEYS,
  changeWorkspace,
  keepPeriods,
  onWorkspaceChange,
  openWorkspace,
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
    if (!region.hidden) leaveMissingTab();
    void completeArchive();
  });
  pageNeighbours.accounting = {
    show(tab, sub) {
      const shown = showRoute(tab, sub);
      closeDialog(DRAWER);
      paint();
      void openWorkspace();
      return shown;
    },
    hasTab: (tab) => isTabId(tab) && hasTab(tab),
    searchLedger(text) {
      showAllOf('all', text);
      navigate('accounting', { sub: 'ledger' });
      void openWorkspace().then(() => {
        if (workspace.books) keepPeriods(choosePeriod(workspace.periods!, 'all', workspace.books.outline));
      });
    },
    earlierSales: async (queued, client) =>
      (await booksOfSeller(client))?.ask('earlierSales', { queued }) ?? null,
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

const loadOther = booksLoader(connectThread());

/**
 * Those of the company as which an invoice goes out: the account's own, unless it is a client's. Another one's numbers
 * and customers, whose books may be on show, are none of its.
 */
async function booksOfSeller(client: string): Promise<Books | null> {
  await openWorkspace();
  const { books } = workspace;
  const seller = client || (await numbersOf(await linkedCompany())).present;
  const shown = books?.company.rin;
  const isOther = seller && shown !== seller && (client || shown !== NO_NUMBER);
  return isOther ? loadOther(seller) : books;
}

/** What scripts of the page may call. */
export * from './published';
