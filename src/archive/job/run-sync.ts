/*
 * Runs the archive sync from the request to the stored outcome. A request passes the maintenance
 * notice and the lock, gets a logged-in portal tab, and goes to an engine that reads months or
 * repairs statuses. The engine works through callbacks: they fetch by the tab, renew its login,
 * save the finished months and tell the progress. Two module variables hold the lock and the wish
 * to cancel, so they live as long as the worker does. A sync that the owner began also keeps a job
 * record, from which a later one can go on.
 */
import { ensureLoggedInPortal } from '../../logins/logged-in-tab';
import type { Incoming } from '../../shared/messages';
import { textOf } from '../../shared/records';
import type { ArchiveSyncReply } from '../messages';
import { repairArchiveStatuses } from '../repair-statuses';
import { type ArchiveSyncResult, syncRange } from '../sync/sync-range';
import { maintenanceNotice } from './maintenance';
import { ownReceipts } from './own-receipts';
import { type PortalTab, portalTab, withOwnership } from './portal-tab';
import { setArchiveSyncProgress } from './progress';
import { type OpenReturns, scheduledReading } from './scheduled-reading';
import { reportSyncFailure } from './sync-diagnostics';
import { monthsDoneBefore, removeSyncJob, saveSyncJob } from './sync-job';
import { failed, isIncomplete, tellOutcome } from './sync-outcome';
import * as texts from './sync-texts';
import { tellQueue } from './tell-queue';

let inFlight = false;
let isCancelled = false;

export const isArchiveSyncRunning = (): boolean => inFlight;

/**
 * Copies a range of months from the portal into the archive; one sync at a time. One that the owner did
 * not ask for just now puts no login page in front of him. With `openReturns` it is
 * a scheduled one, and reads what is due today of whoever is logged in.
 */
export async function runPortalArchiveSync(
  message: Incoming<'portal-archive-sync'>,
  isAsked = message.autoSilent !== true,
  openReturns?: OpenReturns,
): Promise<ArchiveSyncReply> {
  const notice = await maintenanceNotice();
  if (notice !== null) {
    await setArchiveSyncProgress(failed('MAINTENANCE_MODE', notice));
    return { ok: false, error: 'MAINTENANCE_MODE', message: notice };
  }
  // Nothing is awaited between this check and the next line, so two calls that waited for the
  // notice together can't both get past it.
  if (inFlight) return { ok: true, alreadyRunning: true };
  inFlight = true;
  isCancelled = false;
  const request = { ...requestOf(message), openReturns };
  try {
    // The await matters: without it the catch would miss a rejection, and the finally would
    // release the lock while the sync still runs.
    return await sync(request, isAsked ? true : 'unseen');
  } catch (failure) {
    reportSyncFailure(failure);
    await setArchiveSyncProgress({ ...failed('ARCHIVE_SYNC_ERROR', texts.FAILED), ...request.range });
    return { ok: false, error: 'ARCHIVE_SYNC_ERROR' };
  } finally {
    inFlight = false;
    isCancelled = false;
  }
}

export async function cancelArchiveSync(): Promise<{ ok: true; wasRunning: boolean }> {
  if (!inFlight) return { ok: true, wasRunning: false };
  // This only raises a flag. The running engine learns of it through its isCancelled callback, so
  // the sync may go on for a while after this call has answered.
  isCancelled = true;
  await setArchiveSyncProgress({
    running: true,
    cancelling: true,
    step: 2,
    percent: 50,
    detail: texts.CANCELLING,
  });
  return { ok: true, wasRunning: true };
}

interface Request {
  range: { fromDate: string; toDate: string };
  taxRin: string;
  hydrateOnly: boolean;
  hydrateAll: boolean;
  repairStatuses: boolean;
  isSilent: boolean;
  openReturns?: OpenReturns;
}

function requestOf(message: Incoming<'portal-archive-sync'>): Request {
  // A flag counts only when it is exactly true; a missing one or a text such as "true" leaves it
  // off.
  return {
    range: { fromDate: textOf(message.fromDate), toDate: textOf(message.toDate) },
    taxRin: textOf(message.taxRin),
    hydrateOnly: message.hydrateOnly === true,
    hydrateAll: message.hydrateAll === true,
    repairStatuses: message.repairStatuses === true,
    isSilent: message.autoSilent === true,
  };
}

async function sync(request: Request, mayOpen: true | 'unseen'): Promise<ArchiveSyncReply> {
  const { range, isSilent } = request;
  const startedAt = Date.now();
  const atLogin = (percent: number, detail: string) => {
    // A silent sync leaves the last progress shown as it is while it looks for a login.
    if (isSilent) return;
    const progress = {
      running: true,
      step: 1,
      phase: 'session',
      percent,
      startedAt,
      ...range,
      detail,
    } as const;
    void setArchiveSyncProgress({ ...progress, fetchedCount: 0, addedCount: 0, duplicateSkippedCount: 0 });
  };
  atLogin(5, texts.begin(request));
  const found = await ensureLoggedInPortal({ mayOpen, onStep: (step) => atLogin(8, `الخطوة 1/4: ${step}`) });
  if (!found.ok) {
    // The caller hears of the missing login by the answer alone; the stored progress isn't turned
    // into a failure that the owner never asked for.
    if (isSilent) return { ok: false, silentWaitLogin: true, error: found.error };
    await setArchiveSyncProgress({ ...failed(found.error, texts.noLogin(found)), ...range });
    return found;
  }

  const tab = portalTab(await withOwnership(found), mayOpen);
  let isLeftToOwner = false;
  try {
    const result = await runEngine(request, tab, startedAt);
    // When the login was lost, the tab stays open, so that the owner can log in there. Otherwise
    // it is closed before the outcome is told, because the outcome says whether it was.
    isLeftToOwner = result.loginLost;
    const closedTempTab = !isLeftToOwner && (await tab.close());
    return await tellOutcome(result, range, tab.failure, closedTempTab);
  } catch (failure) {
    await tab.close();
    throw failure;
  }
}

async function runEngine(request: Request, tab: PortalTab, startedAt: number): Promise<ArchiveSyncResult> {
  const { range, hydrateOnly, hydrateAll, repairStatuses, isSilent, openReturns } = request;
  // Whoever is logged in decides whose documents these are; the number in the request only fills
  // in when the session names none.
  const taxRin = tab.taxRin || request.taxRin;
  const scope = { ...range, taxRin };
  // A sync that runs by itself must not take the place of a long one that the owner began.
  const isJob = !hydrateOnly && !isSilent;
  const done = isJob ? await monthsDoneBefore(scope) : [];
  // Does nothing for a sync that isn't a job. The months that are done go along each time, so that
  // a sync cut off between two months loses only the one it was reading.
  const saveJob = (status: 'running' | 'paused_network', months: readonly string[]) =>
    isJob && saveSyncJob(scope, status, months);
  saveJob('running', done);
  const engine = repairStatuses ? repairArchiveStatuses : syncRange;
  const result = await engine({
    ...{ ...scope, hydrateOnly, hydrateAll, completedMonths: done },
    ...(openReturns && (await scheduledReading(taxRin, openReturns))),
    fetchPortal: tab.fetchPortal,
    onMonthDone: (_month, completed) => saveJob('running', completed),
    sentReceipts: ownReceipts,
    onStored: tellQueue,
    onSessionExpired: tab.renew,
    // A function rather than the value, since the flag may change while the engine runs.
    isCancelled: () => isCancelled,
    onProgress(progress) {
      if (isSilent && repairStatuses) return;
      // Carried along with later progress, so that the next step told doesn't hide that the sync
      // is being cancelled.
      const cancelling = isCancelled || undefined;
      void setArchiveSyncProgress({ running: true, cancelling, startedAt, ...scope, ...progress });
    },
  });
  // What is missing is read by the next sync of the range, without the months that are done.
  if (result.pausedNetwork || isIncomplete(result)) saveJob('paused_network', result.completedMonths);
  else if (isJob) await removeSyncJob();
  return result;
}
