import type { PortalResult } from '../../portal/calls/answers';
import { PORTAL_PATHS } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { OpenArchive } from '../archive';
import type { IsLate, MergeCounts } from '../merge/document-index';
import { isMonthRead } from '../month-readings';
import type { ArchiveSyncOptions, SyncProgress } from './options';

/** What one run counted; an outcome is a status code, else the state of the page's login. */
export interface SyncDiagnostics {
  searchStatuses: Record<string, number>;
  rawStatuses: Record<string, number>;
  sampleSearchKeys: string[];
  sampleRawKeys: string[];
  networkRetries: number;
  sessionRefreshes: number;
}

export interface SyncCounts extends MergeCounts {
  fetchedCount: number;
  hydratedCount: number;
  pagesFetched: number;
  rateLimitPauses: number;
  monthsProcessed: number;
  /** Receipts whose details the portal keeps closed: another sync brings none of them either. */
  closedReceiptsCount: number;
  /** Months of which the portal has more receipts than it gives: another sync brings them neither. */
  outOfReachMonths: string[];
}

/** Each kind of document has pages of its own that tell one in full. */
export type DetailedKind = 'invoice' | 'receipt';

/** What the parts of one run share. */
export interface SyncRun {
  options: ArchiveSyncOptions;
  pace: {
    page: number;
    month: number;
    raw: number;
    jitter: number;
    maxPages: number;
    /** Full documents that are asked for at once. */
    concurrency: number;
  };
  taxRin: string;
  /** As the first sale that was read names its seller; the latest are read first. */
  companyName: string;
  archive: OpenArchive;
  /** Why no further request is made. Once set, the run only saves what it holds. */
  stopped: null | 'cancelled' | 'network' | 'login';
  /** Requests that lose the login at once wait for the same renewal. */
  renewal: Promise<boolean> | null;
  /** Which of the paths to full documents answers. */
  detailPaths: Record<DetailedKind, number>;
  /** Documents whose own page never answered. */
  silent: Set<string>;
  /** The search's path, and the time that follows its days, as the portal last understood them. */
  searchForm: { path: string; time: string };
  counts: SyncCounts;
  diagnostics: SyncDiagnostics;
}

export function newRun(options: ArchiveSyncOptions, taxRin: string, archive: OpenArchive): SyncRun {
  const page = options.pageDelayMs ?? 550;
  return {
    options,
    pace: {
      page,
      month: options.monthDelayMs ?? 850,
      raw: options.rawDelayMs ?? Math.min(page, 110),
      jitter: options.jitterMs ?? 250,
      maxPages: options.maxPagesPerMonth || 50,
      concurrency: Math.min(Math.max(options.hydrateConcurrency || 3, 1), 4),
    },
    taxRin,
    companyName: '',
    archive,
    stopped: null,
    renewal: null,
    detailPaths: { invoice: 0, receipt: 0 },
    silent: new Set(),
    searchForm: { path: PORTAL_PATHS.documentSearch, time: '' },
    counts: {
      ...{ fetchedCount: 0, addedCount: 0, updatedCount: 0, duplicateSkippedCount: 0 },
      ...{ hydratedCount: 0, pagesFetched: 0, rateLimitPauses: 0, monthsProcessed: 0 },
      closedReceiptsCount: 0,
      outOfReachMonths: [],
    },
    diagnostics: {
      ...{ searchStatuses: {}, rawStatuses: {}, sampleSearchKeys: [], sampleRawKeys: [] },
      ...{ networkRetries: 0, sessionRefreshes: 0 },
    },
  };
}

/** Whether the run goes on; notices here that the owner cancelled it. */
export function goesOn(run: SyncRun): boolean {
  if (!run.stopped && run.options.isCancelled?.()) run.stopped = 'cancelled';
  return run.stopped === null;
}

export function report(run: SyncRun, progress: SyncProgress): void {
  const { fetchedCount, addedCount, updatedCount, duplicateSkippedCount } = run.counts;
  const counts = { fetchedCount, addedCount, updatedCount, duplicateSkippedCount };
  run.options.onProgress?.({ ...counts, ...progress });
}

/** Takes documents of the portal's lists into the archive, and counts them. */
export async function mergeNews(run: SyncRun, docs: readonly LedgerDocument[]): Promise<void> {
  const merged = await run.archive.merge(docs, lateIn(run));
  for (const name of ['addedCount', 'updatedCount', 'duplicateSkippedCount'] as const)
    run.counts[name] += merged[name];
}

const isValid = ({ status }: LedgerDocument) => status === 'valid';

/** What comes after its month was read whole, or counts otherwise since, may be unlike a return that was filed before. */
function lateIn({ archive }: SyncRun): IsLate {
  const { readings = {} } = archive.head;
  return (doc, before) =>
    before
      ? isValid(before) !== isValid(doc) || before.kind !== doc.kind
      : isMonthRead({ readings, syncedAt: 0 }, doc.monthKey, 0);
}

export function countOutcome(outcomes: Record<string, number>, answer: PortalResult): void {
  const outcome = String(answer.status || answer.state || 'net');
  outcomes[outcome] = (outcomes[outcome] ?? 0) + 1;
}
