import type { Company } from '../../company/company';
import { lineSpecOf } from '../../documents/line-spec';
import { linesOf } from '../../item-codes/line-codes';
import { invoiceOf } from '../../localfirst/queue/delivered-sale';
import { isCopy, isWaiting, type LocalQueueItem, type LocalStatus } from '../../localfirst/queue/records';
import { fieldsOf, figureOf, listOf } from '../../shared/records';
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
  const { status, document, internal_id } = invoice;
  // One that waits anew, since it was refused, may have credit notes: what they give back is not taken off it, too.
  const hasNotes = items.some(
    (item) =>
      item.source === invoice.source &&
      item.status !== 'rejected' &&
      (item.original_id === sale.id || listOf(fieldsOf(item.document).references).includes(internal_id)),
  );
  // No change in its system replaces a copy while that waits, so what is given back isn't taken off it.
  const isInvoiced = isCopy(invoice) || !NOT_INVOICED.includes(status) || (isWaiting(invoice) && hasNotes);
  const pounds = isInvoiced ? (figureOf(fieldsOf(document).totalAmount) ?? 0) : 0;
  return { pounds, lines: linesOf(document).map(lineSpecOf) };
}
