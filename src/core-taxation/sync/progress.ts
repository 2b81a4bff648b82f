import { localArea, storageSet, storedRecord } from '../../shared/storage';
import type { SapArchiveCounts } from '../position/archive-targets';
import { KEY_SAP_SYNC_PROGRESS, type SapSyncProgress } from '../records';
import { job } from './job';

/** Replaces the whole record. A reading doesn't end because nobody could be told of it. */
export async function setSapSyncProgress(patch: Omit<SapSyncProgress, 'updatedAt'>): Promise<void> {
  const progress = { updatedAt: Date.now(), ...patch };
  await storageSet(localArea(), { [KEY_SAP_SYNC_PROGRESS]: progress }).catch(() => undefined);
}

export const PAUSED = 'تم إيقاف التحديث مؤقتاً بأمان بناءً على طلبك — كل ما تم سحبه محفوظ.';

/** A reading ends with its worker or browser; without this it would show as running for ever. */
export async function noteCutOffReading(): Promise<void> {
  const progress = await storedRecord(KEY_SAP_SYNC_PROGRESS);
  if (!progress?.running || job.isRunning) return;
  const { cancelling: _, ...known } = progress;
  await setSapSyncProgress({ ...known, running: false, phase: 'paused', detail: CUT_OFF });
}

const CUT_OFF = 'توقف التحديث قبل أن يكتمل — كل ما تم سحبه محفوظ، واضغط «تحديث من ساب ↻» ليكمل.';

/** How many of the older returns have been read, in percent. */
export function percentRead({ parsedCount, totalTargetCount }: SapArchiveCounts): number {
  return Math.round((parsedCount * 100) / Math.max(totalTargetCount, 1));
}
