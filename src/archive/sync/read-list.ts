import type { PortalResult } from '../../portal/calls/answers';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { type DayRange, halvesOf, mayBeAsked } from './day-range';
import { type ListPlace, PAGE_SIZE, pageOf, pagesAfter, placeAfter } from './pages';
import { politePause } from './polite';
import type { SyncRun } from './run';

/** A list of the portal, as it is asked for page by page. */
export interface PortalList {
  /** Null once the run has stopped; `held` documents were read so far. */
  ask(place: ListPlace, at: { page: number; pages: number; held: number }): Promise<PortalResult | null>;
  documentOf(row: unknown): LedgerDocument;
  /** Under which names an answer may hold the rows. */
  names?: readonly string[];
  /** Counted in full pages, however short the portal's are. */
  mostPages: number;
  /** The first pages are all that is wanted. */
  isCut?: boolean;
}

/** What a list gave; it is not complete when a page failed, or when there are more than may be asked for. */
export interface ReadList {
  docs: LedgerDocument[];
  isComplete: boolean;
  isTooLong?: boolean;
  /** All that was wanted, and there are more. */
  isCut?: boolean;
  /** The portal gives no more of it, however often it is asked. */
  isOutOfReach?: boolean;
}

/** A list that never ends is a fault of the portal; a day of so many documents isn't. */
const NO_LIMIT = 1000;
const MOST_READINGS = 3;

/** Reads all of a range, each document once; in two halves where it is too long to be asked for at once. */
export async function readWhole(
  range: DayRange,
  mostPages: number,
  read: (range: DayRange, mostPages: number) => Promise<ReadList>,
): Promise<ReadList> {
  const halves = halvesOf(range);
  if (mayBeAsked(range)) {
    const list = await read(range, halves.length ? mostPages : NO_LIMIT);
    if (!list.isTooLong || !halves.length) return list;
  }
  const held = new Map<unknown, LedgerDocument>();
  const parts: ReadList[] = [];
  for (const half of halves) {
    const part = await readWhole(half, mostPages, read);
    for (const doc of part.docs) held.set(doc.uuid || doc, doc);
    parts.push(part);
  }
  return { docs: [...held.values()], ...reachOf(parts) };
}

/** Whether the parts are all that there is, or at least all that the portal gives. */
export function reachOf(parts: readonly ReadList[]): Pick<ReadList, 'isComplete' | 'isOutOfReach'> {
  const isComplete = parts.every((part) => part.isComplete);
  return {
    isComplete,
    isOutOfReach: !isComplete && parts.every((part) => part.isComplete || part.isOutOfReach),
  };
}

/**
 * Reads a list to its end. While it is read, documents come and go, and others move over to a page that was
 * read already: the list is read again until there are as many as the portal counts.
 */
export async function readList(run: SyncRun, list: PortalList): Promise<ReadList> {
  const held = new Map<unknown, LedgerDocument>();
  for (let reading = 1; ; reading++) {
    const { end, before, after } = await readPages(run, list, held);
    const docs = [...held.values()];
    if (end === 'cut') return { docs, isComplete: true, isCut: true };
    if (end !== 'last page') return { docs, isComplete: false, isTooLong: end === 'too long' };
    const hasShrunk = after < before;
    if (list.isCut || (!hasShrunk && docs.length >= after)) return { docs, isComplete: true };
    // New ones may go on coming; what was there at the beginning has to be here.
    if (reading === MOST_READINGS) return { docs, isComplete: !hasShrunk && docs.length >= before };
    await politePause(run, run.pace.page);
  }
}

/**
 * One reading, with the portal's own count of rows at its beginning and its end. Where it doesn't count, the
 * rows as they came stand for the latter: one that came twice has moved, and pushed another one out of sight.
 */
async function readPages(run: SyncRun, list: PortalList, held: Map<unknown, LedgerDocument>) {
  let place: ListPlace = { pageNo: 1 };
  let pages = 1;
  let rows = 0;
  let before: number | null = null;
  let earlier = '';
  const mostRows = list.mostPages * PAGE_SIZE;
  const ended = (end: 'last page' | 'cut' | 'failed' | 'too long', after: number | null = null) => ({
    end,
    before: before ?? 0,
    after: after ?? rows,
  });
  for (let page = 1; ; page++) {
    const answer = await list.ask(place, { page, pages, held: held.size });
    const found = answer && pageOf(answer, list.names ?? ['result']);
    if (!found) return ended('failed');
    run.counts.pagesFetched++;
    const uuids: string[] = [];
    for (const row of found.rows) {
      const doc = list.documentOf(row);
      held.set(doc.uuid || row, doc);
      uuids.push(doc.uuid);
    }
    rows += found.rows.length;
    before ??= found.totalRows;
    place = placeAfter(found, page);
    pages = pagesAfter(found, page);
    if (!found.rows.length || page >= pages) return ended('last page', found.totalRows);
    const expected = found.totalPages ? found.totalPages * found.rows.length : rows + 1;
    const isTooLong = expected > mostRows;
    // A portal that gives the same page again and again would never come to an end.
    const isRepeated = page > 1 && uuids.join() === earlier;
    if (list.isCut && (rows >= mostRows || isRepeated)) return ended('cut');
    if (!list.isCut && (isTooLong || isRepeated)) return ended(isTooLong ? 'too long' : 'failed');
    earlier = uuids.join();
    await politePause(run, run.pace.page);
  }
}
