import type { PortalResult } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { MonthWindow } from '../month-windows';
import { normalizeReceipt } from '../normalize/receipt';
import type { SyncProgress } from './options';
import { PAGE_SIZE } from './pages';
import { politeFetch } from './polite';
import { type PortalList, type ReadList, readList } from './read-list';
import { report, type SyncRun } from './run';

export const RECEIPT_PAGES = 10;
const LIST = { names: ['result', 'receipts'], documentOf: normalizeReceipt };

/** Whether the portal still lets receipts be searched in this run. */
export interface ReceiptSource {
  isOpen: boolean;
}

/** The e-receipts of a window. Many taxpayers have none, and the portal then keeps those pages closed. */
export async function readReceipts(
  run: SyncRun,
  source: ReceiptSource,
  window: MonthWindow,
  mostPages: number,
  progress: SyncProgress,
): Promise<ReadList> {
  let isClosed = false;
  const from =
    (path: string, query: Record<string, string>): PortalList['ask'] =>
    async (_place, { page }) => {
      report(run, progress);
      const asked = portalPath(path, { ...query, PageSize: PAGE_SIZE, PageNo: page });
      const answer = await politeFetch(run, asked, progress);
      isClosed = page === 1 && isForbidden(answer);
      return answer;
    };
  const dates = { DateTimeIssuedFrom: window.fromIso, DateTimeIssuedTo: window.toIso };
  const found = await readList(run, { ...LIST, mostPages, ask: from(PORTAL_PATHS.receiptSearch, dates) });
  if (!isClosed) return found;
  // The latest receipts are then all that the portal gives, and the same for every month.
  source.isOpen = false;
  const ask = from(PORTAL_PATHS.receiptRecent, {});
  const recent = await readList(run, { ...LIST, mostPages: RECEIPT_PAGES, isCut: true, ask });
  return isClosed ? { docs: [], isComplete: true } : recent;
}

const isForbidden = (answer: PortalResult | null) => answer?.status === 403 || answer?.status === 404;
