import type { PortalResult } from '../../portal/calls/answers';
import { otherVersion, PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { fieldsOf, listOf, numberOf } from '../../shared/records';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { halvesOf, type MonthWindow } from '../month-windows';
import { normalizeDocument } from '../normalize/document';
import { textIn } from '../normalize/lookup';
import { extractSchemaKeys } from '../normalize/schema-keys';
import type { SyncProgress } from './options';
import { politeFetch, politePause } from './polite';
import { countOutcome, report, type SyncRun } from './run';

export const PAGE_SIZE = 100;

/** What a list gave; it is not complete when a page failed, or when there are more than may be asked for. */
export interface ReadList {
  docs: LedgerDocument[];
  isComplete: boolean;
  isTooLong?: boolean;
}

/** Reads all of a window: a list that is too long to be asked for at once in two halves of its days. */
export async function readWhole(
  window: MonthWindow,
  read: (window: MonthWindow) => Promise<ReadList>,
): Promise<ReadList> {
  const list = await read(window);
  const halves = list.isTooLong ? halvesOf(window) : [];
  if (!halves.length) return list;
  const whole: ReadList = { docs: [], isComplete: true };
  for (const half of halves) {
    const part = await readWhole(half, read);
    whole.docs.push(...part.docs);
    whole.isComplete &&= part.isComplete;
  }
  return whole;
}

/** One page of a list; null when the portal did not answer with one. */
export function pageOf(answer: PortalResult, names: readonly string[] = ['result']) {
  // The portal's "no content" is an empty list.
  if (answer.status === 204) return { rows: [], totalPages: null, token: '' };
  if (answer.status !== 200 || !answer.body) return null;
  const body = fieldsOf(answer.body);
  // An answer of another shape than known is a failure: it must not pass for an empty month.
  if (!names.some((name) => name in body)) return null;
  const { totalPages, continuationToken } = fieldsOf(body.metadata);
  const pages = numberOf(Number(totalPages ?? Number.NaN));
  return {
    rows: names.map((name) => listOf(body[name])).find((list) => list.length > 0) ?? [],
    totalPages: pages !== null && pages >= 1 ? pages : null,
    token: textIn(continuationToken),
  };
}

const NO_MORE = 'EndofResultSet';

/** How many pages a list has, as far as this page of it tells; after a full one there may be another. */
export function pagesAfter({ rows, totalPages, token }: ListPage, page: number): number {
  if (token && token !== NO_MORE) return page + 1;
  return totalPages ?? (!token && rows.length >= PAGE_SIZE ? page + 1 : page);
}

/** What the request for the next page says: a portal that gives a token wants it back in place of the number. */
export function placeAfter({ token }: ListPage, page: number): ListPlace {
  return token && token !== NO_MORE ? { continuationToken: token } : { pageNo: page + 1 };
}

type ListPage = NonNullable<ReturnType<typeof pageOf>>;
export type ListPlace = { pageNo: number } | { continuationToken: string };

/** The documents of a window that the owner sent or received. */
export async function readMonth(
  run: SyncRun,
  window: MonthWindow,
  direction: 'Sent' | 'Received',
  progress: (page: number, pages: number) => SyncProgress,
): Promise<ReadList> {
  const docs: LedgerDocument[] = [];
  let path: string = PORTAL_PATHS.documentSearch;
  let [from, to] = [window.fromDate, window.toDate];
  let place: ListPlace = { pageNo: 1 };
  let pages = 1;
  for (let page = 1; page <= run.pace.maxPages; page++) {
    const now = progress(page, pages);
    report(run, { ...now, fetchedCount: run.counts.fetchedCount + docs.length });
    const ask = () => {
      const range = { issueDateFrom: from, issueDateTo: to, direction, pageSize: PAGE_SIZE };
      return politeFetch(run, portalPath(path, { ...range, ...place }), now);
    };
    let answer = await ask();
    if (page === 1 && answer?.status === 400) {
      [from, to] = [window.fromIso, window.toIso];
      answer = await ask();
    }
    if (page === 1 && answer?.status === 404) {
      path = otherVersion(path);
      answer = await ask();
    }
    if (!answer) return { docs, isComplete: false };
    countOutcome(run.diagnostics.searchStatuses, answer);
    const found = pageOf(answer);
    if (!found) return { docs, isComplete: false };

    run.counts.pagesFetched++;
    if (!run.diagnostics.sampleSearchKeys.length && found.rows.length)
      run.diagnostics.sampleSearchKeys = extractSchemaKeys(found.rows[0]);
    docs.push(...found.rows.map((row) => normalizeDocument(row, run.taxRin, direction, window)));

    place = placeAfter(found, page);
    pages = pagesAfter(found, page);
    if (!found.rows.length || page >= pages) return { docs, isComplete: true };
    if (pages > run.pace.maxPages) break;
    await politePause(run, run.pace.page);
  }
  return { docs, isComplete: false, isTooLong: true };
}
