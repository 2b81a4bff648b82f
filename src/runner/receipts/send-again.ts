import { oneTimeCall } from '../../portal/calls/one-time-call';
import { groupBy } from '../../shared/group-by';
import { isRecent } from '../../shared/recent';
import { stopRun } from '../../submissions/stop';
import {
  changeSubmissions,
  type DocumentOwner,
  isOwned,
  loadSubmitted,
  type Submission,
} from '../../submissions/submitted';
import type { Run } from '../cycle/portal-login';
import { LIST_LAG_MS } from '../portal/recent-documents';
import { sentContent } from './chains';
import { claimed } from './claimed';
import type { ReceiptItem } from './receipt-of';
import { failureOf } from './send-batch';
import { settleBatch, settleUpload, uuidsOf, wasSentBefore } from './sent-batches';
import { outcomeOf, submitReceiptBulk } from './upload';

/**
 * Sends the batches again whose answer was lost, and that their owner didn't find on the portal: each alone and to the
 * letter as it was, so that the portal knows it again where it has it. Gives how many receipts it has by now.
 */
export async function sendMissing(
  run: Run,
  owner: DocumentOwner,
  approved: readonly ReceiptItem[],
): Promise<number> {
  const isMissing = (one: Submission) =>
    one.record.state === 'unknown' && !one.record.problem && wasSentBefore(one);
  const missing = (await loadSubmitted()).filter((one) => isOwned(one, owner) && isMissing(one));
  let count = 0;
  for (const batch of groupBy(missing, ({ record }) => record.call?.id).values()) {
    const content = await unchanged(run, batch, approved);
    if (content) {
      if (await sendAgain(run, batch, content)) count += batch.length;
    } else if (!isRecent(batch[0]!.record.at, LIST_LAG_MS)) await settleBatch(run.queue, batch, 'refused');
  }
  return count;
}

/** What a batch was sent as; undefined where that isn't known any more, or not all of it is still to be sent from here. */
async function unchanged(
  run: Run,
  batch: readonly Submission[],
  approved: readonly ReceiptItem[],
): Promise<string | undefined> {
  const content = await sentContent(uuidsOf(batch));
  if (!content) return undefined;
  const { receipts } = JSON.parse(content) as { receipts: unknown[] };
  const items = approved.filter(({ id }) => batch.some(({ record }) => record.item_id === id));
  if (items.length !== receipts.length) return undefined;
  // Another device may have taken some of it over since.
  return (await claimed(run, items)).length === items.length ? content : undefined;
}

/** Whether the portal has the batch now. Throws the run's stop where nothing has changed. */
async function sendAgain(run: Run, batch: readonly Submission[], content: string) {
  const call = await oneTimeCall(run.tabId, Date.now());
  if (!call) throw stopRun('error', 'PORTAL_UNREACHABLE');
  await changeSubmissions(batch, { state: 'posting', call });
  const answer = await submitReceiptBulk(call, content);
  const outcome = await settleUpload(run, batch, answer);
  if (outcome === 'taken') return true;
  if (outcome === 'unsent' || outcomeOf(answer) === 'unclear') throw failureOf(answer);
  return false;
}
