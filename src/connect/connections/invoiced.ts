import type { Company } from '../../company/company';
import { lineSpecOf } from '../../documents/line-spec';
import { linesOf } from '../../item-codes/line-codes';
import { invoiceOf } from '../../localfirst/queue/intake';
import type { LocalQueueItem, LocalStatus } from '../../localfirst/queue/records';
import { fieldsOf, figureOf } from '../../shared/records';
import type { Invoiced } from '../pull/connected-system';
import type { PulledItem } from '../pull/pulled-item';

/** Here the owner has not decided yet, or decided against it. */
const NOT_INVOICED: readonly LocalStatus[] = ['review', 'rejected', 'cancelled'];

export async function invoicedAs(
  sale: PulledItem,
  items: readonly LocalQueueItem[],
  company: Company,
): Promise<Invoiced | null> {
  const invoice = await invoiceOf({ ...sale }, items, company);
  if (!invoice) return null;
  const { status, document } = invoice;
  const pounds = NOT_INVOICED.includes(status) ? 0 : (figureOf(fieldsOf(document).totalAmount) ?? 0);
  return { pounds, lines: linesOf(document).map(lineSpecOf) };
}
