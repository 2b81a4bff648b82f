import { sellUnder } from '../../company/tax-numbers';
import type { PortalResult } from '../../portal/calls/answers';
import { isRefused } from '../../portal/calls/guard-portal';
import { oneTimeCall } from '../../portal/calls/one-time-call';
import { rememberSkipped } from '../../queue/skipped';
import { counted, RECEIPTS } from '../../shared/arabic-count';
import { setRun } from '../../submissions/run-record';
import { RunStop, stopRun } from '../../submissions/stop';
import { type DocumentOwner, dropSubmissions } from '../../submissions/submitted';
import type { Run } from '../cycle/portal-login';
import { refusalText } from '../entering/refusal-text';
import type { ReceiptBatch } from './batch';
import { continueBehind, leaveInvalid } from './chains';
import { followReceipts } from './follow-receipts';
import type { ReceiptItem } from './receipt-of';
import { leftOut, listedAmong } from './receipt-states';
import { recordBatch, settleUpload } from './sent-batches';
import { takeReceipts } from './sent-elsewhere';
import {
  blamesReceipts,
  isChainRefused,
  namesKnown,
  outcomeOf,
  submitReceiptBulk,
  type UploadOutcome,
} from './upload';

export interface Sender {
  run: Run;
  owner: DocumentOwner;
  chainKey: string;
  claimedAt: number;
  /** Puts receipts behind those that the portal has taken by now. */
  fill(items: readonly ReceiptItem[]): Promise<ReceiptBatch>;
}

/** So many receipts in a row are refused for something that they share, as their seller. */
const SHARED_FAULT = 3;

const REFUSED_IN_A_ROW = 'REFUSED_IN_A_ROW';

interface Refused {
  item: ReceiptItem;
  answer: PortalResult;
}

/**
 * Sends receipts that are claimed. One faulty receipt has its whole batch refused: the halves then go one after
 * the other, until it stands alone. Throws the run's stop where that can't be the reason.
 */
export async function sendBatch(
  sender: Sender,
  whole: ReceiptBatch,
): Promise<{ count: number; refused: number }> {
  const { queue } = sender.run;
  const total = whole.receipts.length;
  const halves: ReceiptItem[][] = [];
  /** Refused alone, while it isn't known that the portal takes receipts at all. */
  let doubtful: Refused[] = [];
  let count = 0;
  let refused = 0;
  const tellRefused = async () => {
    await refuse(sender, doubtful);
    refused += doubtful.length;
    doubtful = [];
  };
  const stop = async (items: readonly ReceiptItem[], failure: RunStop) => {
    const unsent = [...items, ...halves.flat(), ...doubtful.map(({ item }) => item)];
    await queue.takeBackReceipts(unsent.map(({ id }) => id));
    return failure;
  };

  for (let batch = whole; ; batch = await sender.fill(halves.shift()!)) {
    const items = batch.receipts.map(({ item }) => item);
    const text = `جاري إرسال ${counted(total, RECEIPTS)} للبوابة…`;
    await setRun({ phase: 'submitting', code: '', text, done: count, total });
    const { answer, outcome } = await upload(sender, batch);
    if (outcome === 'unclear') throw await stop([], failureOf(answer));
    const left = isRefused(answer) ? await withoutKnown(sender, batch, answer, batch === whole) : items;
    if (outcome === 'taken') {
      const rejected = leftOut(answer).size;
      count += items.length - rejected;
      refused += rejected;
    } else if (left.length < items.length) {
      count += items.length - left.length;
      if (left.length > 0) halves.unshift(left);
    } else if (isChainRefused(answer) && (await endsInvalid(sender))) halves.unshift(items);
    else if (!blamesReceipts(answer)) throw await stop(items, failureOf(answer));
    else if (items.length > 1) {
      const middle = Math.ceil(items.length / 2);
      halves.unshift(items.slice(0, middle), items.slice(middle));
    } else doubtful.push({ item: items[0]!, answer });

    if (count > 0) await tellRefused();
    if (doubtful.length === SHARED_FAULT) {
      // The next run begins with others: it may be these three after all.
      await rememberSkipped(new Map(doubtful.map(({ item }) => [item.id, REFUSED_IN_A_ROW])), queue.company);
      throw await stop([], failureOf(answer));
    }
    if (halves.length === 0) break;
  }
  await tellRefused();
  return { count, refused };
}

async function upload(
  { run, owner, chainKey, claimedAt }: Sender,
  batch: ReceiptBatch,
): Promise<{ answer: PortalResult; outcome: UploadOutcome }> {
  const call = await oneTimeCall(run.tabId, claimedAt);
  if (!call) throw stopRun('error', 'PORTAL_UNREACHABLE');
  await sellUnder(run.taxRin, run.queue.company);
  const submissions = await recordBatch(batch, owner, chainKey, call);
  const answer = await submitReceiptBulk(call, batch.content);
  // The claims stay: its halves may follow.
  if (outcomeOf(answer) === 'refused') {
    await dropSubmissions(submissions);
    return { answer, outcome: 'refused' };
  }
  return { answer, outcome: await settleUpload(run, submissions, answer) };
}

/**
 * The portal may have had some of them before, of which this device has no record: these are settled, and it goes on
 * behind them. Gives the others.
 */
async function withoutKnown(
  { run, chainKey }: Sender,
  { receipts }: ReceiptBatch,
  answer: PortalResult,
  mayBeListed: boolean,
): Promise<ReceiptItem[]> {
  const uuids = receipts.map(({ uuid }) => uuid);
  const listed = mayBeListed ? await listedAmong(run.tabId, uuids) : new Set();
  const isKnown = ({ uuid }: { uuid: string }) => listed.has(uuid) || namesKnown(answer, [uuid]);
  const known = receipts.filter(isKnown);
  if (known.length > 0) {
    await continueBehind(chainKey, known.at(-1)!.uuid);
    await takeReceipts(run, known);
  }
  return receipts.filter((one) => !isKnown(one)).map(({ item }) => item);
}

/** The portal may want the last valid receipt to be named; by now it tells which that is. */
async function endsInvalid({ run, chainKey }: Sender): Promise<boolean> {
  await followReceipts(run);
  return leaveInvalid(chainKey);
}

async function refuse({ run: { queue } }: Sender, refused: readonly Refused[]): Promise<void> {
  if (refused.length === 0) return;
  await queue.takeBackReceipts(refused.map(({ item }) => item.id));
  for (const { item, answer } of refused)
    await queue.reportRejected({ id: item.id, claim_token: '' }, refusalText('PORTAL_VALIDATION', answer));
}

export function failureOf(answer: PortalResult): RunStop {
  if (outcomeOf(answer) === 'refused' && isChainRefused(answer))
    return stopRun('blocked', 'RECEIPT_CHAIN_REFUSED');
  if (answer.recalled) return stopRun('error', 'LEFT_TOO_LATE');
  const text = `تعذّر إرسال الإيصالات الإلكترونية للبوابة (${answer.status ?? ''}).`;
  return new RunStop('error', 'RECEIPT_SUBMIT_FAILED', text);
}
