import { isPulled } from '../../queue/item';
import { needsNewNumber } from '../../queue/portal-reason';
import { isCopy, type LocalQueueItem } from './records';
import { statusOf } from './row';
import { isCopyOver } from './shared-number';
import { isOver } from './source-change';

/** The owner's own copies of sales that can't go themselves any more, and of which their sources may go on to tell. */

type Items = ReadonlyMap<string, LocalQueueItem>;

/** From now on the copy stands for the sale. Where another invoice does already, the copied one was only its pattern. */
export function tieCopy(items: Items, copy: LocalQueueItem, copiedId: string): void {
  const copied = items.get(copiedId);
  if (!copied || !isUndone(copied)) return;
  const sale = (isCopy(copied) && saleOf(copied, items)) || copied;
  if (![undefined, copied.id].includes(sale.followed_by)) return;
  sale.followed_by = copy.id;
  copy.source_id = sale.source_id ?? sale.id;
  // What was given back meanwhile needs a note now, unless the copy leaves it out.
  delete sale.read_since;
}

/** It doesn't count on the portal, and its source hasn't given it up. */
function isUndone(item: LocalQueueItem): boolean {
  const { status, source_change } = item;
  if (isCopy(item)) return ['invalid', 'rejected', 'cancelled'].includes(status);
  const isCancelled = status === 'cancelled' && !(source_change && isOver(item, source_change));
  return isPulled(item) && (isCancelled || isLeftToCopy(item));
}

/** Another invoice has its number, and it can't get another one: once it is copied, its owner wants it no more. */
export function isLeftToCopy(item: LocalQueueItem): boolean {
  return needsNewNumber({ ...item, status: statusOf(item) });
}

function saleOf({ source_id }: LocalQueueItem, items: Items): LocalQueueItem | undefined {
  return [...items.values()].find((item) => !isCopy(item) && [item.source_id, item.id].includes(source_id));
}

/** Once its copy is over, a cancelled sale is offered to be copied again, as its source has it by then. */
export function followCopies(items: Items): void {
  for (const sale of items.values()) {
    const copy = items.get(sale.followed_by ?? '');
    if (!copy || !isCopyOver(copy)) continue;
    delete sale.followed_by;
    delete sale.read_since;
    // Its source has told only of the copy.
    if (copy.source_change?.isCancelled) sale.source_change = copy.source_change;
  }
}
