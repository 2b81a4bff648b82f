import { PORTAL_PATHS, portalPath } from '../portal/calls/paths';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { dayInMonth, isMonthKey, shiftYmFrom, utcDate } from '../tax-engine/periods';
import { openArchive } from './archive';
import { archiveOwner } from './archive-records';
import type { MergeCounts } from './merge/document-index';
import { uuidOf } from './merge/document-keys';
import { normalizeDocument } from './normalize/document';
import { hydrate } from './sync/hydrate';
import type { ArchiveSyncOptions, SyncProgress } from './sync/options';
import { PAGE_SIZE } from './sync/pages';
import { politeFetch } from './sync/polite';
import { NO_LIMIT, readList } from './sync/read-list';
import { countMerge, newRun } from './sync/run';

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
  /** Documents whose full form the portal did not give. */
  unfinishedCount: number;
  checkedAt: number;
}

interface Options extends ArchiveSyncOptions {
  /** A text that begins with the month; the present one without it. */
  monthKey?: string;
}

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
/** Nobody is told how far a check has come. */
const UNSEEN: SyncProgress = { step: 2, phase: 'fetching', percent: 0, detail: '' };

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
  const archive = await openArchive(owner);
  const run = newRun(options, owner, archive);
  const found = new Map<string, LedgerDocument>();

  /** All pages of an answer, or only the first one. */
  async function ask(direction: 'Sent' | 'Received', range: Record<string, string>, isCut = false) {
    const { docs, isComplete } = await readList(run, {
      ...{ isCut, mostPages: isCut ? 1 : NO_LIMIT },
      documentOf: (row) => normalizeDocument(row, owner, direction),
      ask(place) {
        const query = { ...range, direction, pageSize: PAGE_SIZE, ...place };
        return politeFetch(run, portalPath(PORTAL_PATHS.documentSearch, query), UNSEEN);
      },
    });
    for (const doc of docs) {
      const isOfMonth = !doc.dateIssued || doc.monthKey === monthKey || isInCairoMonth(doc, first, last);
      if (doc.uuid && isOfMonth) found.set(uuidOf(doc), doc);
    }
    return isComplete;
  }
  async function askAll(direction: 'Sent' | 'Received') {
    return {
      issued: await ask(direction, { issueDateFrom: low, issueDateTo: high }),
      submitted: await ask(direction, { submissionDateFrom: low, submissionDateTo: high }),
      newest: await ask(direction, {}, true),
    };
  }
  const [sent, received] = [await askAll('Sent'), await askAll('Received')];

  await archive.read([monthKey]);
  countMerge(run, await archive.merge([...found.values()]));
  const lacksLines = (doc: LedgerDocument) => !doc.hydrated || !doc.lines?.length;
  const isMeant = (doc: LedgerDocument) => found.has(uuidOf(doc)) && lacksLines(doc);
  const unfinishedCount = await hydrate(run, isMeant, { start: 0, span: 100, label: '' });
  await archive.save();
  const docs = archive.documents.docs.filter((doc) => doc.monthKey === monthKey);
  const valid = docs.filter(({ status }) => status === 'valid');
  const gates = {
    sent: sent.issued,
    received: received.issued,
    submissionDate: sent.submitted && received.submitted,
    cairoWindow: sent.newest && received.newest,
  };
  const { addedCount, updatedCount, duplicateSkippedCount } = run.counts;
  return {
    ok: true,
    monthKey,
    complete: unfinishedCount === 0 && Object.values(gates).every(Boolean),
    gates,
    sentCount: valid.filter(({ direction }) => direction === 'sale').length,
    receivedCount: valid.filter(({ direction }) => direction === 'purchase').length,
    ...{ addedCount, updatedCount, duplicateSkippedCount, unfinishedCount },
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
