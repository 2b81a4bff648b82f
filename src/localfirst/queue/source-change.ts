import { type SourceTotal, standOfTotal, totalIn } from '../../documents/total-problem';
import { isCopy, isWaiting, type LocalQueueItem, type SourceNews } from './records';
import { isCopyOver } from './shared-number';

/** Sources give their totals in piastres. */
const SAME = 0.005;

/**
 * Notes what its source says of an invoice since it left; the invoice itself stays as it is. True when that is
 * another total than before, or other content in the place of a cancelled one, of which the owner is to know.
 */
export function followSource(
  item: LocalQueueItem,
  now: SourceNews | undefined,
  isCredited: () => boolean = () => false,
): boolean {
  // What waits takes the change itself, but for a copy that its owner wrote.
  if (!now || (!isCopy(item) && (isWaiting(item) || item.status === 'rejected'))) return false;
  const { source_change } = item;
  const before = totalBefore(item, now);
  if (!isCopy(item)) item.source_total = before;
  if (source_change && isSameNews(now, source_change)) return false;
  const isBack = !now.content && agree(now, before);
  // The owner may have given a credit note for what he was told, also where it was taken back since.
  const isAfterCredit = isBack && source_change !== undefined && isCredited();
  if (isBack && !isAfterCredit && !source_change?.isSeen) {
    delete item.source_change;
    return false;
  }
  const { content, ...told } = now;
  const rest = { ...told, ...(isAfterCredit && { isAfterCredit }) };
  item.source_change = content && !isOver(item, now) ? now : rest;
  return hasNewsOfSource(item);
}

/** What its source says of it now leads it back to the top of the table where that is news. */
export function tellChange(
  items: Map<string, LocalQueueItem>,
  item: LocalQueueItem,
  now: SourceNews | undefined,
  isCredited?: () => boolean,
): boolean {
  if (!followSource(item, now, isCredited)) return false;
  delete item.seq;
  items.delete(item.id);
  items.set(item.id, item);
  return true;
}

/** Of it the owner hasn't said yet that he has seen it, and nothing has come of it. */
export function hasNewsOfSource(item: LocalQueueItem): boolean {
  const { source_change, followed_by } = item;
  if (!source_change || source_change.isSeen || followed_by) return false;
  if (isOver(item, source_change) || isCopyOver(item)) return false;
  // He may have corrected it since.
  return (
    !isCopy(item) ||
    source_change.isAfterCredit === true ||
    !agree(source_change, totalBefore(item, source_change))
  );
}

/** The same change is not told again. */
export function withChangeSeen(item: LocalQueueItem): LocalQueueItem {
  const { source_change } = item;
  return source_change ? { ...item, source_change: { ...source_change, isSeen: true } } : item;
}

/** No other invoice takes the place of a cancelled one. */
function isOver({ status }: LocalQueueItem, now: SourceNews): boolean {
  return status === 'cancelled' && hasEnded(now);
}

/** All of the sale was given back at its source, or cancelled there, too. */
export function hasEnded({ total, isCancelled }: SourceNews): boolean {
  return isCancelled === true || total < SAME;
}

function isSameNews(now: SourceNews, told: SourceNews): boolean {
  return now.content?.hash === told.content?.hash && now.isCancelled === told.isCancelled && agree(now, told);
}

function agree(one: SourceTotal, other: SourceTotal): boolean {
  return one.currency === other.currency && Math.abs(one.total - other.total) < SAME;
}

/**
 * What it came to when the owner decided on it. Older versions didn't keep what its source said then: an invoice that he
 * left as it was came to the same, but for roundings. So did one whose total he kept against that of its source, which
 * comes to his by now. A copy is his own.
 */
export function totalBefore(item: LocalQueueItem, now: SourceTotal): SourceTotal {
  const { source_total, given_kind, document } = item;
  const isOther = standOfTotal({ source_total: now }, document) === 'differs';
  const isKept = standOfTotal(item, document) === 'kept';
  if (source_total && !isCopy(item) && (isOther || !isKept)) return source_total;
  const isComparable = isCopy(item) || given_kind === undefined;
  const { total, currency, rounded } = now;
  return {
    total: isOther && isComparable ? totalIn(currency, document)! : total,
    currency,
    ...(rounded && { rounded }),
  };
}
