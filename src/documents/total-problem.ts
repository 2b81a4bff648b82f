import { type Fields, fieldsOf, figureOf, isFields, listOf, numberOf, textOf } from '../shared/records';
import { type DocumentSpec, documentFromSpec } from './document-from-spec';
import type { ProblemCode } from './problem-codes';

/** What an invoice comes to by its own source, whatever its lines say. */
export interface SourceTotal {
  /** In the invoice's own currency, less what was given back before it was invoiced. */
  total: number;
  currency: string;
  /** By a source that rounds to more than piastres. */
  rounded?: Rounded;
}

/** What a source's own rounding does to a total beyond the piastres of its lines. */
export interface Rounded {
  /** What its rounded taxes add to the exact ones. */
  added: number;
  /** How far the total may lie from their sum beside that. */
  rest: number;
}

/** What a source or a stored record says; undefined where it says nothing for certain. */
export function sourceTotalOf(given: unknown): SourceTotal | undefined {
  const { total, currency, rounded } = fieldsOf(given);
  const known = numberOf(total);
  if (known === null) return undefined;
  const { added, rest } = fieldsOf(rounded);
  return {
    total: known,
    currency: textOf(currency),
    ...(isFields(rounded) && { rounded: { added: numberOf(added) ?? 0, rest: numberOf(rest) ?? 0 } }),
  };
}

/** The total that a file or feed gives in pounds; some write what a credit note gives back below 0. */
export function totalGivenBy({ totalAmount }: Fields): SourceTotal | undefined {
  const total = figureOf(totalAmount);
  return total === null ? undefined : { total: Math.abs(total), currency: 'EGP' };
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
  const { total, rounded = { added: 0, rest: 0 } } = source_total;
  const lines = listOf(fieldsOf(document).invoiceLines).map(fieldsOf);
  if (Math.abs(own + rounded.added - total) <= roundingIn(lines) + rounded.rest) return 'agrees';
  const isMeant = kept_total?.source === total && Math.abs(kept_total.total - own) < 0.005;
  return isMeant ? 'kept' : 'differs';
}

/** How far apart two sums of the same lines may lie: sources round each line's net and tax to piastres. */
export function roundingOf(lines: number): number {
  return 0.011 * lines;
}

/** Some lines have more taxes than one, and each is rounded by itself. */
function roundingIn(lines: readonly Fields[]): number {
  const further = lines.map(({ taxableItems }) => Math.max(0, listOf(taxableItems).length - 1));
  return roundingOf(lines.length) + further.reduce((sum, taxes) => sum + taxes * 0.0055, 0);
}

/**
 * A document that comes to another amount than the source's own total must not be approved: something
 * that changes the amount (a gift card, a tax withheld) stands outside the lines.
 */
export function totalProblem(
  document: DocumentSpec,
  source_total: SourceTotal | undefined,
): ProblemCode | '' {
  if (!source_total) return '';
  try {
    const isOther = standOfTotal({ source_total }, documentFromSpec(document)) === 'differs';
    return isOther ? 'TOTALS_DO_NOT_ADD_UP' : '';
  } catch {
    return 'INVOICE_UNREADABLE';
  }
}
