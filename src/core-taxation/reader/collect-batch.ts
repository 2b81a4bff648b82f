import { ERP_SERVICE } from '../portals';
import {
  getArchiveProgressCounts,
  listTargetFiledBundlesForArchive,
  type SapArchiveCounts,
} from '../position/archive-targets';
import type { SapBundle } from '../position/bundles';
import type { RequestStats } from '../position/collections';
import { type FormSummaries, isUnread, type SapFormSummary } from '../position/form-summaries';
import { type CollectorOptions, clientInPage } from './collect-live';
import { loginOfPage, type PortalPage, serviceAt } from './page-runtime';
import { fetchParsedSummaryForBundle, type TypeCache } from './read-return';

export interface BatchOptions extends CollectorOptions {
  bundles?: readonly SapBundle[];
  cachedFormSummaries?: FormSummaries;
  /** 1 to 12 returns; 8 when not given. */
  maxBatch?: number;
  erpServiceUrl?: string;
  /** Whose returns they are: under another login the portal has none of them. */
  accountId?: string;
  /** Grows from one batch to the next. */
  typeCache?: TypeCache;
  categoryOnly?: string;
}

export interface Batch extends SapArchiveCounts {
  ok: true;
  fetchedCount: number;
  formSummaries: FormSummaries;
  typeCache: TypeCache;
  requestStats: RequestStats;
}

/** Reads the figures of the next filed returns that aren't known yet. */
export async function collectHistoricalBatch(options: BatchOptions = {}): Promise<Batch> {
  const { bundles = [], categoryOnly, typeCache = {} } = options;
  const client = clientInPage(options);
  const login = loginOfPage(options.window ?? (globalThis as PortalPage)).accountId;
  if (options.accountId && login && login !== options.accountId) throw new Error('SAP_COMPANY_MISMATCH');
  const service = serviceAt(options.erpServiceUrl) || ERP_SERVICE;
  const formSummaries = { ...options.cachedFormSummaries };
  const next = listTargetFiledBundlesForArchive(bundles, { categoryOnly })
    .filter(({ bundleId }) => !formSummaries[bundleId])
    .slice(0, batchSize(options.maxBatch));
  let fetchedCount = 0;
  let failuresInARow = 0;
  for (const bundle of next) {
    // A portal that doesn't answer is left alone.
    if (failuresInARow >= 2) break;
    let summary: SapFormSummary | null;
    try {
      summary = await fetchParsedSummaryForBundle(client, service, bundle, typeCache, {
        markUnavailable: true,
      });
    } catch (failure) {
      // What was read is kept; what stopped the reader stops the next batch at its beginning.
      if (fetchedCount > 0) break;
      throw failure;
    }
    if (!summary) continue;
    formSummaries[bundle.bundleId] = summary;
    fetchedCount++;
    failuresInARow = isUnread(summary) ? failuresInARow + 1 : 0;
  }
  return {
    ok: true,
    fetchedCount,
    ...getArchiveProgressCounts(bundles, formSummaries, { categoryOnly }),
    formSummaries,
    typeCache,
    requestStats: client.getStats(),
  };
}

/** Between 1 and 12; 8 for none. */
export function batchSize(asked: unknown): number {
  return Math.min(Math.max(Math.trunc(Number(asked)) || 8, 1), 12);
}
