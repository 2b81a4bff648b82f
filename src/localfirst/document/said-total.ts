import type { Problem } from '../../documents/problem-codes';
import { type SourceTotal, totalGivenBy } from '../../documents/total-problem';
import { type Fields, fieldsOf } from '../../shared/records';
import type { LocalQueueItem } from '../queue/records';

/** Of such figures nobody knows what they come to. */
const UNREADABLE: readonly Problem[] = ['INVOICE_UNREADABLE', 'LINE_QTY_INVALID', 'LINE_PRICE_INVALID'];

/**
 * What an invoice's source says that it comes to. One that names no total says it by its lines; the owner, who
 * wrote the invoice here, is his own source.
 */
export function saidTotal(
  { source, source_total, document }: LocalQueueItem,
  complete: Fields,
  problems: readonly Problem[],
): SourceTotal | undefined {
  if (source_total || source === 'manual' || !Array.isArray(complete.invoiceLines)) return source_total;
  const isReadable = !problems.some((code) => UNREADABLE.includes(code));
  return totalGivenBy(fieldsOf(document)) ?? (isReadable ? totalGivenBy(complete) : undefined);
}
