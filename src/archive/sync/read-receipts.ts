import type { PortalResult } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { MonthWindow } from '../month-windows';
import { normalizeReceipt } from '../normalize/receipt';
import type { SyncProgress } from './options';
import { politeFetch, politePause } from './polite';
import { PAGE_SIZE, pageOf, pagesAfter, type ReadList } from './read-lists';
import { report, type SyncRun } from './run';

const MOST_PAGES = 10;

/** Whether the portal still lets receipts be searched in this run. */
export interface ReceiptSource {
  isOpen: boolean;
}

const isClosed = ({ status }: PortalResult) => status === 403 || status === 404;

/** The e-receipts of a window. Many taxpayers have none, and the portal then keeps those pages closed. */
export async function readReceipts(
  run: SyncRun,
  source: ReceiptSource,
  window: MonthWindow,
  progress: SyncProgress,
): Promise<ReadList> {
  const docs: LedgerDocument[] = [];
  let isRecent = false;
  const ask = (PageNo: number) => {
    const page = { PageSize: PAGE_SIZE, PageNo };
    const dates = { DateTimeIssuedFrom: window.fromIso, DateTimeIssuedTo: window.toIso };
    const path = isRecent
      ? portalPath(PORTAL_PATHS.receiptRecent, page)
      : portalPath(PORTAL_PATHS.receiptSearch, { ...dates, ...page });
    return politeFetch(run, path, progress);
  };
  const mostPages = Math.min(run.pace.maxPages, MOST_PAGES);
  for (let page = 1; page <= mostPages; page++) {
    report(run, progress);
    let answer = await ask(page);
    if (answer && isClosed(answer) && page === 1) {
      // The latest receipts are then all that the portal gives, and the same for every month.
      source.isOpen = false;
      isRecent = true;
      answer = await ask(page);
      if (answer && isClosed(answer)) return { docs, isComplete: true };
    }
    const found = answer && pageOf(answer, ['result', 'receipts']);
    if (!found) return { docs, isComplete: false };
    run.counts.pagesFetched++;
    docs.push(...found.rows.map(normalizeReceipt));
    const pages = pagesAfter(found, page);
    if (!found.rows.length || page >= pages) return { docs, isComplete: true };
    if (pages > mostPages && !isRecent) break;
    await politePause(run, run.pace.page);
  }
  return { docs, isComplete: isRecent, isTooLong: !isRecent };
}
