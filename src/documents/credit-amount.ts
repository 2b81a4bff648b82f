import { type Fields, fieldsOf, figureOf, listOf } from '../shared/records';
import { asText } from '../shared/text';
import { sumsOfTaxes } from './line-taxes';
import { roundingOf, type SourceTotal, totalIn } from './total-problem';

interface Counted {
  document: unknown;
  source_total?: SourceTotal;
}

/** Whether a credit note, with those beside it on the same invoices, gives back more than these come to. */
export function exceedsInvoices(
  note: Counted,
  invoices: readonly Counted[],
  beside: readonly Counted[] = [],
): boolean {
  if (!isCredit(note) || invoices.length === 0) return false;
  const { left, rounding } = afterNotes(invoices, [note, ...beside]);
  return left < -rounding;
}

/** Whether these credit notes leave nothing of an invoice. */
export function giveAllBack(notes: readonly Counted[], invoice: Counted): boolean {
  const { left, rounding } = afterNotes([invoice], notes);
  return left <= rounding;
}

/**
 * What is left of invoices. Where all are in one currency that one counts, since rates differ by day; what was withheld
 * counts on neither side.
 */
function afterNotes(
  invoices: readonly Counted[],
  beside: readonly Counted[],
): { left: number; rounding: number } {
  const notes = beside.filter(isCredit);
  const all = [...notes, ...invoices];
  const documents = all.map(({ document }) => fieldsOf(document));
  const [currency = 'EGP', ...others] = new Set(documents.map(currencyOf));
  const amounts = documents.map((one) => totalIn(others.length > 0 ? 'EGP' : currency, withWithheld(one)));
  // What can't be told is neither too much nor all.
  if (amounts.includes(null)) return { left: Number.NaN, rounding: 0 };
  const credited = sumOf(amounts.slice(0, notes.length).map(Number));
  const sold = sumOf(amounts.slice(notes.length).map(Number));
  const lines = documents.flatMap(({ invoiceLines }) => listOf(invoiceLines)).length;
  const rounding = sumOf(all.map(({ source_total }) => roundedOff(source_total)));
  return { left: sold - credited, rounding: roundingOf(lines) + rounding };
}

function isCredit({ document }: Counted): boolean {
  return /^e?c$/i.test(asText(fieldsOf(document).documentType));
}

function roundedOff({ rounded }: Partial<SourceTotal> = {}): number {
  return rounded ? Math.abs(rounded.added) + rounded.rest : 0;
}

function sumOf(amounts: readonly number[]): number {
  return amounts.reduce((sum, amount) => sum + amount, 0);
}

function currencyOf({ invoiceLines }: Fields): string {
  const [line] = listOf(invoiceLines).map(fieldsOf);
  return asText(fieldsOf(line?.unitValue).currencySold) || 'EGP';
}

function withWithheld(document: Fields): Fields {
  const total = figureOf(document.totalAmount);
  const { withheld } = sumsOfTaxes(listOf(document.taxTotals).map(fieldsOf));
  return { ...document, totalAmount: total === null ? null : total + withheld };
}
