import type { PortalResult } from '../../portal/calls/answers';
import { recall } from '../../portal/calls/one-time-call';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { counted, RECEIPTS } from '../../shared/arabic-count';
import { groupBy } from '../../shared/group-by';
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
import type { Run } from '../cycle/portal-login';
import type { ReceiptBatch } from './batch';
import { advanceChain, prepareChain } from './chains';
import { tellStates } from './follow-receipts';
import type { ReceiptItem } from './receipt-of';
import { leftOut, listedAmong } from './receipt-states';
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
    const asked = { problem: 'NEEDS_ATTENTION', isMissing: undefined };
    await changeSubmissions(batch, { state: 'unknown', ...asked, at: Date.now() });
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
    isMissing: undefined,
    reported: true,
    submission: submissionOf(answer),
    at: Date.now(),
  });
  await queue.reportReceipts(
    batch.map(({ record }) => ({ id: record.item_id ?? '', uuid: record.uuid ?? '' })),
  );
  await tellStates(queue, batch, leftOut(answer));
}

/**
 * Settles what was on its way when the worker ended, which the page that had to send it may still know, and what the
 * portal lists by now of those whose answer was lost.
 */
export async function settleOpen(
  { tabId, queue }: Pick<Run, 'tabId' | 'queue'>,
  owner: DocumentOwner,
  approved: readonly ReceiptItem[],
): Promise<void> {
  const ids = new Set(approved.map(({ id }) => id));
  // One that its owner didn't find may have become an invoice since.
  const isOpen = ({ record }: Submission) =>
    record.state !== 'submitted' && (!record.isMissing || ids.has(record.item_id ?? ''));
  const open = (await loadSubmitted()).filter((one) => isOwned(one, owner) && isOpen(one));
  for (const batch of groupBy(open, ({ record }) => record.call?.id).values()) {
    const { call, state } = batch[0]!.record;
    const answer = call && state === 'posting' ? await recall(call) : {};
    const outcome = await outcomeThere(tabId, batch, answer);
    if (outcome !== 'unclear' || state === 'posting') await settleBatch(queue, batch, outcome, answer);
  }
}

/** What became of a batch; where its answer doesn't tell, the portal's own list may. */
export async function outcomeThere(
  tabId: number,
  batch: readonly Submission[],
  answer: PortalResult,
): Promise<UploadOutcome> {
  const outcome = outcomeOf(answer);
  if (outcome !== 'unclear') return outcome;
  const uuids = batch.map(({ record }) => record.uuid ?? '');
  return (await listedAmong(tabId, uuids)).size > 0 ? 'taken' : outcome;
}

export function numberOf({ id, internal_id }: ReceiptItem): string {
  return internal_id || id;
}
