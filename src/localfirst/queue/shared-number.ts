import { isPulled } from '../../queue/item';
import { INVOICE_NUMBER_IN_USE } from '../../queue/status';
import type { LocalQueueItem } from './records';

/** Two of the owner's systems may number their sales alike. Neither is the other's copy. */

export function isOtherSale(known: LocalQueueItem, fresh: LocalQueueItem): boolean {
  return isPulled(fresh) && known.source !== fresh.source && known.id !== fresh.id;
}

/** Never entered and not wanted: its number is free again. */
export function isGivenUp({ status, uuid }: LocalQueueItem): boolean {
  return status === 'rejected' && !uuid;
}

/** Frees the other sale that waited for a number, once the owner has rejected the one that had it. */
export function freeNumber(items: ReadonlyMap<string, LocalQueueItem>, rejected: LocalQueueItem): void {
  const others = [...items.values()].filter(
    (item) =>
      item.id !== rejected.id &&
      item.internal_id === rejected.internal_id &&
      item.doc_kind === rejected.doc_kind &&
      !isGivenUp(item),
  );
  const [next] = others;
  if (!next || !others.every(({ problems }) => problems.includes(INVOICE_NUMBER_IN_USE))) return;
  next.problems = next.problems.filter((code) => code !== INVOICE_NUMBER_IN_USE);
}
