import { VAT_RATES, vatRateOf } from '../../../documents/vat-rate';
import { figureIn, taxRateIn } from './cells';
import { says } from './words';

export interface TaxedCell {
  cell: string;
  /** What the line's tax is a share of, if that tax is so many pounds. */
  netWith(tax: number): number;
}

export interface VatReader {
  inPounds: boolean;
  /** Percent; null for what is no rate of the tax. */
  rateOf(line: TaxedCell, isVat: boolean): number | null;
}

/**
 * How to read the rates of a file's tax column. Many sheets hold the tax of each line in pounds there: read
 * as a rate, 52.50 would make an invoice half as dear again.
 */
export function vatReader(column: readonly TaxedCell[], header: string): VatReader {
  // 14 pounds are also a rate, unless the header says what they are.
  const inPounds =
    says(header, 'pounds') ||
    column.some(({ cell, netWith }) => {
      const figure = figureIn(cell);
      return figure !== null && !isVatRate(figure) && vatRateOf(netWith(figure), figure) !== null;
    });
  return {
    inPounds,
    rateOf({ cell, netWith }, isVat) {
      const amount = inPounds ? figureIn(cell) : null;
      if (amount !== null) return vatRateOf(netWith(amount), amount);
      const rate = taxRateIn(cell);
      return rate === null || (isVat && !isVatRate(rate)) ? null : rate;
    },
  };
}

/** Other taxes have rates of their own. */
function isVatRate(rate: number): boolean {
  return VAT_RATES.some((known) => known === rate);
}
