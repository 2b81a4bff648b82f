import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { normalizeReceipt } from '../normalize/receipt';
import { type DayRange, MIDNIGHT } from './day-range';
import type { SyncProgress } from './options';
import { PAGE_SIZE } from './pages';
import { isForbidden, politeFetch } from './polite';
import { type PortalList, type ReadList, readList } from './read-list';
import { mergeNews, report, type SyncRun } from './run';

export const RECEIPT_PAGES = 10;
const LIST = { names: ['result', 'receipts'], documentOf: normalizeReceipt };

/** What the run knows of the portal's receipts. */
export interface ReceiptSource {
  /** Whether their search finds any where there are some: then days of which it finds nothing have none. */
  isOpen?: boolean;
  /** The latest ones, for days that cannot be searched; none where those are closed, too. */
  latest: ReadList | null;
  /** Where there are more than the latest: from this day on all of them are here. */
  since?: string | undefined;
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
  const read = (path: string, query: Record<string, string>, list: Pick<PortalList, 'mostPages' | 'isCut'>) =>
    readList(run, {
      ...{ ...LIST, ...list },
      async ask(_place, { page }) {
        report(run, progress);
        const asked = portalPath(path, { ...query, PageSize: PAGE_SIZE, PageNo: page });
        const answer = await politeFetch(run, asked, progress);
        refusal = (page === 1 && isForbidden(answer) && answer?.status) || 0;
        return answer;
      },
    });
  const search = ({ from, to }: DayRange) =>
    read(
      PORTAL_PATHS.receiptSearch,
      { DateTimeIssuedFrom: from + MIDNIGHT, DateTimeIssuedTo: to + MIDNIGHT },
      { mostPages },
    );

  const found = await search(days);
  if (!refusal) {
    source.isOpen ||= found.docs.length > 0;
    return found;
  }
  const isNotFound = refusal === 404;
  if (isNotFound && source.isOpen) return NONE;
  if (!source.latest) {
    const latest = await read(PORTAL_PATHS.receiptRecent, {}, { mostPages: RECEIPT_PAGES, isCut: true });
    if (!refusal && !latest.isComplete) return latest;
    source.latest = refusal ? NONE : latest;
    const day = latest.docs[0]?.dateIssued.slice(0, 10);
    if (isNotFound && latest.isCut && day) {
      source.isOpen = (await search({ from: day, to: day })).docs.length > 0;
      if (source.isOpen) return NONE;
    }
    if (latest.isCut) source.since = await keepLatest(run, latest.docs);
  }
  if (!source.latest.isCut) return source.latest;
  const isComplete = source.since !== undefined && source.since < days.from;
  return { docs: [], isComplete, isOutOfReach: !isComplete };
}

/** Takes them in, whatever month is read; gives the day from which on they are all here, joined to those of before. */
async function keepLatest(run: SyncRun, docs: readonly LedgerDocument[]): Promise<string | undefined> {
  const { archive } = run;
  const oldest = docs.findLast(({ dateIssued }) => dateIssued);
  if (!oldest) return undefined;
  await archive.read([oldest.monthKey]);
  const isJoined = archive.documents.held(oldest) !== undefined;
  run.counts.fetchedCount += docs.length;
  await mergeNews(run, docs);
  const day = oldest.dateIssued.slice(0, 10);
  const { receiptsSince: earlier = day, syncedAt } = archive.head;
  const receiptsSince = isJoined && earlier < day ? earlier : day;
  // None of their months may look as if it had been read.
  const readings = Object.fromEntries(docs.map(({ monthKey }) => [monthKey, 0]));
  // What could not be written is written by the month's own save.
  await archive.save(() => ({ receiptsSince, readings, syncedAt })).catch(() => undefined);
  return receiptsSince;
}
