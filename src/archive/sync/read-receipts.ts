import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { normalizeReceipt } from '../normalize/receipt';
import { type DayRange, MIDNIGHT } from './day-range';
import type { SyncProgress } from './options';
import { PAGE_SIZE } from './pages';
import { isForbidden, politeFetch } from './polite';
import { type PortalList, type ReadList, readList } from './read-list';
import { report, type SyncRun } from './run';

export const RECEIPT_PAGES = 10;
const LIST = { names: ['result', 'receipts'], documentOf: normalizeReceipt };

/** What the run knows of the portal's receipts. */
export interface ReceiptSource {
  /** The latest ones, where they cannot be searched: all that the portal then gives, for every month. */
  latest: LedgerDocument[] | null;
}

/** The e-receipts of some days. Many taxpayers have none, and the portal then keeps those pages closed. */
export async function readReceipts(
  run: SyncRun,
  source: ReceiptSource,
  days: DayRange,
  mostPages: number,
  progress: SyncProgress,
): Promise<ReadList> {
  if (source.latest) return { docs: source.latest, isComplete: true };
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
  const dates = { DateTimeIssuedFrom: days.from + MIDNIGHT, DateTimeIssuedTo: days.to + MIDNIGHT };
  const found = await readList(run, { ...LIST, mostPages, ask: from(PORTAL_PATHS.receiptSearch, dates) });
  if (!isClosed) return found;
  const ask = from(PORTAL_PATHS.receiptRecent, {});
  const recent = await readList(run, { ...LIST, mostPages: RECEIPT_PAGES, isCut: true, ask });
  if (isClosed || recent.isComplete) source.latest = recent.docs;
  return isClosed ? { docs: [], isComplete: true } : recent;
}
