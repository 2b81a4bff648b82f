import { roundingOf } from '../../documents/total-problem';
import type { Fields } from '../../shared/records';
import type { PulledLine } from '../pull/pulled-item';

/** What a shop does to the total of an order beyond its lines. */
export interface Rounded {
  /** What its rounded taxes add to the exact ones. */
  added: number;
  /** How far its total may lie from theirs beside that. */
  rest: number;
  /** How far it may lie from the sum of the lines in all. */
  most: number;
}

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
  const largest = rest + 0.005;
  const gaps = rows.map((row, index) => taxOf(row) - exactTax(row, lines[index]!));
  const once = Number(order.total_tax ?? sumOf(rows.map(taxOf))) - sumOf(rows.map(taxOf));
  return {
    // A larger gap is another tax.
    added: sumOf([...gaps.filter((gap) => Math.abs(gap) <= largest), Math.abs(once) <= largest ? once : 0]),
    rest,
    most: roundingOf(lines.length) + rest + sumOf(gaps.map((gap) => Math.min(Math.abs(gap), largest))),
  };
}

const taxOf = ({ total_tax }: Fields) => Math.abs(Number(total_tax) || 0);

function exactTax({ total }: Fields, { taxes = [] }: PulledLine): number {
  const rate = taxes.reduce((sum, tax) => sum + Number(tax?.rate ?? 0), 0);
  return (Math.abs(Number(total) || 0) * rate) / 100;
}

function sumOf(amounts: readonly number[]): number {
  return amounts.reduce((sum, amount) => sum + amount, 0);
}
