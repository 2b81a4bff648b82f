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
import type { ReceiptBatch } from './batch';
import { uploadOf } from './chains';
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
    const upload = await unchanged(batch, approved);
    if (upload && (await isOwn(run, upload))) {
      if (await sendAgain(run, batch, upload.content)) count += batch.length;
    } else if (!isRecent(batch[0]!.record.at, LIST_LAG_MS)) await settleBatch(run.queue, batch, 'refused');
  }
  return count;
}

/** A batch as it was; undefined where its text isn't known any more, or not all of it is still to be sent. */
async function unchanged(
  batch: readonly Submission[],
  approved: readonly ReceiptItem[],
): Promise<ReceiptBatch | undefined> {
  const items = new Map(approved.map((item) => [item.id, item]));
  const receipts = batch.flatMap(({ record: { item_id = '', uuid = '', previous = '' } }) => {
    const item = items.get(item_id);
    return item ? [{ item, uuid, previous }] : [];
  });
  const sent = await uploadOf(uuidsOf(batch));
  if (!sent?.content) return undefined;
  const { content, ...chain } = sent;
  const { receipts: all } = JSON.parse(content) as { receipts: unknown[] };
  if (receipts.length !== all.length) return undefined;
  return { receipts, content, chain, heldBack: new Map(), isFull: false };
}

/** Another device may have taken some of it over since. */
async function isOwn(run: Run, upload: ReceiptBatch): Promise<boolean> {
  const { batch } = await claimed(run, upload, async () => ({ ...upload, receipts: [] }));
  return batch === upload;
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
