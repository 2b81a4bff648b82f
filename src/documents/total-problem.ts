import { fieldsOf, numberOf, textOf } from '../shared/records';
import { asText } from '../shared/text';
import { type DocumentSpec, documentFromSpec } from './document-from-spec';

/** What an invoice comes to by its own source, whatever its lines say. */
export interface SourceTotal {
  /** In the invoice's own currency, less what was given back before it was invoiced. */
  total: number;
  currency: string;
  /** How far the source's own rounding may put it from the sum of the lines. */
  rounding: number;
}

/** What a source or a stored record says; null where it says nothing for certain. */
export function sourceTotalOf(given: unknown): SourceTotal | null {
  const { total, currency, rounding } = fieldsOf(given);
  const known = numberOf(total);
  return known === null
    ? null
    : { total: known, currency: textOf(currency), rounding: numberOf(rounding) ?? 0 };
}

/** How far apart two sums of the same lines may lie: sources round each line's net and tax to piastres. */
export function roundingOf(lines: number): number {
  return 0.011 * lines;
}

/**
 * A document that comes to another amount than the source's own total must not be approved: something
 * that changes the amount (a gift card, a tax withheld) stands outside the lines. `ownRounding` is what the
 * source may have rounded off its total.
 */
export function totalProblem(document: DocumentSpec, ownTotal: unknown, ownRounding = 0): string {
  const total = numberOf(ownTotal) ?? Number(asText(ownTotal) || Number.NaN);
  if (!Number.isFinite(total)) return '';
  const tolerance = roundingOf(document.lines?.length ?? 0) + ownRounding;
  try {
    const { totalAmount } = documentFromSpec(document);
    return Math.abs(totalAmount - Math.abs(total)) > tolerance ? 'TOTALS_DO_NOT_ADD_UP' : '';
  } catch {
    return 'INVOICE_UNREADABLE';
  }
}
