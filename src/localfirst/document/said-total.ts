import { roundingOf, type SourceTotal } from '../../documents/total-problem';
import { type Fields, fieldsOf, figureOf, listOf } from '../../shared/records';

/**
 * What an invoice's source says that it comes to. One that names no total says it by its lines; the owner, who
 * wrote the invoice here, is his own source.
 */
export function saidTotal(
  { source, source_total, document }: { source: string; source_total?: SourceTotal; document: unknown },
  complete: Fields,
): SourceTotal | undefined {
  if (source_total || source === 'manual') return source_total;
  const total = figureOf(fieldsOf(document).totalAmount) ?? figureOf(complete.totalAmount);
  if (total === null || !Array.isArray(complete.invoiceLines)) return undefined;
  // Some write what a credit note gives back below 0.
  return {
    total: Math.abs(total),
    currency: 'EGP',
    rounding: roundingOf(listOf(complete.invoiceLines).length),
  };
}
