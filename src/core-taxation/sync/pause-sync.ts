import { storedRecord } from '../../shared/storage';
import { KEY_SAP_SYNC_PROGRESS } from '../records';
import { markPaused } from './in-tab';
import { job } from './job';
import { setSapSyncProgress } from './progress';

/** Ends the present reading at the next request to the portal; the next one goes on from what is stored. */
export async function runSapSyncCancel(): Promise<{ ok: true; wasRunning: boolean }> {
  if (!job.isRunning) return { ok: true, wasRunning: false };
  job.pauseRequested = true;
  const { phase, step, percent } = (await storedRecord(KEY_SAP_SYNC_PROGRESS)) ?? {};
  await setSapSyncProgress({
    running: true,
    cancelling: true,
    phase,
    step,
    percent,
    detail: 'جاري الإيقاف المؤقت وحفظ كل الإقرارات المسحوبة…',
  });
  if (job.tabId !== undefined) await markPaused(job.tabId, true);
  return { ok: true, wasRunning: true };
}
