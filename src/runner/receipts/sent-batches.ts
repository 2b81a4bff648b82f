import type { PortalResult } from '../../portal/calls/answers';
import { recall } from '../../portal/calls/one-time-call';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { counted, RECEIPTS } from '../../shared/arabic-count';
import { notifyOnce } from '../../shared/notify-once';
import type { OneTimeCall } from '../../submissions/records';
import {
  changeSubmissions,
  type DocumentOwner,
  dropSubmissions,
  isOwned,
  loadSubmitted,
  putSubmissions,
  type Submission,
} from '../../submissions/submitted';
import type { ReceiptBatch } from './batch';
import { advanceChain, prepareChain } from './chains';
import { tellStates } from './follow-receipts';
import type { ReceiptItem } from './receipt-of';
import { leftOut } from './receipt-states';
import { outcomeOf, submissionOf, type UploadOutcome } from './upload';

/** Receipts that may have left; the portal takes or refuses a batch as a whole. */

/** Puts a batch on record before it leaves, so that none of it is ever sent twice. */
export async function recordBatch(
  { receipts, chain }: ReceiptBatch,
  owner: DocumentOwner,
  chainKey: string,
  call: OneTimeCall,
): Promise<Submission[]> {
  const at = Date.now();
  await prepareChain(chainKey, call.id, chain);
  const documents = receipts.map(({ item, uuid, previous }) => ({
    internalId: numberOf(item),
    record: { state: 'posting', at, uuid, previous, item_id: item.id, reported: false, call } as const,
  }));
  return putSubmissions(documents, owner);
}

/** Draws the consequences for the receipts of one batch; `answer` is the portal's, where there is one. */
export async function settleBatch(
  queue: InvoiceQueue,
  batch: readonly Submission[],
  outcome: UploadOutcome,
  answer: PortalResult = {},
): Promise<void> {
  const [first] = batch;
  if (!first) return;
  if (outcome === 'refused') {
    await queue.takeBackReceipts(batch.map(({ record }) => record.item_id ?? ''));
    return dropSubmissions(batch);
  }
  if (outcome === 'unclear') {
    await changeSubmissions(batch, { state: 'unknown', problem: 'NEEDS_ATTENTION', at: Date.now() });
    await notifyOnce(
      `qv-attn-${first.internalId}`,
      'إيصالات محتاجة مراجعة',
      batch.length === 1
        ? 'إيصال اتبعت للبوابة ومعرفناش نتيجته. افحصه على البوابة. مش هنبعته تاني.'
        : `${counted(batch.length, RECEIPTS)} اتبعتوا للبوابة ومعرفناش النتيجة. افحصهم على البوابة. مش هنبعتهم تاني.`,
    );
    return;
  }
  // First: a receipt that named an older one than the last would break the chain.
  await advanceChain(first.record.call?.id ?? '');
  await changeSubmissions(batch, {
    state: 'submitted',
    problem: undefined,
    reported: true,
    submission: submissionOf(answer),
    at: Date.now(),
  });
  await queue.reportReceipts(
    batch.map(({ record }) => ({ id: record.item_id ?? '', uuid: record.uuid ?? '' })),
  );
  await tellStates(queue, batch, leftOut(answer));
}

/** Settles what was on its way when the worker ended; the page that had to send it may still know. */
export async function settleInterrupted(queue: InvoiceQueue, owner: DocumentOwner): Promise<void> {
  const isOpen = (one: Submission) => isOwned(one, owner) && one.record.state === 'posting';
  const open = (await loadSubmitted()).filter(isOpen);
  for (const call of new Set(open.map(({ record }) => record.call?.id))) {
    const batch = open.filter(({ record }) => record.call?.id === call);
    const sentBy = batch[0]!.record.call;
    const answer = sentBy ? await recall(sentBy) : {};
    await settleBatch(queue, batch, outcomeOf(answer), answer);
  }
}

export function numberOf({ id, internal_id }: ReceiptItem): string {
  return internal_id || id;
}
