import type { PortalResult } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { MonthWindow } from '../month-windows';
import { normalizeReceipt } from '../normalize/receipt';
import type { SyncProgress } from './options';
import { politeFetch, politePause } from './polite';
import { PAGE_SIZE, pageOf, type ReadList } from './read-lists';
import { report, type SyncRun } from './run';

const MOST_PAGES = 10;

/** How this portal gives receipts: by date, only the latest ones, or not at all (any more in this run). */
export interface ReceiptSource {
  from: 'search' | 'recent' | 'none';
}

const isClosed = ({ status }: PortalResult) => status === 403 || status === 404;

/** A month's e-receipts. Many taxpayers have none, and the portal then keeps those pages closed. */
export async function readReceipts(
  run: SyncRun,
  source: ReceiptSource,
  window: MonthWindow,
  progress: SyncProgress,
): Promise<ReadList> {
  const docs: LedgerDocument[] = [];
  const dates = { DateTimeIssuedFrom: window.fromIso, DateTimeIssuedTo: window.toIso };
  const ask = (PageNo: number) => {
    const page = { PageSize: PAGE_SIZE, PageNo };
    const path =
      source.from === 'search'
        ? portalPath(PORTAL_PATHS.receiptSearch, { ...dates, ...page })
        : portalPath(PORTAL_PATHS.receiptRecent, page);
    return politeFetch(run, path, progress);
  };
  for (let page = 1; page <= Math.min(run.pace.maxPages, MOST_PAGES); page++) {
    report(run, progress);
    let answer = await ask(page);
    if (answer && isClosed(answer) && page === 1) {
      source.from = 'recent';
      answer = await ask(page);
    }
    if (!answer) return { docs, isComplete: false };
    if (isClosed(answer)) {
      source.from = 'none';
      return { docs, isComplete: true };
    }
    const found = pageOf(answer, ['result', 'receipts']);
    if (!found) return { docs, isComplete: false };
    run.counts.pagesFetched++;
    docs.push(...found.rows.map(normalizeReceipt));
    if (!found.rows.length || page >= (found.totalPages ?? 1)) {
      // The latest receipts are the same for every month.
      if (source.from === 'recent') source.from = 'none';
      return { docs, isComplete: true };
    }
    await politePause(run, run.pace.page);
  }
  return { docs, isComplete: false };
}
