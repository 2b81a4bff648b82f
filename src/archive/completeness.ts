import type { PortalResult } from '../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../portal/calls/paths';
import { pause } from '../shared/pause';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { dayInMonth, isMonthKey, shiftYmFrom, utcDate } from '../tax-engine/periods';
import { openArchive } from './archive';
import { archiveOwner } from './archive-records';
import type { MergeCounts } from './merge/document-index';
import { normalizeDocument } from './normalize/document';
import { enrichFromRaw, rawPayload } from './sync/enrich';
import { type ListPlace, PAGE_SIZE, pageOf, pagesAfter, placeAfter } from './sync/read-lists';

/** What the portal answered for a month; a question counts only when every page of its answer came. */
export interface MonthCompleteness extends MergeCounts {
  ok: true;
  monthKey: string;
  complete: boolean;
  gates: { sent: boolean; received: boolean; submissionDate: boolean; cairoWindow: boolean };
  /** Valid sales and purchases of the month in the archive. */
  sentCount: number;
  receivedCount: number;
  totalMonthDocs: number;
  checkedAt: number;
}

interface Options {
  fetchPortal: (method: 'GET', path: string) => Promise<PortalResult>;
  taxRin?: string;
  /** A text that begins with the month; the present one without it. */
  monthKey?: string;
  pageDelayMs?: number;
}

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const MOST_PAGES = 50;

/**
 * Asks the portal for one month from three sides (by date of issue, by date of submission, and for the
 * newest documents), since documents of around midnight and late ones escape a single question.
 */
export async function checkMonthCompleteness(options: Options): Promise<MonthCompleteness> {
  const given = (options.monthKey ?? '').slice(0, 7);
  const monthKey = isMonthKey(given) ? given : shiftYmFrom(new Date(), 0);
  const owner = archiveOwner(options.taxRin);
  const [first, last] = [Date.parse(`${monthKey}-01`), Date.parse(dayInMonth(monthKey, 31))];
  const [low, high] = [utcDate(new Date(first - DAY_MS)), utcDate(new Date(last + DAY_MS))];
  const found = new Map<string, LedgerDocument>();

  async function ask(direction: 'Sent' | 'Received', range: Record<string, string>, maxPages: number) {
    let place: ListPlace = { pageNo: 1 };
    for (let page = 1; page <= maxPages; page++) {
      const query = { ...range, direction, pageSize: PAGE_SIZE, ...place };
      const answer = pageOf(await options.fetchPortal('GET', portalPath(PORTAL_PATHS.documentSearch, query)));
      if (!answer) return false;
      for (const row of answer.rows) {
        const doc = normalizeDocument(row, owner, direction);
        const isOfMonth = !doc.dateIssued || doc.monthKey === monthKey || isInCairoMonth(doc, first, last);
        if (doc.uuid && !found.has(doc.uuid) && isOfMonth) found.set(doc.uuid, doc);
      }
      if (!answer.rows.length || page >= pagesAfter(answer, page) || maxPages === 1) return true;
      place = placeAfter(answer, page);
      await pause(options.pageDelayMs ?? 550);
    }
    return false;
  }
  async function askAll(direction: 'Sent' | 'Received') {
    return {
      issued: await ask(direction, { issueDateFrom: low, issueDateTo: high }, MOST_PAGES),
      submitted: await ask(direction, { submissionDateFrom: low, submissionDateTo: high }, MOST_PAGES),
      newest: await ask(direction, {}, 1),
    };
  }
  const [sent, received] = [await askAll('Sent'), await askAll('Received')];

  const archive = await openArchive(owner);
  await archive.read([monthKey, ...[...found.values()].map((doc) => doc.monthKey)]);
  const isFull = (doc?: LedgerDocument) => Boolean(doc?.hydrated && doc.lines?.length);
  for (const [uuid, doc] of found) {
    if (isFull(doc) || isFull(archive.documents.held(doc))) continue;
    const answer = await options.fetchPortal('GET', portalPath(PORTAL_PATHS.documentRaw, { uuid }));
    const payload = rawPayload(answer, uuid);
    if (payload) found.set(uuid, enrichFromRaw(doc, payload, owner));
  }

  const merged = await archive.merge([...found.values()]);
  await archive.save();
  const docs = archive.documents.docs.filter((doc) => doc.monthKey === monthKey);
  const valid = docs.filter(({ status }) => status === 'valid');
  const gates = {
    sent: sent.issued,
    received: received.issued,
    submissionDate: sent.submitted && received.submitted,
    cairoWindow: sent.newest && received.newest,
  };
  return {
    ok: true,
    monthKey,
    complete: Object.values(gates).every(Boolean),
    gates,
    sentCount: valid.filter(({ direction }) => direction === 'sale').length,
    receivedCount: valid.filter(({ direction }) => direction === 'purchase').length,
    ...merged,
    totalMonthDocs: docs.length,
    checkedAt: Date.now(),
  };
}

/** Egypt is two hours ahead of UTC, three in summer. */
function isInCairoMonth({ dateIssued }: LedgerDocument, first: number, last: number): boolean {
  const issued = Date.parse(dateIssued);
  return [2, 3].some((hours) => {
    const time = issued + hours * HOUR_MS;
    return time >= first && time < last + DAY_MS;
  });
}
