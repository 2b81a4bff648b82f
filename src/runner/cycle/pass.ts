import { claimTaxNumber } from '../../company/tax-numbers';
import { KEY_TOKEN } from '../../core/account/account-record';
import type { RunTrigger } from '../../core/neighbours';
import { idleItemCodes, maybeScanItemCodes } from '../../item-codes/scan/run-scans';
import { invoiceQueue } from '../../queue/chosen-queue';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { qSync } from '../../queue/sync';
import { storedRecord } from '../../shared/storage';
import { getRun, setRun } from '../../submissions/run-record';
import { RunStop, stopRun } from '../../submissions/stop';
import { enterWork } from '../entering/enter-work';
import { keepClaims } from '../entering/keep-claims';
import { idleInvalidReasons } from '../verdicts/idle-reasons';
import { isEmpty, type Work } from '../work';
import { applyStop } from './apply-stop';
import { endWaits, finishIdle } from './finish-idle';
import { mayRun } from './may-run';
import { ensurePortalLogin } from './portal-login';
import { readQueue, refreshQueue } from './queue-work';
import { sendReceipts } from './send-receipts';
import { ensureSigner } from './signer';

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
    await idleScans(queue, trigger);
    if (await isIdle(await readQueue(queue))) return await finishIdle(queue);
    if (!(await mayEnter(queue, trigger))) return await finishIdle(queue, '');
    // Neither portal nor token is troubled for invoices that can't be claimed.
    if (!queue.isInReach()) throw stopRun('error', 'SERVER_UNREACHABLE');

    const run = { ...(await ensurePortalLogin(trigger)), queue };
    // Only now is it known whose invoices can be entered.
    const work = await readQueue(queue, run.taxRin);
    if (await isIdle(work)) return await waitForOtherCompany(queue);
    if (!(await claimTaxNumber(run.taxRin, queue.company))) throw stopRun('wait_login', 'OTHER_COMPANY');
    const { receiptCandidates: receipts, ...invoices } = work;
    const isAll = await isIdle({ ...invoices, receiptCandidates: [] });
    const failed = receipts.length ? await sendReceipts(run, receipts, isAll) : undefined;
    if (isAll) return;
    await maybeScanItemCodes(queue, run.tabId, trigger);
    await ensureSigner(run.taxRin);
    await enterWork(run, work);
    if (failed) throw failed;
  } catch (failure) {
    if (!(failure instanceof RunStop)) throw failure;
    await applyStop(failure);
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

/** What can be found out for the invoices that no run takes up. */
async function idleScans(queue: InvoiceQueue, trigger: RunTrigger): Promise<void> {
  if (queue.keptBy === 'device') return;
  if (await mayFail(() => idleItemCodes(queue, trigger, () => ensurePortalLogin(trigger)))) await qSync();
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
