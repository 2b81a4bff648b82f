import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { STATUS_SCHEMA_VERSION } from '../archive-records';
import { docNeedsHydration } from '../document-gaps';
import type { MonthWindow } from '../month-windows';
import { rangeOf } from './day-range';
import { hydrate } from './hydrate';
import type { SyncProgress } from './options';
import { politePause } from './polite';
import { readDocuments } from './read-documents';
import { type ReadList, reachOf, readWhole } from './read-list';
import { RECEIPT_PAGES, type ReceiptSource, readReceipts } from './read-receipts';
import { goesOn, mergeNews, type SyncRun } from './run';

/** Where a month stands in its run. */
export interface MonthPlace {
  window: MonthWindow;
  index: number;
  months: number;
  /** The archive has the month as it was on this day: only what was submitted since is read. */
  submittedSince?: string;
}

/**
 * Reads one month into the archive and saves it. True when the portal gave all of it that it gives, so that a later
 * run may pass it over.
 */
export async function syncMonth(run: SyncRun, place: MonthPlace, receipts: ReceiptSource): Promise<boolean> {
  const { window, index, months, submittedSince } = place;
  const startedAt = Date.now();
  const lists = await readLists(run, place, receipts);
  if (!lists) return false;

  // What belongs to another month is left to that one's own reading: it would look as if it had been read.
  const docs = lists
    .flatMap((list) => list.docs)
    .filter(({ monthKey }) => !monthKey || monthKey === window.monthKey);
  run.counts.fetchedCount += docs.length;
  run.counts.monthsProcessed++;
  if (docs.length) {
    await mergeNews(run, docs);
    // A busy shop's receipts take so long that they wait until the lists of all months are here.
    const isMeant = (doc: LedgerDocument) => docNeedsHydration(doc) && doc.monthKey === window.monthKey;
    await hydrate(run, 'invoice', isMeant, {
      start: Math.min(88, Math.round(10 + ((index + 0.9) / months) * 76)),
      span: Math.max(1, Math.round(76 / months)),
      label: `استكمال تفاصيل شهر ${window.monthKey}: `,
    });
  }
  const isAsked = goesOn(run);
  const reach = reachOf(lists);
  const isWhole = isAsked && reach.isComplete;
  const isOutOfReach = isAsked && reach.isOutOfReach === true;
  if (isOutOfReach) run.counts.outOfReachMonths.push(window.monthKey);
  // Earlier versions took the latest receipts for those of all months.
  const isMisread = isOutOfReach && (run.archive.head.statusSchemaVersion ?? 0) < STATUS_SCHEMA_VERSION;
  const noted = {
    readings: { [window.monthKey]: isWhole ? startedAt : 0 },
    attempts: { [window.monthKey]: isAsked ? startedAt : 0 },
  };
  try {
    // The news of a month say nothing of the rest.
    await run.archive.save(() => (submittedSince ? {} : noted), isMisread ? [window.monthKey] : []);
  } catch {
    // Not on the disk, so not done. The last save of the run tries again, and tells whether it could.
    return false;
  }
  return isWhole || isOutOfReach;
}

/** Sales, purchases and e-receipts; null when the run has stopped: a lost network leaves the month to the next one. */
async function readLists(
  run: SyncRun,
  place: MonthPlace,
  receipts: ReceiptSource,
): Promise<ReadList[] | null> {
  const { window, submittedSince } = place;
  const range = rangeOf(window);
  if (submittedSince) range.from = submittedSince;
  const by = submittedSince ? 'submissionDate' : 'issueDate';
  const readSide = (direction: 'Sent' | 'Received') =>
    readWhole(range, run.pace.maxPages, (days, mostPages) => {
      const progress = listProgress(place, direction);
      return readDocuments(run, { direction, days, by, mostPages, window, progress });
    });
  const sent = await readSide('Sent');
  if (!goesOn(run)) return null;
  await politePause(run, run.pace.page);
  const received = await readSide('Received');
  if (!goesOn(run)) return null;
  const slips = await readWhole(range, Math.min(run.pace.maxPages, RECEIPT_PAGES), (days, mostPages) =>
    readReceipts(run, receipts, days, mostPages, receiptProgress(place)),
  );
  // What a cancel interrupts is kept.
  return run.stopped === 'network' || run.stopped === 'login' ? null : [sent, received, slips];
}

function monthFields({ window, index, months }: MonthPlace) {
  return { monthKey: window.monthKey, monthIndex: index + 1, totalMonths: months };
}

function listProgress(place: MonthPlace, asked: 'Sent' | 'Received') {
  const { window, index, months } = place;
  const isSent = asked === 'Sent';
  const name = isSent ? 'المبيعات' : 'المشتريات';
  const percent = Math.min(88, Math.round(10 + ((index + (isSent ? 0 : 0.5)) / months) * 76));
  return (pageNo: number, totalPages: number): SyncProgress => {
    const of = totalPages > 1 ? ` من ${totalPages}` : '';
    return {
      ...{ step: 2, phase: 'fetching', percent, ...monthFields(place), pageNo, totalPages },
      direction: isSent ? 'sale' : 'purchase',
      detail: `جاري سحب ${name} · شهر ${window.monthKey} (${index + 1}/${months}) · صفحة ${pageNo}${of} · سحب منظم وآمن`,
    };
  };
}

function receiptProgress(place: MonthPlace): SyncProgress {
  const { window, index, months } = place;
  return {
    ...{ step: 3, phase: 'receipts', ...monthFields(place) },
    percent: Math.min(90, Math.round(10 + ((index + 0.85) / months) * 76)),
    detail: `فحص الإيصالات الإلكترونية · شهر ${window.monthKey} (${index + 1}/${months})`,
  };
}
