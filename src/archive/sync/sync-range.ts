import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { openArchive } from '../archive';
import { STATUS_SCHEMA_VERSION } from '../archive-records';
import { docNeedsHydration } from '../document-gaps';
import type { Breakdown } from '../merge/merge-docs';
import { buildMonthWindows, type MonthWindow, monthWindow } from '../month-windows';
import type { Totals } from '../stored/contents';
import { hydrate } from './hydrate';
import type { ArchiveSyncOptions } from './options';
import { politePause } from './polite';
import type { ReceiptSource } from './read-receipts';
import { readRecent } from './read-recent';
import {
  goesOn,
  mergeNews,
  newRun,
  report,
  type SyncCounts,
  type SyncDiagnostics,
  type SyncRun,
} from './run';
import { type MonthPlace, syncMonth } from './sync-month';

export interface ArchiveSyncResult extends SyncCounts {
  /** False when the run ended before its range for lack of a network or a login. */
  ok: boolean;
  cancelled: boolean;
  pausedNetwork: boolean;
  /** The portal's login was lost and could not be renewed. */
  loginLost: boolean;
  hydrateOnly: boolean;
  taxRin: string;
  totalMonths: number;
  completedMonths: string[];
  /** Months of the range that the portal did not give whole. */
  missingMonths: string[];
  zeroAmountValidCount: number;
  unhydratedRemainingCount: number;
  /** Documents of the range whose full form the portal did not give, but may yet. */
  unfinishedCount: number;
  totalStored: number;
  breakdown: Breakdown;
  diagnostics: SyncDiagnostics;
  syncedAt: number;
}

/**
 * Copies the documents of a range of months from the portal into the archive, the newest month first.
 * Each month is saved when it is read, so that a run that was cut off goes on where it ended. Rejects
 * when the archive cannot be read or written.
 */
export async function syncRange(options: ArchiveSyncOptions): Promise<ArchiveSyncResult> {
  const taxRin = digitsOf(options.taxRin);
  const windows = [
    ...buildMonthWindows(options.fromDate, options.toDate, options),
    ...(options.earlierMonths ?? []).map((month) => monthWindow(month)),
  ];
  const archive = await openArchive(taxRin);
  // However this run ends, no earlier version has read anything of it. The last save tells whether it could be stored.
  if (Object.keys(archive.contents().months).length === 0)
    await archive
      .save(() => ({ statusSchemaVersion: STATUS_SCHEMA_VERSION, syncedAt: archive.head.syncedAt }))
      .catch(() => undefined);
  const run = newRun(options, taxRin, archive);
  const completed = new Set(options.completedMonths);

  if (!options.hydrateOnly) await syncMonths(run, windows, completed);
  const unfinishedCount = await sweep(run, windows);
  const missing = options.hydrateOnly
    ? []
    : windows.map(({ monthKey }) => monthKey).filter((month) => !completed.has(month));
  const readAll = !options.hydrateOnly && windows.length >= 12;
  const isCurrent =
    run.stopped === null && missing.length === 0 && (options.stampStatusSchema === true || readAll);
  return { ...(await finish(run, windows, [...completed], missing, isCurrent)), unfinishedCount };
}

async function syncMonths(
  run: SyncRun,
  windows: readonly MonthWindow[],
  completed: Set<string>,
): Promise<void> {
  const receipts: ReceiptSource = { latest: null };
  for (const [index, window] of windows.entries()) {
    if (!goesOn(run)) return;
    if (completed.has(window.monthKey)) {
      run.counts.monthsProcessed++;
      continue;
    }
    const place = { window, index, months: windows.length };
    if ((await syncNews(run, place, receipts)) || (await syncMonth(run, place, receipts))) {
      completed.add(window.monthKey);
      await Promise.resolve(run.options.onMonthDone?.(window.monthKey, [...completed])).catch(
        () => undefined,
      );
    }
    if (goesOn(run) && index < windows.length - 1) await politePause(run, run.pace.month);
  }
  const hasSearch = Object.keys(run.diagnostics.searchStatuses).some((outcome) => /^20/.test(outcome));
  if (hasSearch || !goesOn(run)) return;
  const recent = await readRecent(run, windows);
  run.counts.fetchedCount += recent.length;
  await mergeNews(run, recent);
}

/** Where the archive lacks no more than the news of a month; a portal that can't tell them is asked for all of it. */
async function syncNews(run: SyncRun, place: MonthPlace, receipts: ReceiptSource): Promise<boolean> {
  const { submittedSince, earlierMonths = [] } = run.options;
  if (!submittedSince || earlierMonths.includes(place.window.monthKey)) return false;
  return syncMonth(run, { ...place, submittedSince }, receipts);
}

/** Asks once more for the full documents that are still missing; a long range makes up for the whole archive. */
async function sweep(run: SyncRun, windows: readonly MonthWindow[]): Promise<number> {
  const { hydrateOnly, hydrateAll } = run.options;
  const months = new Set(windows.map(({ monthKey }) => monthKey));
  const isWhole = hydrateOnly || hydrateAll || windows.length >= 6;
  const isMeant = (month: string) => isWhole || months.has(month);
  const stored = Object.entries(run.archive.contents().months);
  await run.archive.read(
    stored.filter(([month, { unhydrated }]) => unhydrated > 0 && isMeant(month)).map(([month]) => month),
  );
  const isLacking = (doc: LedgerDocument) => docNeedsHydration(doc) && isMeant(doc.monthKey);
  const invoices = await hydrate(
    run,
    'invoice',
    isLacking,
    hydrateOnly
      ? { start: 12, span: 41, label: 'استكمال تلقائي لتفاصيل المبالغ والضرائب (بدون تكرار): ' }
      : { start: 82, span: 4, label: 'تعبئة تفاصيل المبالغ والضرائب (T1/T4) من البوابة: ' },
  );
  const receipts = await hydrate(run, 'receipt', isLacking, {
    ...(hydrateOnly ? { start: 53, span: 41 } : { start: 86, span: 9 }),
    label: 'استكمال ضريبة الإيصالات الإلكترونية من البوابة: ',
  });
  return invoices + receipts - run.counts.closedReceiptsCount;
}

async function finish(
  run: SyncRun,
  windows: readonly MonthWindow[],
  completedMonths: string[],
  missingMonths: string[],
  isCurrent: boolean,
): Promise<Omit<ArchiveSyncResult, 'unfinishedCount'>> {
  const { archive, options, diagnostics, counts, stopped } = run;
  const detail = 'حفظ الدفاتر المحاسبية وتحديث الملخصات…';
  report(run, { step: 4, phase: 'saving', percent: 96, detail });
  const now = Date.now();
  // Whoever lost the login before a month was read has nothing newer than before.
  const syncedAt = counts.pagesFetched && counts.monthsProcessed ? now : archive.head.syncedAt;
  let totals!: Totals;
  await archive.save((stored) => {
    totals = stored;
    return {
      ...(isCurrent && { statusSchemaVersion: STATUS_SCHEMA_VERSION }),
      ...(run.companyName && { companyName: run.companyName }),
      fromDate: windows.at(-1)!.fromIso,
      toDate: windows[0]!.toIso,
      lastDiag: {
        searchStatuses: diagnostics.searchStatuses,
        rawStatuses: diagnostics.rawStatuses,
        sampleSearchKeys: diagnostics.sampleSearchKeys.slice(0, 20),
        sampleRawKeys: diagnostics.sampleRawKeys.slice(0, 20),
        hydratedCount: counts.hydratedCount,
        zeroAmountValid: totals.zeroAmounts,
        unhydratedRemaining: totals.unhydrated,
        at: now,
      },
      syncedAt,
    };
  });
  await options.onStored?.(archive.documents.docs);
  const { count, unhydrated, zeroAmounts, ...breakdown } = totals;
  return {
    ok: stopped === null || stopped === 'cancelled',
    cancelled: stopped === 'cancelled',
    pausedNetwork: stopped === 'network' || stopped === 'login',
    loginLost: stopped === 'login',
    hydrateOnly: options.hydrateOnly === true,
    taxRin: run.taxRin,
    ...counts,
    totalMonths: options.hydrateOnly ? 0 : windows.length,
    completedMonths,
    missingMonths,
    zeroAmountValidCount: zeroAmounts,
    unhydratedRemainingCount: unhydrated,
    totalStored: count,
    breakdown,
    diagnostics,
    syncedAt,
  };
}
