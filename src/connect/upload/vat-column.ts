import { figureIn, taxRateIn } from './cells';

/** Percent. Other taxes have rates of their own. */
const VAT_RATES = [14, 5, 0];
/** Sheets show amounts rounded to piastres. */
const ROUNDED = 0.0101;

export interface TaxedCell {
  cell: string;
  /** What the line's tax is a share of, if that tax is so many pounds. */
  netWith(tax: number): number;
}

/**
 * How to read the rates of a file's tax column. Many sheets hold the tax of each line in pounds there: read
 * as a rate, 52.50 would make an invoice half as dear again.
 */
export function vatReader(column: readonly TaxedCell[]): (line: TaxedCell, isVat: boolean) => number | null {
  const inPounds = column.some(({ cell, netWith }) => {
    const figure = figureIn(cell);
    return figure !== null && !VAT_RATES.includes(figure) && rateOfAmount(figure, netWith(figure)) !== null;
  });
  return ({ cell, netWith }, isVat) => {
    const amount = inPounds ? figureIn(cell) : null;
    if (amount !== null) return rateOfAmount(amount, netWith(amount));
    const rate = taxRateIn(cell);
    return rate === null || (isVat && !VAT_RATES.includes(rate)) ? null : rate;
  };
}

function rateOfAmount(amount: number, net: number): number | null {
  const gap = (rate: number) => Math.abs((net * rate) / 100 - amount);
  const [closest = 0] = VAT_RATES.toSorted((a, b) => gap(a) - gap(b));
  return gap(closest) <= ROUNDED ? closest : null;
}
