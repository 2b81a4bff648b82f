import { giveAllBack } from '../../documents/credit-amount';
import { isNote } from '../../documents/note';
import { needsNewNumber } from '../../queue/portal-reason';
import { groupBy } from '../../shared/group-by';
import { isCopy, type LocalQueueItem } from './records';
import { invoicesOf, isStanding, recallNotes } from './references';
import { statusOf } from './row';
import { isCopyOver, isGivenUp } from './shared-number';
import { hasEnded } from './source-change';

/** The owner's own copies of sales that can't go themselves any more, and of which their sources may go on to tell. */

type Items = ReadonlyMap<string, LocalQueueItem>;

/** From now on the copy stands for the sale, as its owner has said. */
export function tieCopy(items: Items, copy: LocalQueueItem, copiedId: string): void {
  const copied = items.get(copiedId);
  // It may have been made a credit note on the copied one.
  if (!copied || isNote(copied.document) !== isNote(copy.document)) return;
  const isLeft = isLeftToCopy(copied);
  const wasCopiedAs = ({ copied_as, client }: LocalQueueItem) =>
    copied_as === copied.internal_id && client === copied.client;
  if (isLeft)
    for (const item of items.values())
      if (item === copied || wasCopiedAs(item)) item.copied_as = copy.internal_id;
  const sale = (copied.awaits_copy || isLeft) && openSale(copied, items);
  if (!sale) return;
  copy.source_id = sale.source_id ?? sale.id;
  // So do earlier copies of it, whose rows have nothing more to ask.
  for (const item of items.values())
    if (item !== copy && [item.source_id, item.id].includes(copy.source_id)) item.followed_by = copy.id;
  // Its owner knows what its source says so far: tax withheld, or pounds for dollars, may make it another total. But of a
  // change whose total alone is known, as older versions kept each, his form had the lines of before.
  const { source_change: change, source_document } = copied;
  const told = change ?? sale.source_change ?? sale.source_total;
  const isSeen = !change || change.isSeen || Boolean(change.content ?? source_document);
  if (told) copy.source_change = { total: told.total, currency: told.currency, ...(isSeen && { isSeen }) };
  // What was given back meanwhile needs a note now, unless the copy leaves it out.
  recallNotes(items, sale, isOfferedWhole(copied, sale));
  delete sale.read_since;
}

/** With what was given back of it: only a shop's order is less that, once it was read after the cancellation. */
function isOfferedWhole({ status, read_since }: LocalQueueItem, { source }: LocalQueueItem): boolean {
  return status === 'cancelled' && !(read_since && source === 'woo');
}

/** The sale of its source for which a copy of this one may stand: no other does. */
function openSale(copied: LocalQueueItem, items: Items): LocalQueueItem | undefined {
  if (copied.source === 'manual' && !isCopy(copied)) return undefined;
  const sale = (isCopy(copied) && saleOf(copied, items)) || copied;
  const next = items.get(sale.followed_by ?? '');
  // It may have come anew, and its owner rejected that since he had the copy.
  const isForCopy = sale !== copied && next !== undefined && isGivenUp(next);
  return isForCopy || [undefined, copied.id].includes(sale.followed_by) ? sale : undefined;
}

/** Nothing of it counts on the portal, and its source hasn't given it up. */
function isUndone(item: LocalQueueItem, notes: readonly LocalQueueItem[]): boolean {
  const { status, source_change } = item;
  const isTakenBack = status === 'cancelled' || (status === 'valid' && isCredited(item, notes));
  if (isCopy(item)) return isTakenBack || status === 'invalid' || status === 'rejected';
  return isTakenBack && !(source_change && hasEnded(source_change));
}

/** Its owner has given back himself what was left of it: what its source gives back is the end of the sale. */
function isCredited(item: LocalQueueItem, notes: readonly LocalQueueItem[]): boolean {
  return notes.some(({ source }) => source === 'manual') && giveAllBack(notes, item);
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
  const notes = groupBy([...items.values()].filter(isStanding), invoicesOf);
  const notesOn = ({ uuid }: LocalQueueItem) => (uuid && notes.get(uuid.toUpperCase())) || [];
  for (const sale of items.values()) {
    const copy = items.get(sale.followed_by ?? '');
    if (!copy || !isCopyOver(copy)) continue;
    delete sale.followed_by;
    delete sale.read_since;
    // Its source has told only of the copy, which leaves out what the source itself has given back of the sale.
    const [offer, told] = [sale.source_change, copy.source_change];
    const isWhole = notesOn(sale).every(({ source }) => source === 'manual');
    if (told?.isCancelled) sale.source_change = told;
    else if (told && offer && isWhole)
      sale.source_change = { ...offer, total: told.total, currency: told.currency };
  }
  for (const item of items.values()) {
    if (isUndone(item, notesOn(item)) && openSale(item, items)) item.awaits_copy = true;
    else delete item.awaits_copy;
  }
}
