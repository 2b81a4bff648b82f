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
    earlierSales: async (queued) => (await booksOfAccount())?.ask('earlierSales', { queued }) ?? null,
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

const loadOwn = booksLoader(connectThread());

/**
 * Those on show, unless they are a client's: his numbers and customers are none of the invoices that go out as the
 * account's own company.
 */
async function booksOfAccount(): Promise<Books | null> {
  await openWorkspace();
  const { books } = workspace;
  const { present } = await numbersOf(await linkedCompany());
  const isClients = present && books && ![present, NO_NUMBER].includes(books.company.rin);
  return isClients ? loadOwn(present) : books;
}

/** What scripts of the page may call. */
export * from './published';
