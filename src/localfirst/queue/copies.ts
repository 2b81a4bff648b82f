import { isPulled } from '../../queue/item';
import { needsNewNumber } from '../../queue/portal-reason';
import { isWaiting, type LocalQueueItem, wasRefused } from './records';
import { statusOf } from './row';
import { isGivenUp } from './shared-number';

/** The owner's own copy of a sale that can't go itself any more, and of which its source may go on to tell. */

type Items = ReadonlyMap<string, LocalQueueItem>;

/** From now on it stands for that sale. One that was refused may be copied in its turn. */
export function tieCopy(items: Items, copy: LocalQueueItem, copiedId: string): void {
  const copied = items.get(copiedId);
  const isRefused = copied && isCopy(copied) && copied.status !== 'review' && isWaiting(copied);
  const sale = isRefused ? [...items.values()].find((item) => item.followed_by === copied.id) : copied;
  if (!sale) return;
  const isCancelled = sale.status === 'cancelled' && sale.source_change !== undefined;
  if (!isCancelled && !(isPulled(sale) && isLeftToCopy(sale))) return;
  sale.followed_by = copy.id;
  copy.source_id = sale.source_id ?? sale.id;
}

/** Another invoice has its number, and it can't get another one: once it is copied, its owner wants it no more. */
export function isLeftToCopy(item: LocalQueueItem): boolean {
  return needsNewNumber({ ...item, status: statusOf(item) });
}

export function isCopy({ source, source_id }: LocalQueueItem): boolean {
  return source === 'manual' && source_id !== undefined;
}

/** Its owner has given it up or cancelled it, too; one that was refused he may still mend. */
export function isCopyOver(item: LocalQueueItem): boolean {
  return isCopy(item) && (item.status === 'cancelled' || (isGivenUp(item) && !wasRefused(item)));
}

/** A cancelled sale is offered to be copied until that is done, and again once the copy is over. */
export function followCopies(items: Items): void {
  for (const { source_change, followed_by = '' } of items.values()) {
    const copy = items.get(followed_by);
    if (source_change && copy) source_change.isCopied = !isCopyOver(copy);
  }
}
