import { fieldsOf, figureOf, listOf, numberOf, textOf } from '../shared/records';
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

/** The total that the owner keeps, knowing that the source says this other one. */
export interface KeptTotal {
  total: number;
  source: number;
}

export function keptTotalOf(given: unknown): KeptTotal | undefined {
  const { total, source } = fieldsOf(given);
  const [own, other] = [numberOf(total), numberOf(source)];
  return own === null || other === null ? undefined : { total: own, source: other };
}

interface Totals {
  /** Older records have none, and nothing to compare with. */
  source_total?: SourceTotal | undefined;
  kept_total?: KeptTotal | undefined;
}

/** What a document comes to in the currency of its source; null while that can't be told. */
export function totalIn(currency: string, document: unknown): number | null {
  const { totalAmount, invoiceLines } = fieldsOf(document);
  const units = listOf(invoiceLines).map((line) => fieldsOf(fieldsOf(line).unitValue));
  const sold = units.find(({ currencySold }) => currencySold === currency);
  const pounds = figureOf(totalAmount);
  return pounds === null ? null : pounds / (figureOf(sold?.currencyExchangeRate) ?? 1);
}

/** How a document's total stands to that of its source. */
export function standOfTotal(
  { source_total, kept_total }: Totals,
  document: unknown,
): 'agrees' | 'kept' | 'differs' {
  const own = source_total ? totalIn(source_total.currency, document) : null;
  if (!source_total || own === null) return 'agrees';
  const rounding = Math.max(
    source_total.rounding,
    roundingOf(listOf(fieldsOf(document).invoiceLines).length),
  );
  if (Math.abs(own - source_total.total) <= rounding) return 'agrees';
  const isMeant = kept_total?.source === source_total.total && Math.abs(kept_total.total - own) < 0.005;
  return isMeant ? 'kept' : 'differs';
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
