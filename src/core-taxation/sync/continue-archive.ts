import { counted, SECONDS } from '../../shared/arabic-count';
import { pause } from '../../shared/pause';
import { failureText } from '../../shared/text';
import { getArchiveProgressCounts, type SapArchiveCounts } from '../position/archive-targets';
import { isUnread } from '../position/form-summaries';
import { type SapSnapshot, withSummaries } from '../position/snapshot';
import { batchSize } from '../reader/collect-batch';
import { callReader } from './in-tab';
import { isPause, job } from './job';
import { setSapSyncProgress } from './progress';
import { storePosition } from './store-position';

interface Continuation {
  tabId: number;
  taxRin: string;
  snapshot: SapSnapshot;
  recalibrate?: boolean;
  maxBatch?: unknown;
}

export interface ArchiveOutcome {
  snapshot: SapSnapshot;
  /** Returns that were read, or found to have no figures. */
  totalFetched: number;
  counts: SapArchiveCounts;
  /** `user_paused`, or what stopped it; empty when it read all that the portal gives. */
  pausedReason: string;
}

const MOST_BATCHES = 30;
const BREATHER_MS = 2200;
const LOOK_MS = 250;
const SECONDS_A_RETURN = 1.45;

/** Reads the figures of older returns, a few at a time; each batch is stored before the next begins. */
export async function runSapAutoArchiveLoop(given: Continuation): Promise<ArchiveOutcome> {
  const { tabId, taxRin, recalibrate = false } = given;
  const maxBatch = batchSize(given.maxBatch);
  let { snapshot } = given;
  let typeCache = {};
  let totalFetched = 0;
  const count = () => getArchiveProgressCounts(snapshot.bundles, snapshot.formSummaries);
  const end = (pausedReason: string) => ({ snapshot, totalFetched, counts: count(), pausedReason });
  try {
    for (let batch = 0; count().remainingCount > 0; batch++) {
      if (batch === MOST_BATCHES) return end('batch_limit');
      await tellProgress(taxRin, count());
      // Also before the first: the lists were read a moment ago.
      await sapPoliteBreather(BREATHER_MS);
      if (job.pauseRequested) return end('user_paused');
      const { taxpayer, bundles, formSummaries } = snapshot;
      const read = await callReader(tabId, 'collectHistoricalBatch', {
        bundles,
        cachedFormSummaries: formSummaries,
        erpServiceUrl: taxpayer.erpServiceUrl,
        accountId: taxpayer.accountId,
        maxBatch,
        typeCache,
      });
      typeCache = read.typeCache;
      totalFetched += read.fetchedCount;
      const stored = await storePosition(
        taxRin,
        () => withSummaries(snapshot, { ...formSummaries, ...read.formSummaries }),
        recalibrate,
      );
      const isNew = (bundleId: string) => !formSummaries[bundleId];
      const learnt = Object.keys(read.formSummaries).filter(isNew);
      snapshot = stored.snapshot;
      // A portal that answers none of them now is asked another time.
      if (learnt.every((bundleId) => isUnread(read.formSummaries[bundleId]))) break;
    }
    return end('');
  } catch (failure) {
    const reason = failureText(failure);
    return end(isPause(reason) ? 'user_paused' : reason);
  }
}

/** Rests before a batch; a pause ends it early. */
async function sapPoliteBreather(milliseconds: number): Promise<void> {
  for (let left = milliseconds; left > 0 && !job.pauseRequested; left -= LOOK_MS)
    await pause(Math.min(left, LOOK_MS));
}

async function tellProgress(taxRin: string, counts: SapArchiveCounts): Promise<void> {
  const { parsedCount, totalTargetCount, remainingCount } = counts;
  const etaSeconds = Math.max(Math.round(remainingCount * SECONDS_A_RETURN), 5);
  await setSapSyncProgress({
    running: true,
    phase: 'backfilling',
    step: 3,
    percent: Math.min(55 + Math.round((42 * parsedCount) / Math.max(totalTargetCount, 1)), 98),
    taxRin,
    ...counts,
    etaSeconds,
    detail: `تم عرض بياناتك الأساسية — وجاري استكمال أرشيف إقراراتك السابقة تلقائياً (${parsedCount} من ${totalTargetCount} · متبقي نحو ${counted(etaSeconds, SECONDS)}) بدون أي ضغطة أخرى…`,
  });
}
