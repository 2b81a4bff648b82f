import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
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
  /** Their search has found some: from then on, days of which it finds nothing have none. */
  isOpen?: boolean;
  /** The latest ones, for days that cannot be searched; none where those are closed, too. */
  latest: ReadList | null;
}

const NONE: ReadList = { docs: [], isComplete: true };

/** The e-receipts of some days. Many taxpayers have none, and the portal then keeps those pages closed. */
export async function readReceipts(
  run: SyncRun,
  source: ReceiptSource,
  days: DayRange,
  mostPages: number,
  progress: SyncProgress,
): Promise<ReadList> {
  if (source.latest?.docs.length === 0) return NONE;
  let refusal = 0;
  const from =
    (path: string, query: Record<string, string>): PortalList['ask'] =>
    async (_place, { page }) => {
      report(run, progress);
      const asked = portalPath(path, { ...query, PageSize: PAGE_SIZE, PageNo: page });
      const answer = await politeFetch(run, asked, progress);
      refusal = (page === 1 && isForbidden(answer) && answer?.status) || 0;
      return answer;
    };
  const dates = { DateTimeIssuedFrom: days.from + MIDNIGHT, DateTimeIssuedTo: days.to + MIDNIGHT };
  const found = await readList(run, { ...LIST, mostPages, ask: from(PORTAL_PATHS.receiptSearch, dates) });
  if (!refusal) {
    source.isOpen ||= found.docs.length > 0;
    return found;
  }
  if (refusal === 404 && source.isOpen) return NONE;
  if (!source.latest) {
    const ask = from(PORTAL_PATHS.receiptRecent, {});
    const recent = await readList(run, { ...LIST, mostPages: RECEIPT_PAGES, isCut: true, ask });
    if (!refusal && !recent.isComplete) return recent;
    source.latest = refusal ? NONE : recent;
  }
  return latestOf(source.latest, days);
}

/** Where there are more than the latest, they hold all of those days alone that they go back beyond. */
function latestOf({ docs, isCut }: ReadList, days: DayRange): ReadList {
  const oldest = docs.at(-1)?.dateIssued || days.from;
  return { docs, isComplete: !isCut || oldest < days.from };
}
