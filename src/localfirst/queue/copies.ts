import { giveAllBack } from '../../documents/credit-amount';
import { isNote } from '../../documents/note';
import { needsNewNumber } from '../../queue/portal-reason';
import { likenessOf } from '../../runner/portal/likeness';
import { idAtSource } from './item-identity';
import { isCopy, type LocalQueueItem } from './records';
import { invoicesOf, isStanding, recallNotes, referencesOf } from './references';
import { statusOf } from './row';
import { isCopyOver } from './shared-number';
import { hasEnded } from './source-change';

/** The owner's own copies of sales that can't go themselves any more, and of which their sources may go on to tell. */

type Items = ReadonlyMap<string, LocalQueueItem>;

/**
 * From now on the copy stands for the sale. Where another invoice does already, the copied one was only its pattern. So it
 * may have been for another buyer's: that one waits until the sale's source names him, too (`given`), or
 * its owner names it in a refund.
 */
export function tieCopy(items: Items, copy: LocalQueueItem, copiedId: string, given?: LocalQueueItem): void {
  const copied = items.get(copiedId);
  // It may have been made a credit note on the copied one.
  if (isNote(copied?.document) !== isNote(copy.document)) return;
  const sale = copied && openSale(copied, items);
  const named = sale ? [copied, sale, ...newsOfBuyer(sale, copy, items, given)] : [];
  if (sale && !isLeftToCopy(copied) && !named.some((one) => haveOneBuyer(one?.document, copy.document))) {
    copy.copy_of = copiedId;
    return;
  }
  const isNew = copy.copy_of === undefined;
  delete copy.copy_of;
  if (!sale) return;
  sale.followed_by = copy.id;
  copy.source_id = sale.source_id ?? sale.id;
  // Its owner knows what its source says so far: tax withheld, or pounds for dollars, may make it another total.
  const told = sale.source_change ?? sale.source_total;
  if (told && isNew) copy.source_change = { total: told.total, currency: told.currency, isSeen: true };
  // What was given back meanwhile needs a note now, unless the copy leaves it out.
  delete sale.read_since;
  recallNotes(items, sale);
}

/** The sale for which a copy of this one may stand. */
function openSale(copied: LocalQueueItem, items: Items): LocalQueueItem | undefined {
  if (!isUndone(copied, items)) return undefined;
  const sale = (isCopy(copied) && saleOf(copied, items)) || copied;
  return [undefined, copied.id].includes(sale.followed_by) ? sale : undefined;
}

/** What names the buyer of a sale by now: its source, or a refund that its owner says is one of the copy. */
function newsOfBuyer(sale: LocalQueueItem, copy: LocalQueueItem, items: Items, given?: LocalQueueItem) {
  const id = idAtSource(sale.source_id ?? sale.id);
  const refunds = [...items.values()].filter(
    (note) => note.names_invoice && note.original_id === id && referencesOf(note).includes(copy.internal_id),
  );
  return [sale.source_change?.content, given && idAtSource(given.id) === id ? given : undefined, ...refunds];
}

/** Either his number or his name may have been corrected. */
function haveOneBuyer(...documents: [unknown, unknown]): boolean {
  const [one, other] = documents.map(likenessOf);
  return (['buyerId', 'buyer'] as const).some((name) => one![name] !== '' && one![name] === other![name]);
}

/** Nothing of it counts on the portal, and its source hasn't given it up. */
function isUndone(item: LocalQueueItem, items: Items): boolean {
  const { status, source, source_change } = item;
  const isTakenBack = status === 'cancelled' || isCredited(item, items);
  if (isCopy(item)) return isTakenBack || status === 'invalid' || status === 'rejected';
  const isWanted = !source_change || !hasEnded(source_change);
  return source !== 'manual' && ((isTakenBack && isWanted) || isLeftToCopy(item));
}

/** Its owner has given back himself what was left of it: what its source gives back is the end of the sale. */
function isCredited(item: LocalQueueItem, items: Items): boolean {
  if (item.status !== 'valid') return false;
  const notes = [...items.values()].filter(
    (note) => isStanding(note) && invoicesOf(note) === item.uuid.toUpperCase(),
  );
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
  for (const sale of items.values()) {
    const copy = items.get(sale.followed_by ?? '');
    if (!copy || !isCopyOver(copy)) continue;
    delete sale.followed_by;
    delete sale.read_since;
    // Its source has told only of the copy.
    if (copy.source_change?.isCancelled) sale.source_change = copy.source_change;
  }
}
