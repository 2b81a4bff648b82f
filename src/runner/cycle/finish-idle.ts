import { followCodeRequests } from '../../item-codes/scan/run-scans';
import type { InvoiceQueue, QueuedInvoice } from '../../queue/invoice-queue';
import type { RunPhase } from '../../submissions/records';
import { getRun, NO_TRIES, setRun, WAIT_OVER } from '../../submissions/run-record';
import { RUN_TEXT } from '../../submissions/run-text';
import { isAwaitingVerdict, loadSubmitted } from '../../submissions/submitted';
import { setRunAlarm, setStatusWatch } from '../alarms';
import { isWatching, readBackOnce } from '../verdicts/status-watch';

const OVER_WITHOUT_WORK: readonly (RunPhase | undefined)[] = [
  'waiting_login',
  'waiting_pin',
  'waiting_token',
  'entering',
  'submitting',
  'verifying',
  'error',
];

const NOTHING_LEFT = 'مفيش فواتير معتمدة بانتظار الإدخال.';

/** Ends a run that has nothing to enter, or may enter nothing. */
export async function finishIdle(queue: InvoiceQueue, text?: string): Promise<void> {
  if ((await loadSubmitted()).some(isAwaitingVerdict)) await readBackOnce(queue);
  await followCodeRequests().catch(() => undefined);
  await setStatusWatch(await isWatching());
  await endWaits(text ?? (await whatIsLeft(queue)));
}

/** Approved ones may have a reason of their own to wait. */
export async function whatIsLeft(queue: InvoiceQueue): Promise<string> {
  const isApproved = ({ status }: QueuedInvoice) => status === 'approved' || status === 'signing';
  return (await queue.items()).some(isApproved) ? RUN_TEXT.ALL_WAIT : NOTHING_LEFT;
}

/** Whatever the run waited for, it waits no more. */
export async function endWaits(text: string): Promise<void> {
  const { phase, code } = await getRun();
  // Its receipts may have waited for something, too.
  if (OVER_WITHOUT_WORK.includes(phase) || (phase === 'idle' && code))
    await setRun({
      ...WAIT_OVER,
      phase: 'idle',
      code: '',
      text,
      pin_needed: false,
      portalLoginAttempted: false,
      ...NO_TRIES,
    });
  await setRunAlarm(false);
}
