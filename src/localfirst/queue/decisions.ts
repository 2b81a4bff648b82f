import { SENT_RENUMBERED } from '../../queue/portal-reason';
import { ITEM_CODE_PENDING_APPROVAL } from '../../queue/status';
import type { Failure } from '../../shared/messages';
import { textOf } from '../../shared/records';
import { giveBackFences, reopenFences } from './fences';
import { type FenceAnswer, findItem, type LocalQueue } from './local-queue';
import { moveTo } from './mirror';
import type { LocalQueueItem, LocalStatus } from './records';
import { recallNotes } from './references';
import type { DecisionReply, ItemRef } from './replies';
import { closedBefore, freeNumber } from './shared-number';

/** What the owner decides about an invoice. */

const NOT_FOUND: Failure = { ok: false, error: 'NOT_FOUND' };
const INVALID_STATE: Failure = { ok: false, error: 'INVALID_STATE' };

const ENTERED: readonly LocalStatus[] = ['posting', 'submitted', 'valid', 'cancelled'];

export async function approve(queue: LocalQueue, id: string): Promise<DecisionReply> {
  const item = queue.items.get(id);
  if (!item) return NOT_FOUND;
  const fault = approvalFault(item);
  if (fault) return fault;
  // He was told of the one that the portal has under a former number, and says that it is another sale.
  if (item.error_text?.startsWith(SENT_RENUMBERED)) delete item.former_numbers;
  // The fence has closed the attempt under which this device, or another, entered this number before.
  const entered = wasEntered(item) ? item : closedBefore(queue.items, item);
  if (!entered || item.status === 'approved') return moveTo(queue, item, 'approved', { error_text: '' });
  item.attempt = entered.attempt;
  return reapprove(queue, item);
}

/** What speaks against approving an invoice. */
export function approvalFault({ status, problems }: LocalQueueItem): Failure | null {
  if (status === 'signing' || ENTERED.includes(status)) return INVALID_STATE;
  if (problems.includes(ITEM_CODE_PENDING_APPROVAL)) return { ok: false, error: ITEM_CODE_PENDING_APPROVAL };
  return problems.length > 0 ? { ok: false, error: 'ITEM_HAS_PROBLEMS' } : null;
}

export function wasEntered({ claimed_at, uuid }: LocalQueueItem): boolean {
  return Boolean(claimed_at || uuid);
}

/** An e-receipt keeps its status until the portal is known to have it; from its claim on it may be there. */
export function isReceiptLeaving({ status, doc_kind, claim_token }: LocalQueueItem): boolean {
  return status === 'approved' && doc_kind === 'receipt' && claim_token !== '';
}

export async function reject(queue: LocalQueue, id: string): Promise<DecisionReply> {
  const item = queue.items.get(id);
  if (!item) return NOT_FOUND;
  if (ENTERED.includes(item.status) || isReceiptLeaving(item)) return INVALID_STATE;
  // It never left: to open its fence for another approval would end what another device may have under way by then.
  if (item.status === 'signing' && !item.problem) delete item.claimed_at;
  // Without its token a run that holds the claim can no longer submit the invoice.
  const rejected = await moveTo(queue, item, 'rejected', { claim_token: '', error_text: '' });
  freeNumber(queue.items, item);
  recallNotes(queue.items, item);
  return rejected;
}

/** Back to approved, as a new attempt. */
export async function reapprove(queue: LocalQueue, ref: ItemRef, hasLooked: boolean = false) {
  const item = findItem(queue, ref);
  if (!item) return NOT_FOUND;
  return openAttempt(queue, item, await reopenFences(queue, item, hasLooked));
}

/** As above for an invoice that never left; of one that was lost the owner has said so. */
export async function giveBack(queue: LocalQueue, ref: ItemRef) {
  const item = findItem(queue, ref);
  if (item?.status !== 'posting' || item.problem) return reapprove(queue, ref, true);
  return openAttempt(queue, item, await giveBackFences(queue, item));
}

async function openAttempt(queue: LocalQueue, item: LocalQueueItem, { ok, error }: FenceAnswer) {
  if (!ok) return { ok: false as const, error: textOf(error) || 'REAPPROVE_FAILED' };
  delete item.lease_expires_at;
  delete item.claimed_at;
  delete item.refused_since;
  // What the portal has of the former attempt is none of this one's.
  const anew = { claim_token: '', posting_at: 0, problem: '', error_text: '', uuid: '', uuid_h: null };
  const approved = await moveTo(queue, item, 'approved', anew);
  return { ...approved, attempt: item.attempt };
}
