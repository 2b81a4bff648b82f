import type { Company } from '../../company/company';
import type { Fields } from '../../shared/records';
import { freshItem, type LocalQueueItem } from './records';
import { settledAmong } from './settled';

/** What a delivered sale may be already. */
export interface KnownSales {
  company: Company;
  settled(invoice: LocalQueueItem): LocalQueueItem | null;
}

export async function knownSales(given: readonly Fields[], company: Company): Promise<KnownSales> {
  return {
    company,
    settled: await settledAmong(given.map(freshItem), company),
  };
}

/** What a sale of its source became last: one that was cancelled on the portal may have come anew since. */
export async function lastOf(
  fresh: LocalQueueItem,
  items: ReadonlyMap<string, LocalQueueItem>,
  { company, settled }: KnownSales,
): Promise<LocalQueueItem | undefined> {
  const withId = (id: string, left: LocalQueueItem | null) =>
    items.get(id) ?? (left?.id === id ? left : undefined);
  let last = withId(fresh.id, settled(fresh));
  while (last?.followed_by) {
    const next = { ...fresh, id: last.followed_by };
    const found = withId(next.id, (await settledAmong([next], company))(next));
    if (!found) break;
    last = found;
  }
  return last;
}

/** The portal never takes the number of a cancelled invoice again: under another one the sale may go anew. */
export function isAnew({ internal_id }: LocalQueueItem, last: LocalQueueItem): boolean {
  return last.status === 'cancelled' && last.internal_id !== internal_id;
}

/** Here or gone before. Compares the short text first: a file of thousands of invoices asks this for each. */
export function sameNumber(
  items: Iterable<LocalQueueItem>,
  fresh: LocalQueueItem,
  { settled }: KnownSales,
): LocalQueueItem[] {
  const { id, internal_id, doc_kind } = fresh;
  const others = [...items].filter(
    (other) =>
      other.internal_id === internal_id &&
      [other.doc_kind, other.given_kind].includes(doc_kind) &&
      other.id !== id,
  );
  const left = settled(fresh);
  return left ? [left, ...others] : others;
}
