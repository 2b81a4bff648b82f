import type { PortalResult } from '../../portal/calls/answers';
import { isRefused } from '../../portal/calls/guard-portal';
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
import { LIST_LAG_MS } from '../portal/recent-documents';
import type { ReceiptBatch } from './batch';
import { advanceChain, prepareChain } from './chains';
import { tellStates } from './follow-receipts';
import type { ReceiptItem } from './receipt-of';
import { leftOut, listedAmong } from './receipt-states';
import { isKnown, namesKnown, outcomeOf, submissionOf, type UploadOutcome } from './upload';

/** Receipts that may have left; the portal takes or refuses a batch as a whole. */

/** Puts a batch on record before it leaves, so that none of it is ever sent twice. */
export async function recordBatch(
  { receipts, chain, content }: ReceiptBatch,
  owner: DocumentOwner,
  chainKey: string,
  call: OneTimeCall,
): Promise<Submission[]> {
  const at = Date.now();
  await prepareChain(chainKey, { ...chain, content });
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
  if (outcome === 'unsent') return changeSubmissions(batch, { state: 'unknown' });
  if (outcome === 'unclear') {
    // A clear answer proves that nothing arrived just now.
    const at = outcomeOf(answer) === 'unclear' ? Date.now() : first.record.at;
    await changeSubmissions(batch, { state: 'unknown', problem: 'NEEDS_ATTENTION', at });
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
  await advanceChain(uuidsOf(batch));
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
  const rejected = [...leftOut(answer)].filter(([, { reason }]) => !wasSentBefore(first) || !isKnown(reason));
  await tellStates(queue, batch, new Map(rejected));
}

/**
 * Settles what was on its way when the worker ended, which the page that had to send it may still know, and what the
 * portal lists by now of those whose answer was lost.
 */
export async function settleOpen(run: Pick<Run, 'tabId' | 'queue'>, owner: DocumentOwner): Promise<void> {
  const isOpen = (one: Submission) => isOwned(one, owner) && one.record.state !== 'submitted';
  const open = (await loadSubmitted()).filter(isOpen);
  for (const batch of groupBy(open, ({ record }) => record.call?.id).values()) {
    const { call, state } = batch[0]!.record;
    if (state === 'posting') await settleUpload(run, batch, call ? await recall(call) : {});
    else await withoutListed(run, batch);
  }
}

/**
 * Settles a batch by its answer, and where that doesn't tell, by the portal's own list. Of one that went before without
 * an answer a refusal says little, since the portal refuses what it has: then it counts that its owner didn't find it,
 * once no list could lag any more.
 */
export async function settleUpload(
  run: Pick<Run, 'tabId' | 'queue'>,
  batch: readonly Submission[],
  answer: PortalResult,
): Promise<UploadOutcome> {
  const settle = async (outcome: UploadOutcome, receipts = batch) => {
    await settleBatch(run.queue, receipts, outcome, answer);
    return outcome;
  };
  const first = batch[0]!;
  const outcome = outcomeOf(answer);
  if (outcome === 'taken' || (outcome === 'refused' && !wasSentBefore(first))) return settle(outcome);
  if (namesKnown(answer, uuidsOf(batch))) return settle('taken');
  const missing = await withoutListed(run, batch);
  if (missing.length < batch.length) {
    await settle('unclear', missing);
    return 'taken';
  }
  if (outcome === 'refused' && !isRefused(answer)) return settle('unsent');
  const { at, missedAt = 0 } = first.record;
  return settle(missedAt - at > LIST_LAG_MS ? outcome : 'unclear');
}

/** Settles what the portal lists of a batch, and gives the others. */
async function withoutListed(
  { tabId, queue }: Pick<Run, 'tabId' | 'queue'>,
  batch: readonly Submission[],
): Promise<Submission[]> {
  const listed = await listedAmong(tabId, uuidsOf(batch));
  const isListed = ({ record }: Submission) => listed.has(record.uuid ?? '');
  await settleBatch(queue, batch.filter(isListed), 'taken');
  return batch.filter((one) => !isListed(one));
}

/** Its owner has looked for it, and had it sent again. */
export const wasSentBefore = ({ record }: Submission) => record.missedAt !== undefined;

export const uuidsOf = (batch: readonly Submission[]) => batch.map(({ record }) => record.uuid ?? '');

export function numberOf({ id, internal_id }: ReceiptItem): string {
  return internal_id || id;
}
