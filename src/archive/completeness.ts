import type { LedgerDocument } from '../tax-engine/ledger-document';
import { isMonthKey, shiftYmFrom } from '../tax-engine/periods';
import { openArchive } from './archive';
import { archiveOwner } from './archive-records';
import { lacksItsTax } from './document-gaps';
import type { MergeCounts } from './merge/document-index';
import { uuidOf } from './merge/document-keys';
import { monthWindow } from './month-windows';
import { rangeOf } from './sync/day-range';
import { hydrate } from './sync/hydrate';
import type { ArchiveSyncOptions, SyncProgress } from './sync/options';
import { readDocuments } from './sync/read-documents';
import { type ReadList, readWhole } from './sync/read-list';
import { RECEIPT_PAGES, type ReceiptSource, readReceipts } from './sync/read-receipts';
import { mergeNews, newRun } from './sync/run';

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

/** Nobody is told how far a check has come. */
const UNSEEN: SyncProgress = { step: 2, phase: 'fetching', percent: 0, detail: '' };

/**
 * Asks the portal for one month from three sides (by date of issue, by date of submission, and for the
 * newest documents), since late ones escape a single question.
 */
export async function checkMonthCompleteness(options: Options): Promise<MonthCompleteness> {
  const given = (options.monthKey ?? '').slice(0, 7);
  const monthKey = isMonthKey(given) ? given : shiftYmFrom(new Date(), 0);
  const owner = archiveOwner(options.taxRin);
  const startedAt = Date.now();
  const range = rangeOf(monthWindow(monthKey));
  const archive = await openArchive(owner);
  const run = newRun(options, owner, archive);
  const found = new Map<string, LedgerDocument>();

  function take({ docs, isComplete }: ReadList): boolean {
    for (const doc of docs)
      if (doc.uuid && (!doc.dateIssued || doc.monthKey === monthKey)) found.set(uuidOf(doc), doc);
    return isComplete;
  }
  async function askAll(direction: 'Sent' | 'Received') {
    const ask = (by: 'issueDate' | 'submissionDate') =>
      readWhole(range, run.pace.maxPages, (days, mostPages) =>
        readDocuments(run, { direction, days, by, mostPages, progress: () => UNSEEN }),
      );
    const newest = { direction, mostPages: 1, progress: () => UNSEEN };
    return {
      issued: take(await ask('issueDate')),
      submitted: take(await ask('submissionDate')),
      newest: take(await readDocuments(run, newest)),
    };
  }
  const [sent, received] = [await askAll('Sent'), await askAll('Received')];
  const latest: ReceiptSource = { latest: null };
  const receipts = take(
    await readWhole(range, RECEIPT_PAGES, (days, mostPages) =>
      readReceipts(run, latest, days, mostPages, UNSEEN),
    ),
  );
  const gates = {
    sent: sent.issued && receipts,
    received: received.issued,
    submissionDate: sent.submitted && received.submitted,
    cairoWindow: sent.newest && received.newest,
  };
  const isWhole = Object.values(gates).every(Boolean);

  await archive.read([monthKey]);
  await mergeNews(run, [...found.values()]);
  const isFound = (doc: LedgerDocument) => found.has(uuidOf(doc));
  const lacksLines = (doc: LedgerDocument) => !doc.hydrated || !doc.lines?.length;
  const pass = { start: 0, span: 100, label: '' };
  const unfinishedCount =
    (await hydrate(run, 'invoice', (doc) => isFound(doc) && lacksLines(doc), pass)) +
    (await hydrate(run, 'receipt', (doc) => isFound(doc) && lacksItsTax(doc), pass));
  await archive.save(() => ({
    readings: { [monthKey]: isWhole ? startedAt : 0 },
    ...(run.counts.pagesFetched === 0 && { syncedAt: archive.head.syncedAt }),
  }));
  await options.onStored?.(archive.documents.docs);
  const docs = archive.documents.docs.filter((doc) => doc.monthKey === monthKey);
  const valid = docs.filter(({ status }) => status === 'valid');
  const { addedCount, updatedCount, duplicateSkippedCount } = run.counts;
  return {
    ok: true,
    monthKey,
    complete: unfinishedCount === 0 && isWhole,
    gates,
    sentCount: valid.filter(({ direction }) => direction === 'sale').length,
    receivedCount: valid.filter(({ direction }) => direction === 'purchase').length,
    ...{ addedCount, updatedCount, duplicateSkippedCount, unfinishedCount },
    totalMonthDocs: docs.length,
    checkedAt: Date.now(),
  };
}
