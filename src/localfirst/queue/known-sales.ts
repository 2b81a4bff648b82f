import type { Company } from '../../company/company';
import { isSameNumber, westernDigits } from '../../shared/typed-figure';
import type { LocalQueueItem } from './records';
import { type Named, settledAmong } from './settled';
import { isCopyOver, isSameRow, shareNumber } from './shared-number';

type Items = ReadonlyMap<string, LocalQueueItem>;

/** What a delivered sale may be already: a file of thousands of invoices asks this for each. */
export interface KnownSales {
  company: Company;
  settled(invoice: Named): LocalQueueItem | null;
  /** The ids of those here that have a number, or had it when they were noted. */
  numbered: Map<string, Set<string>>;
}

export async function knownSales(
  given: readonly Named[],
  items: Items,
  company: Company,
): Promise<KnownSales> {
  const known = {
    company,
    settled: await settledAmong([...given, ...given.map(asOtherKind)], company),
    numbered: new Map<string, Set<string>>(),
  };
  for (const item of items.values()) noteNumber(known, item);
  return known;
}

export function noteNumber(
  { numbered }: Pick<KnownSales, 'numbered'>,
  { id, internal_id }: LocalQueueItem,
): void {
  const number = westernDigits(internal_id);
  const ids = numbered.get(number);
  if (ids) ids.add(id);
  else numbered.set(number, new Set([id]));
}

/** What a sale of its source became last: one that was cancelled on the portal may have come anew since. */
export async function lastOf(
  fresh: Named,
  items: Items,
  { company, settled }: Pick<KnownSales, 'company' | 'settled'>,
): Promise<LocalQueueItem | undefined> {
  const withId = (id: string, left: LocalQueueItem | null) =>
    items.get(id) ?? (left?.id === id ? left : undefined);
  let last = withId(fresh.id, settled(fresh));
  for (let found = last; found?.followed_by; ) {
    const next = { ...fresh, id: found.followed_by };
    found = withId(next.id, (await settledAmong([next], company))(next));
    if (found && !isCopyOver(found)) last = found;
  }
  return last;
}

/** The portal never takes the number of a cancelled invoice again: under another one the sale may go anew. */
export function isAnew({ internal_id }: LocalQueueItem, last: LocalQueueItem): boolean {
  return last.status === 'cancelled' && !isSameNumber(last.internal_id, internal_id);
}

/** Here or gone before, whichever digits the number stands in. */
export function sameNumber(
  items: Items,
  fresh: LocalQueueItem,
  { settled, numbered }: KnownSales,
): LocalQueueItem[] {
  const named = [...(numbered.get(westernDigits(fresh.internal_id)) ?? [])];
  const others = named.flatMap((id) => items.get(id) ?? []).filter((other) => shareNumber(fresh, other));
  const left = settled(fresh);
  return left ? [left, ...others] : others;
}

/** What a row of the owner's file is here already as the other kind of document. */
export function sameRows(items: Items, fresh: LocalQueueItem, known: KnownSales): LocalQueueItem[] {
  return sameNumber(items, asOtherKind(fresh), known).filter((other) => isSameRow(fresh, other));
}

function asOtherKind<Invoice extends Named>(invoice: Invoice): Invoice {
  return { ...invoice, doc_kind: invoice.doc_kind === 'invoice' ? 'receipt' : 'invoice' };
}
