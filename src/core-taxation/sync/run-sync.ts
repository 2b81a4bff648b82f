/*
 * Runs one reading of the SAP portal, from the checks before it to the answer for the page. A tab
 * is found or logged in, the reader is loaded into it, and what it collects is matched to a
 * company, normalized and stored before the older returns are worked through. Because the position
 * is stored first, a stop in that later, longer part doesn't lose it. Progress is written along
 * the way, since the answer comes only at the end. Once a tab is found, anything thrown is turned
 * into a failure answer by `failed`.
 */
import { BOOKS } from '../../accounting/records';
import { ensureLoggedInSapTab, findSapTab } from '../../logins/sap-tab';
import type { Incoming } from '../../shared/messages';
import { notifyOnce } from '../../shared/notify-once';
import { companyRecord } from '../../shared/storage';
import { waitForTabComplete } from '../../shared/tabs';
import { asText, failureText } from '../../shared/text';
import type { SapSynced, SapSyncFailure } from '../messages';
import { detectNewUrgentAlerts } from '../position/alert-state';
import type { SapAlert } from '../position/alerts';
import { getArchiveProgressCounts } from '../position/archive-targets';
import { reconcileSapIntoFilings } from '../position/filings';
import { readSummaries } from '../position/form-summaries';
import { normalizeSapSnapshot } from '../position/snapshot';
import { sanitizeKeyRin } from '../records';
import { type ArchiveOutcome, runSapAutoArchiveLoop } from './continue-archive';
import { syncFailureText } from './failure-texts';
import { finishedProgress } from './finished';
import { callReader, loadReader, markPaused } from './in-tab';
import { asOnlyJob, cooldownRemainingMs, isPause, job, noteRead, stopWhenPaused } from './job';
import { hasSapPermission, hasWorkspaceTab } from './portal-access';
import { PAUSED, setSapSyncProgress } from './progress';
import { positionRecord, storePosition } from './store-position';
import { companyOf, companyOnShow } from './whose-position';

type Request = Incoming<'sap-sync-run'>;

const TAB_WAIT_MS = 12_000;

/** Reads the whole position from the portal, then the figures of older returns. */
export function runSapPhase1Sync(request: Request): Promise<SapSynced | SapSyncFailure> {
  return asOnlyJob(async () => {
    const waitMs = cooldownRemainingMs();
    // `force` skips only this wait, not the permission check. Seconds are rounded up, so 1,200 ms
    // left is told as 2 seconds and a wait that still runs is never told as 0.
    if (request.force !== true && waitMs > 0)
      return { ok: false, error: 'SAP_COOLDOWN_ACTIVE', waitSeconds: Math.ceil(waitMs / 1000) };
    if (!(await hasSapPermission())) return { ok: false, error: 'SAP_PERMISSION_REQUIRED' };
    const tab = await findTab();
    if (typeof tab !== 'number') return tab;
    return readPosition(tab, request).catch(failed);
  });
}

async function findTab(): Promise<number | SapSyncFailure> {
  // Written only where no tab is found yet, because a login then has to come first. With a tab at
  // hand the progress starts at the 12 percent of `readPosition`.
  if (!(await findSapTab()))
    await setSapSyncProgress({
      running: true,
      phase: 'connecting',
      step: 1,
      percent: 6,
      detail: 'جاري تسجيل الدخول التلقائي لبوابة ساب في الخلفية…',
    });
  const tab = await ensureLoggedInSapTab();
  if (tab.ok) return tab.tabId;
  const { error, detail = '' } = tab;
  // A tab that isn't open counts as a resting state: the progress goes back to idle without a
  // text. Other errors stay visible with their explanation.
  const isIdle = error === 'SAP_TAB_NOT_OPEN';
  await setSapSyncProgress({
    running: false,
    percent: 0,
    ...(isIdle
      ? { phase: 'idle', detail: '' }
      : { phase: 'error', error, detail: syncFailureText({ ok: false, error, detail }) }),
  });
  return { ok: false, error, detail, hasWorkspaceTab: await hasWorkspaceTab() };
}

async function readPosition(tabId: number, request: Request): Promise<SapSynced> {
  job.tabId = tabId;
  await setSapSyncProgress({
    running: true,
    phase: 'connecting',
    step: 1,
    percent: 12,
    detail: 'جاري الاتصال بجلسة ساب بأمان لقراءة التزاماتك وإقراراتك…',
  });
  // The order counts: a page that is still loading would drop a script put into it, so the reader
  // goes in after the wait. The pause mark is cleared before collecting, so that one from an
  // earlier run doesn't hold for this one.
  await waitForTabComplete(tabId, TAB_WAIT_MS);
  await loadReader(tabId);
  await markPaused(tabId, false);
  const asked = asText(request.taxRin);
  // This is the company on show, which needn't be the one logged in to the portal. Its summaries
  // only go to the reader as a cache; `storePosition` later drops those whose bundle isn't in the
  // position read.
  const known = await positionRecord(await companyOnShow(asked)).read();
  // A pause asked for during the steps above takes effect here, before the long collecting starts.
  stopWhenPaused();
  await setSapSyncProgress({
    running: true,
    phase: 'fetching',
    step: 2,
    percent: 32,
    detail: 'جاري سحب الإقرارات، التنبيهات، الأرصدة، والمدفوعات الفعلية من ساب بهدوء…',
  });
  const collected = await callReader(tabId, 'collectLiveFromSapTab', {
    cachedFormSummaries: readSummaries(known?.formSummaries ?? {}),
  });
  if (!collected.ok) throw new Error(collected.error);
  await setSapSyncProgress({
    running: true,
    phase: 'reconciling',
    step: 2,
    percent: 52,
    detail: `تم سحب بياناتك الأساسية — جاري حفظ الأرصدة وإغلاق الفترات السابقة وضبط سنة ${new Date().getFullYear()} تلقائياً…`,
  });

  const { raw } = collected;
  // Settled before anything is stored: it throws where the login can't be matched to a company,
  // and then no books are touched.
  const taxRin = await companyOf(collected.snapshot, asked);
  const recalibrate = request.recalibrate === true;
  // Normalizing is handed over as a function because it needs the earlier position, which is read
  // inside the same write that replaces it.
  const stored = await storePosition(
    taxRin,
    (earlier) => normalizeSapSnapshot(raw, { earlier }),
    recalibrate,
  );
  const alertState = await companyRecord(BOOKS.sapAlertState, sanitizeKeyRin(taxRin)).read();
  // Compares the position from before this write with the new one, so `earlier` has to come from
  // `storePosition`; a read at this point would already give the new one.
  const urgent = detectNewUrgentAlerts(stored.earlier, stored.snapshot, alertState ?? {});
  await raiseNotice(urgent);

  const outcome = await continueArchive({ tabId, taxRin, snapshot: stored.snapshot, recalibrate }, request);
  noteRead();
  const { snapshot, counts } = outcome;
  const { newlyClosedCount } = stored.reconciliation;
  // The totals are counted again because the archive loop may have returned a newer snapshot.
  // Against empty filings a count of newly closed returns would mean nothing, so that one is kept
  // from the write above.
  const { closedTotal, openTotal, overdueTotal } = reconcileSapIntoFilings(snapshot, {});
  const reconciliation = { newlyClosedCount, closedTotal, openTotal, overdueTotal };
  const finished = finishedProgress(taxRin, outcome, {
    done: (parsed) =>
      `تم التحديث من ساب بالكامل — كل إقراراتك السابقة (إقرارات بالأرقام: ${parsed}) وأرصدتك ومدفوعاتك محدثة ومضبوطة لـ ${new Date().getFullYear()} ✓`,
    paused: (parsed, total) =>
      `تم حفظ بياناتك الأساسية وأرقام إقراراتك (${parsed} من ${total}) — عند الضغط على «تحديث من ساب ↻» لاحقاً سيكمل تلقائياً من حيث توقف.`,
  });
  await setSapSyncProgress({ ...finished, summary: snapshot.summary, reconciliation });
  return {
    ok: true,
    paused: finished.phase === 'paused',
    taxRin,
    snapshot,
    calibrationChanged: stored.changedFields,
    reconciliation,
    archiveCounts: counts,
    newUrgentAlerts: urgent.length,
  };
}

/**
 * With `skipAutoArchive` no older return is fetched: the snapshot goes back as it came, with its
 * present counts and a reason of its own for the stop.
 */
async function continueArchive(
  given: Parameters<typeof runSapAutoArchiveLoop>[0],
  { skipAutoArchive }: Request,
): Promise<Omit<ArchiveOutcome, 'totalFetched'>> {
  const { snapshot } = given;
  if (!skipAutoArchive) return runSapAutoArchiveLoop(given);
  const counts = getArchiveProgressCounts(snapshot.bundles, snapshot.formSummaries);
  return { snapshot, counts, pausedReason: 'left_out' };
}

async function raiseNotice(urgent: readonly SapAlert[]): Promise<void> {
  const [first, ...others] = urgent;
  if (!first) return;
  // With three urgent alerts the title says 3 and the text is the first alert's title followed by
  // a count of 2 others. With one alert nothing is added.
  const more = others.length > 0 ? ` (+ تنبيهات أخرى: ${others.length})` : '';
  const title = `كورفالين — تنبيهات والتزامات ساب (${urgent.length})`;
  await notifyOnce('qv-sap-alerts', title, first.title + more, 2);
}

/**
 * A pause arrives as a thrown error like the rest and is told apart by its text. The failure is
 * returned, not thrown again, so the caller gets an answer with `cancelled` set.
 */
async function failed(failure: unknown): Promise<SapSyncFailure> {
  const error = failureText(failure);
  const cancelled = isPause(error);
  const reply = { ok: false as const, cancelled, error };
  await setSapSyncProgress({
    running: false,
    phase: cancelled ? 'paused' : 'error',
    percent: 0,
    error,
    detail: cancelled ? PAUSED : syncFailureText(reply),
  });
  return reply;
}
