import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { type Scaled, toScaledOrNull } from '../money';
import { lineProblems } from './line-equations';
import { type LineFigures, readLine, taxCode } from './line-figures';
import { brokenRules, type Rule } from './rule';

interface Subject {
  document: Fields;
  lines: readonly LineFigures[];
}

function sumOf(lines: readonly LineFigures[], figure: (line: LineFigures) => Scaled | null): Scaled {
  return lines.reduce((sum, line) => sum + (figure(line) ?? 0n), 0n);
}

/** Whether there is exactly one row for each tax on the lines, with the sum of its amounts. */
function hasTaxTotals({ document, lines }: Subject): boolean {
  const sums = new Map<string | null, Scaled>();
  for (const [code, { amount }] of lines.flatMap((line) => [...line.taxes])) {
    sums.set(code, (sums.get(code) ?? 0n) + amount);
  }
  const rows = listOf(document.taxTotals).map(fieldsOf);
  const totals = new Map(rows.map((row) => [taxCode(row), toScaledOrNull(row.amount)]));
  return (
    rows.length === totals.size &&
    totals.size === sums.size &&
    [...sums].every(([code, sum]) => totals.get(code) === sum)
  );
}

function hasTotalAmount({ document, lines }: Subject): boolean {
  const discount = toScaledOrNull(document.extraDiscountAmount);
  const total = toScaledOrNull(document.totalAmount);
  return discount !== null && total === sumOf(lines, (line) => line.total) - discount;
}

function isSum(name: string, figure: (line: LineFigures) => Scaled | null): Rule<Subject> {
  return [name, ({ document, lines }) => toScaledOrNull(document[name]) !== sumOf(lines, figure)];
}

const TOTALS: readonly Rule<Subject>[] = [
  isSum('totalSalesAmount', (line) => line.sales),
  isSum('netAmount', (line) => line.net),
  isSum('totalDiscountAmount', (line) => line.discount?.amount ?? null),
  isSum('totalItemsDiscountAmount', (line) => line.itemsDiscount),
  ['taxTotals', ({ document }) => !Array.isArray(document.taxTotals)],
  ['taxTotals', (subject) => !hasTaxTotals(subject)],
  ['totalAmount', (subject) => !hasTotalAmount(subject)],
];

/** Every sum, product and percentage of the document that does not hold; empty when all do. */
export function equationProblems(value: unknown): string[] {
  const document = fieldsOf(value);
  if (!Array.isArray(document.invoiceLines)) return ['invoiceLines'];
  const lines = document.invoiceLines.map((line) => readLine(fieldsOf(line)));
  return [
    ...lines.flatMap((line, index) => lineProblems(line).map((name) => `invoiceLines[${index}] ${name}`)),
    ...brokenRules(TOTALS, { document, lines }),
  ];
}
