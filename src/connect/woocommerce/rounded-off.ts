import { type Rounded, roundingOf } from '../../documents/total-problem';
import type { Fields } from '../../shared/records';
import type { PulledLine } from '../pull/pulled-item';

/**
 * A shop rounds the tax of each line to the smallest amount that it shows, in pounds, or that of the whole order once,
 * and in the end the total. `rows` are its own lines.
 */
export function roundedOff(
  order: Fields,
  rows: readonly Fields[],
  lines: readonly PulledLine[],
  smallestAmount: number = 0.01,
): Rounded {
  const rest = smallestAmount / 2;
  const taxes = rows.map(({ total_tax }) => Number(total_tax) || 0);
  const gaps = [
    ...taxes.map((tax, index) => tax - exactTax(rows[index]!, lines[index]!)),
    Number(order.total_tax ?? sumOf(taxes)) - sumOf(taxes),
  ];
  const exact = sumOf(rows.map((row, index) => (Number(row.total) || 0) + exactTax(row, lines[index]!)));
  const isSame = Math.abs(exact - Number(order.total)) <= rest + roundingOf(rows.length);
  // Where prices include the tax, what rounds it comes out of their net amount, and changes no total.
  if (order.prices_include_tax === true && isSame) return { added: 0, rest };
  // A larger gap is another tax.
  const added = sumOf(gaps.filter((gap) => Math.abs(gap) <= rest + 0.005));
  // All of a refund stands below zero.
  return { added: Number(order.total) < 0 ? -added : added, rest };
}

function exactTax({ total }: Fields, { taxes = [] }: PulledLine): number {
  const rate = taxes.reduce((sum, tax) => sum + Number(tax?.rate ?? 0), 0);
  return ((Number(total) || 0) * rate) / 100;
}

function sumOf(amounts: readonly number[]): number {
  return amounts.reduce((sum, amount) => sum + amount, 0);
}
