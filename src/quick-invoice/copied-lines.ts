import { isTaxUntold, lacksQuantities } from '../archive/document-gaps';
import { isWithholding, tableTaxOf } from '../documents/line-taxes';
import { roundingOf } from '../documents/total-problem';
import { vatRateOf } from '../documents/vat-rate';
import { linesByVat, wholeLinesOf } from '../exports/document/from-ledger';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { SERVICES } from './quick-form';
import type { ComposerTemplate, TemplateLine } from './template';

/** What in a copy's lines was worked out from the invoice's own figures, since nobody kept more of it. */
export type Estimate = 'net' | 'vat' | 'tableTax' | 'quantity' | 'furtherLines';

export interface CopiedLines {
  lines: readonly TemplateLine[];
  estimates: readonly Estimate[];
}

/** An earlier invoice's lines without withholding, so that with their taxes they come to its total. */
export function copiedLines(template: ComposerTemplate): CopiedLines {
  const known = (template.lines ?? []).filter((line) => !isWithholding(line));
  if (known.length === 0) return withTableTax(template, linesOfFigures(template));
  if (template.source !== 'eta_portal') return { lines: known, estimates: [] };
  const lines = wholeLinesOf(template as LedgerDocument);
  const estimates: Estimate[] = [];
  if (lacksQuantities(template)) estimates.push('quantity');
  if (lines.length > known.length) estimates.push('furtherLines');
  return withTableTax(template, { lines, estimates });
}

/** What was withheld of an earlier invoice, in percent. The books round the rate, and know one for all lines. */
export function withheldRate({
  source,
  netAmount = 0,
  whtAmount = 0,
  whtRate = 0,
  lines = [],
}: ComposerTemplate): number {
  return source && netAmount > 0 ? plainRate(netAmount, whtAmount, lines.length || 1) : whtRate;
}

const STANDARD_RATE = 14;

/** Net and VAT tell the lines, else the total with VAT in it. */
function linesOfFigures(template: ComposerTemplate): CopiedLines {
  const { netAmount: net = 0, vatAmount: vat, totalAmount: total = 0, scheduleTax = 0, isExport } = template;
  const line = { desc: template.sapProductName || SERVICES, code: template.sapProductCode };
  const usualRate = isExport ? 0 : STANDARD_RATE;
  const isOpen = template.needsHydrate === true;
  if (net === 0 || (isOpen && net === total))
    return { lines: [{ ...line, net: total / (1 + usualRate / 100), rate: usualRate }], estimates: ['net'] };
  const rate = vat === undefined ? usualRate : vatRateOf(net + scheduleTax, vat);
  const lines =
    rate === null ? linesByVat(net, vat!).filter((part) => part.net > 0) : [{ ...line, net, rate }];
  return { lines, estimates: isOpen || rate === null || isTaxUntold(template) ? ['vat'] : [] };
}

/**
 * An older archive knows table tax of the whole invoice alone, and none does of the lines that it left out. What
 * is due as a fixed sum has no rate that could be copied.
 */
function withTableTax(template: ComposerTemplate, { lines, estimates }: CopiedLines): CopiedLines {
  const { scheduleTax = 0, taxSubTypes = [] } = template;
  const told = lines.reduce((sum, { net = 0, tableRate = 0 }) => sum + (net * tableRate) / 100, 0);
  const untold = told > 0 ? lines.slice(template.lines?.length) : lines;
  const net = untold.reduce((sum, line) => sum + (line.net ?? 0), 0);
  const left = scheduleTax - told;
  if (net === 0 || left <= roundingOf(lines.length) || taxSubTypes.includes('TBL02'))
    return { lines: lines.map(withItsOwnTax), estimates };
  const tableRate = plainRate(net, left, lines.length);
  return {
    lines: lines.map((line) => withItsOwnTax(untold.includes(line) ? { ...line, tableRate } : line)),
    estimates: told > 0 ? estimates : [...estimates, 'tableTax'],
  };
}

/** Table tax is a line's own where there is no VAT for it to stand beside. */
function withItsOwnTax(line: TemplateLine): TemplateLine {
  const { tableRate, ...rest } = line;
  const isAlone = tableRate && !line.rate && !line.subType;
  return isAlone ? { ...rest, ...tableTaxOf(tableRate), rate: tableRate } : line;
}

/** The shortest rate in percent that gives an amount; a whole one may miss it by the rounding of so many lines. */
function plainRate(net: number, amount: number, lines: number): number {
  const rates = [0, 1, 2, 3, 4, 5].map((digits) => Number(((amount / net) * 100).toFixed(digits)));
  const isClose = (rate: number) =>
    Math.abs((net * rate) / 100 - amount) <= roundingOf(Number.isInteger(rate) ? lines : 1);
  return rates.find(isClose) ?? rates.at(-1)!;
}
