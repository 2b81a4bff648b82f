import { KEY_TOKEN } from '../../core/account/account-record';
import type { RunTrigger } from '../../core/neighbours';
import { idleItemCodes, maybeScanItemCodes } from '../../item-codes/scan/run-scans';
import { keepLogin } from '../../portal/calls/portal-call';
import { loggedInTab } from '../../portal/calls/portal-tabs';
import { invoiceQueue } from '../../queue/chosen-queue';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { outdatedBy } from '../../queue/outdated';
import { endWaitFor } from '../../queue/skipped';
import { NOT_PREPARED } from '../../queue/status';
import { qSync } from '../../queue/sync';
import { mayReachSites } from '../../shared/own-sites';
import { storedRecord } from '../../shared/storage';
import { getRun, setRun } from '../../submissions/run-record';
import { RunStop, stopRun } from '../../submissions/stop';
import { enterWork } from '../entering/enter-work';
import { keepClaims } from '../entering/keep-claims';
import type { PortalLogin } from '../portal/copies';
import { companyQuestion, isGuest } from '../taxpayer/own-company';
import { idleInvalidReasons } from '../verdicts/idle-reasons';
import { isEmpty, type Work } from '../work';
import { applyStop } from './apply-stop';
import { endWaits, finishIdle } from './finish-idle';
import { mayRun } from './may-run';
import { ensurePortalLogin } from './portal-login';
import { readQueue, refreshQueue } from './queue-work';
import { sendReceipts } from './send-receipts';

const ASKING_SERVER = 'بنسأل سيرفر كورفالين على الفواتير…';

/** One look at all that a run needs, in a fixed order, and then the work. A stop ends it. */
export async function runOnce(trigger: RunTrigger): Promise<void> {
  // Without an account nothing that the owner does on the portal would let it go on.
  if (!(await storedRecord(KEY_TOKEN))) return await endWaits('اربط حسابك على كورفالين الأول.');
  const queue = await invoiceQueue();
  try {
    await keepClaims(queue);
    if (!(await mayRun(queue, trigger))) return;
    await refreshQueue(trigger);
    if (trigger === 'manual') await endWaitFor(NOT_PREPARED, queue.company);
    await idleScans(queue, trigger);
    if (await isIdle(await readQueue(queue))) {
      await askForCompany(queue, trigger);
      return await finishIdle(queue);
    }
    const outdated = await outdatedBy(queue);
    if (outdated) throw stopRun('wait_login', outdated);
    if (!(await mayReachSites())) throw stopRun('wait_login', 'SITES_FORBIDDEN');
    if (!(await mayEnter(queue, trigger))) return await finishIdle(queue, '');
    // Neither portal nor token is troubled for invoices that can't be claimed.
    if (!queue.isInReach()) throw stopRun('error', 'SERVER_UNREACHABLE');

    const login = { ...(await ensurePortalLogin(trigger)), queue };
    keepLogin(login);
    // Only now is it known whose invoices can be entered.
    if (await isIdle(await readQueue(queue, login))) return await waitForOtherCompany(queue);
    const run = { ...login, isGuest: await isGuest(login, queue) };
    const work = await readQueue(queue, run);
    const { receiptCandidates: receipts, ...invoices } = work;
    const isAll = await isIdle({ ...invoices, receiptCandidates: [] });
    const failed = receipts.length ? await sendReceipts(run, receipts, isAll) : undefined;
    if (isAll) return;
    if (!run.isGuest) await maybeScanItemCodes(queue, run.tabId, trigger);
    await enterWork(run, work);
    if (failed) throw failed;
  } catch (failure) {
    if (!(failure instanceof RunStop)) throw failure;
    await applyStop(failure, await queue.release(failure.held));
  } finally {
    keepLogin(null);
  }
}

/** Whoever pressed the button sees what it waits for: the account server may take long. */
async function mayEnter(queue: InvoiceQueue, trigger: RunTrigger): Promise<boolean> {
  if (trigger !== 'manual' || queue.keptBy === 'server') return queue.mayEnter();
  await setRun({ text: ASKING_SERVER });
  const answer = await queue.mayEnter();
  await setRun({ text: '' });
  return answer;
}

/** The work is another company's. No timer opens the portal again and again for it. */
async function waitForOtherCompany(queue: InvoiceQueue): Promise<void> {
  await finishIdle(queue);
  await setRun({ tabOpened: true });
}

async function isIdle(work: Work): Promise<boolean> {
  const { held = [] } = await getRun();
  return isEmpty(work) && held.length === 0;
}

/** Item codes are registered for the account's company alone, also while no invoice waits for a run. */
async function askForCompany(queue: InvoiceQueue, trigger: RunTrigger): Promise<void> {
  const isAsked = trigger === 'manual' || (await getRun()).code === 'OTHER_COMPANY';
  const open = isAsked ? await loggedInTab() : null;
  if (!open) return;
  const login = { tabId: open.tabId, taxRin: open.session.taxRin };
  const question = await companyQuestion(login, queue);
  if (!question) return;
  await setRun(login);
  throw question;
}

/** What can be found out for the invoices that no run takes up. */
async function idleScans(queue: InvoiceQueue, trigger: RunTrigger): Promise<void> {
  if (queue.keptBy === 'device') return;
  const portal = {
    logIn: () => ensurePortalLogin(trigger),
    isOwn: async (login: PortalLogin) => (await companyQuestion(login, queue)) === null,
  };
  if (await mayFail(() => idleItemCodes(queue, trigger, portal))) await qSync();
  if (await mayFail(() => idleInvalidReasons(queue))) await qSync();
}

/** The run goes on, unless it was told to stop. */
async function mayFail(scan: () => Promise<boolean>): Promise<boolean> {
  try {
    return await scan();
  } catch (failure) {
    if (failure instanceof RunStop) throw failure;
    return false;
  }
}
