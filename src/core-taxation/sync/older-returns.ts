/*
 * Continues the archive of older returns from the stored position, without reading the current
 * lists again. The checks come first and answer with an error code; then the reader is loaded and
 * the batch loop runs, storing as it goes. Its outcome becomes both the final progress record and
 * the reply. All of it runs as the only job, so a whole reading can't write beside it.
 */
import { ensureLoggedInSapTab } from '../../logins/sap-tab';
import type { Incoming, ReplyOf } from '../../shared/messages';
import { asText, failureText } from '../../shared/text';
import { readSummaries } from '../position/form-summaries';
import { type SapSnapshot, withSummaries } from '../position/snapshot';
import { runSapAutoArchiveLoop } from './continue-archive';
import { syncFailureText } from './failure-texts';
import { finishedProgress } from './finished';
import { loadReader, markPaused } from './in-tab';
import { asOnlyJob, isPause, job } from './job';
import { hasSapPermission } from './portal-access';
import { setSapSyncProgress } from './progress';
import { positionRecord } from './store-position';
import { companyOnShow } from './whose-position';

type Reply = ReplyOf<'sap-sync-vat-history'>;

/** Goes on with the figures of older returns, for the position that is stored. */
export function runSapVatHistoryBackfill(request: Incoming<'sap-sync-vat-history'>): Promise<Reply> {
  return asOnlyJob<Reply>(async () => {
    if (!(await hasSapPermission())) return { ok: false, error: 'SAP_PERMISSION_REQUIRED' };
    const tab = await ensureLoggedInSapTab();
    if (!tab.ok) return { ok: false, error: tab.error, detail: tab.detail ?? '' };
    const taxRin = await companyOnShow(asText(request.taxRin));
    const snapshot = await positionRecord(taxRin).read();
    if (!snapshot) return { ok: false, error: 'SAP_SYNC_REQUIRED_FIRST' };
    // Failures within the batches come back as the outcome's pausedReason; this catch is for the
    // rest, such as a reader that could not be loaded. It runs before asOnlyJob clears
    // pauseRequested, which isPause still has to see.
    return readOlder(tab.tabId, taxRin, snapshot, request.maxBatch).catch(async (failure: unknown) => {
      const error = failureText(failure);
      const phase = isPause(error) ? 'paused' : 'error';
      await setSapSyncProgress({
        running: false,
        phase,
        percent: 0,
        detail: syncFailureText({ ok: false, error }, 'توقف استكمال الأرشيف'),
      });
      return { ok: false, error };
    });
  });
}

async function readOlder(
  tabId: number,
  taxRin: string,
  stored: SapSnapshot,
  maxBatch: unknown,
): Promise<Reply> {
  // Lets runSapSyncCancel find the page to mark; asOnlyJob clears it at the end.
  job.tabId = tabId;
  await loadReader(tabId);
  // The mark stays in the page after an earlier pause, and would stop this reading at its first
  // request.
  await markPaused(tabId, false);
  const outcome = await runSapAutoArchiveLoop({
    tabId,
    taxRin,
    snapshot: withSummaries(stored, readSummaries(stored.formSummaries)),
    maxBatch,
  });
  const { snapshot, counts, totalFetched } = outcome;
  await setSapSyncProgress(
    finishedProgress(taxRin, outcome, {
      done: (parsed) => `اكتمل أرشيف إقراراتك السابقة بالكامل (عددها ${parsed}) ✓`,
      paused: (parsed, total) => `تم حفظ أرقام إقراراتك مؤقتاً (${parsed} من ${total}).`,
    }),
  );
  // A paused archive also replies with ok; remainingCount tells how much is left, while the reason
  // is used only for the progress record.
  return { ok: true, taxRin, fetchedCount: totalFetched, remainingCount: counts.remainingCount, snapshot };
}
