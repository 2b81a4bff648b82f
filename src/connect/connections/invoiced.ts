import type { Company } from '../../company/company';
import { invoiceOf } from '../../localfirst/queue/intake';
import type { LocalQueueItem, LocalStatus } from '../../localfirst/queue/records';
import { fieldsOf, figureOf } from '../../shared/records';
import type { PulledItem } from '../pull/pulled-item';

/** Here the owner has not decided yet, or decided against it. */
const NOT_INVOICED: readonly LocalStatus[] = ['review', 'rejected', 'cancelled'];

/** The pounds for which a delivered sale was invoiced; 0 while it was not, null when it never came. */
export async function invoicedAmount(
  sale: PulledItem,
  items: readonly LocalQueueItem[],
  company: Company,
): Promise<number | null> {
  const invoice = await invoiceOf({ ...sale }, items, company);
  if (!invoice) return null;
  return NOT_INVOICED.includes(invoice.status) ? 0 : (figureOf(fieldsOf(invoice.document).totalAmount) ?? 0);
}
