import { INVOICE_WITHDRAWN } from '../../queue/status';
import { isReceiptLeaving, wasEntered } from './decisions';
import { idAtSource } from './item-identity';
import type { LocalQueue } from './local-queue';
import { moveTo } from './mirror';
import { isCopy, isWaiting, type LocalQueueItem, wasRefused } from './records';

/** What becomes of an invoice here when its own system changes it or takes it back. */

/** Waits for the owner, or is approved and no device has had it to enter since: a claimed one stays as it is. */
export function isRecallable(item: LocalQueueItem): boolean {
  const { status, refused_at } = item;
  const wasClaimed = wasEntered(item) || isReceiptLeaving(item) || refused_at !== undefined;
  return isWaiting(item) || (status === 'approved' && !wasClaimed);
}

/**
 * The owner gave it up while its system was correcting it, as its row told him to, and it never left: it comes back
 * once it stands there again.
 */
export function isSetAside(item: LocalQueueItem): boolean {
  const isGivenUp = item.status === 'rejected' && !wasRefused(item);
  return isGivenUp && item.problems.includes(INVOICE_WITHDRAWN) && !wasEntered(item);
}

/** To be read again, whenever it changed at its system; what a problem holds only if wanted. */
export function isOutdated(item: LocalQueueItem, withProblems: boolean): boolean {
  if (isReplaceable(item)) return !item.read_since;
  return (
    isAtStake(item) &&
    !isCopy(item) &&
    (item.source_change !== undefined || (withProblems && item.problems.length > 0))
  );
}

/** Their system has given what it has of these; one that it has deleted is not asked for again. */
export function noteRead({ items }: Pick<LocalQueue, 'items'>, ids: readonly string[]): void {
  const read = new Set(ids.map(idAtSource));
  for (const item of items.values())
    if (isReplaceable(item) && read.has(idAtSource(item.source_id ?? item.id))) item.read_since = true;
}

/** Another invoice stands for it, or may come to. */
function isReplaceable({ status, followed_by }: LocalQueueItem): boolean {
  return status === 'cancelled' || followed_by !== undefined;
}

/** Those about which their system is to be asked. */
export function isAtStake(item: LocalQueueItem): boolean {
  return isRecallable(item) || item.problems.includes(INVOICE_WITHDRAWN);
}

/** Holds those that their system has cancelled or deleted, or is correcting. */
export async function withdraw(queue: LocalQueue, ids: readonly string[]): Promise<void> {
  for (const item of ids.flatMap((id) => queue.items.get(id) ?? []).filter(isRecallable)) {
    item.problems = [...new Set([...item.problems, INVOICE_WITHDRAWN])];
    if (item.status === 'approved') await moveTo(queue, item, 'review', { recalled: true });
  }
}

/** They stand there, as they were or as they have come anew. */
export function restore({ items }: LocalQueue, ids: readonly string[]): void {
  for (const item of ids.flatMap((id) => items.get(id) ?? []))
    item.problems = item.problems.filter((code) => code !== INVOICE_WITHDRAWN);
}
