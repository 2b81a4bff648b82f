import type { Company } from '../../company/company';
import type { LocalQueueItem, LocalStatus } from '../../localfirst/queue/records';
import { settledAmong } from '../../localfirst/queue/settled';
import { fieldsOf, figureOf } from '../../shared/records';
import type { PulledItem } from '../pull/pulled-item';

/** Here the owner has not decided yet, or decided against it. */
const NOT_INVOICED: readonly LocalStatus[] = ['review', 'rejected', 'cancelled'];

/** The pounds for which a delivered sale was invoiced; 0 while it was not, null when it never came. */
export async function invoicedAmount(
  { id, internal_id, doc_kind }: PulledItem,
  items: readonly LocalQueueItem[],
  company: Company,
): Promise<number | null> {
  const held =
    items.find((item) => item.id === id) ??
    (await settledAmong([{ id, internal_id, doc_kind }], company))({ id, internal_id, doc_kind });
  if (held?.id !== id) return null;
  return NOT_INVOICED.includes(held.status) ? 0 : (figureOf(fieldsOf(held.document).totalAmount) ?? 0);
}
