import type { NoPortalTab } from '../../logins/logged-in-tab';
import type { Failure } from '../../shared/messages';
import type { ArchiveSyncReply } from '../messages';
import type { ArchiveSyncProgress } from '../records';
import type { ArchiveSyncResult } from '../sync/sync-range';
import { setArchiveSyncProgress } from './progress';
import { reportSyncResult } from './sync-diagnostics';
import * as texts from './sync-texts';

/** Tells the pages and the caller how the sync ended. */
export async function tellOutcome(
  result: ArchiveSyncResult,
  range: { fromDate: string; toDate: string },
  loginFailure: NoPortalTab | null,
  closedTempTab: boolean,
): Promise<ArchiveSyncReply> {
  reportSyncResult(result);
  const { taxRin, totalStored, monthsProcessed, totalMonths } = result;
  if (result.loginLost) {
    const failure: Failure = { ok: false, error: 'PORTAL_LOGIN_REQUIRED' };
    const detail = texts.loginLost(totalStored, loginFailure);
    await setArchiveSyncProgress({ ...failed(failure.error, detail), ...range, taxRin, totalStored });
    return { ...result, ...failure, closedTempTab };
  }
  if (result.pausedNetwork) {
    const percent = Math.min(90, Math.round((monthsProcessed / (totalMonths || 1)) * 90));
    const detail = texts.networkLost(totalStored);
    const paused = { running: false, step: 2, phase: 'paused_network', percent, detail } as const;
    await setArchiveSyncProgress({ ...paused, taxRin, totalStored });
    return { ...result, closedTempTab };
  }
  const { fetchedCount, addedCount, updatedCount, duplicateSkippedCount, breakdown } = result;
  await setArchiveSyncProgress({
    ...{ running: false, step: 4, phase: result.cancelled ? 'cancelled' : 'done', percent: 100 },
    ...{ ...range, taxRin, monthsProcessed, totalMonths, totalStored, breakdown, closedTempTab },
    ...{ fetchedCount, addedCount, updatedCount, duplicateSkippedCount },
    ...(!result.cancelled && isPartial(result) && { error: 'ARCHIVE_INCOMPLETE' }),
    detail: result.cancelled ? texts.cancelled(result) : texts.done(result, closedTempTab),
  });
  return { ...result, closedTempTab };
}

/** The portal was there to the end, but did not give every month whole. */
export function isIncomplete({ cancelled, pausedNetwork, missingMonths }: ArchiveSyncResult): boolean {
  return !cancelled && !pausedNetwork && missingMonths.length > 0;
}

/** Something is missing that another sync may bring: months, or what belongs to single documents. */
export function isPartial({
  missingMonths,
  unfinishedCount,
}: Pick<ArchiveSyncResult, 'missingMonths' | 'unfinishedCount'>): boolean {
  return missingMonths.length > 0 || unfinishedCount > 0;
}

export function failed(error: string, detail: string): Omit<ArchiveSyncProgress, 'updatedAt'> {
  return { running: false, step: 1, phase: 'error', percent: 0, error, detail };
}
