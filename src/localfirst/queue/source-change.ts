import { type SourceTotal, standOfTotal, totalIn } from '../../documents/total-problem';
import { isWaiting, type LocalQueueItem, type SourceContent } from './records';

/** Sources give their totals in piastres. */
const SAME = 0.005;

/**
 * Notes what its source says that an invoice comes to since it left; the invoice itself stays as it is. True when
 * that is another total than before, or other content in the place of a cancelled one, of which the owner is to know.
 */
export function followSource(
  item: LocalQueueItem,
  now: SourceTotal | undefined,
  content?: SourceContent,
): boolean {
  if (!now || isWaiting(item) || item.status === 'rejected') return false;
  const { source_change } = item;
  item.source_total ??= totalBefore(item, now);
  const isUnchanged = isOver(item, now) || (!content && agree(now, item.source_total));
  if (isUnchanged) delete item.source_change;
  const isTold = source_change?.content?.hash === content?.hash && source_change && agree(now, source_change);
  if (isUnchanged || isTold) return false;
  item.source_change = { ...now, ...(content && { content }) };
  return true;
}

/** What its source says of it now leads it back to the top of the table where that is news. */
export function tellChange(
  items: Map<string, LocalQueueItem>,
  item: LocalQueueItem,
  ...now: [total: SourceTotal | undefined, content?: SourceContent | undefined]
): void {
  if (!followSource(item, ...now)) return;
  delete item.seq;
  items.delete(item.id);
  items.set(item.id, item);
}

/** Of it the owner hasn't said yet that he has seen it, nor has he made a copy of it. */
export function hasNewsOfSource(item: LocalQueueItem): boolean {
  const { source_change } = item;
  if (!source_change || isOver(item, source_change)) return false;
  return !source_change.isSeen && !source_change.isCopied;
}

/** The same change is not told again. */
export function withChangeSeen(item: LocalQueueItem): LocalQueueItem {
  const { source_change } = item;
  return source_change ? { ...item, source_change: { ...source_change, isSeen: true } } : item;
}

/** All of it was given back, or cancelled there, too: no other invoice takes the place of a cancelled one. */
function isOver({ status }: LocalQueueItem, { total }: SourceTotal): boolean {
  return status === 'cancelled' && total < SAME;
}

function agree(one: SourceTotal, other: SourceTotal): boolean {
  return one.currency === other.currency && Math.abs(one.total - other.total) < SAME;
}

/** Older versions didn't keep it: an invoice that its owner left as it was came to the same, but for roundings. */
function totalBefore({ given_kind, document }: LocalQueueItem, now: SourceTotal): SourceTotal {
  const isOther = given_kind === undefined && standOfTotal({ source_total: now }, document) === 'differs';
  return isOther ? { ...now, total: totalIn(now.currency, document)! } : now;
}
