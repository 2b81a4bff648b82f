import { buildLine, type LineSpec } from '../../documents/line';
import { isWithholding } from '../../documents/line-taxes';
import type { Invoiced } from '../pull/connected-system';
import type { PulledLine } from '../pull/pulled-item';
import { vatOf } from './tax-rate';

/**
 * The lines of a credit note for an amount that was given back without a word for what. The whole amount that was
 * invoiced has those of the invoice; one whose VAT can't be known has a line for each rate, which its owner fills in.
 */
export function linesOfAmount(
  amount: number,
  whole: number,
  lines: Invoiced['lines'],
): { lines: PulledLine[]; isUnclear: boolean } {
  if (Math.abs(amount - whole) < 0.005) return { lines: [...lines], isUnclear: false };
  // Nothing can be given back of a gift.
  const sold = lines.filter((line) => buildLine(line).total.e5 > 0n);
  const rates = [...new Set(sold.map(vatRateIn))];
  const isUnclear = rates.length > 1;
  return {
    lines: rates.map((rate) => ({
      ...productOf(sold.filter((line) => vatRateIn(line) === rate)),
      unitType: 'EA',
      quantity: '1',
      currency: 'EGP',
      unitPriceEgp: isUnclear ? '0' : (amount / (1 + rate / 100)).toFixed(5),
      taxes: vatOf(rate),
    })),
    isUnclear,
  };
}

function vatRateIn({ taxes = [] }: LineSpec): number {
  return Number(taxes.find((tax) => tax && !isWithholding(tax))?.rate ?? 0);
}

/** Where it may have been any of several, the owner says once which code stands for it. */
function productOf([line = {}, ...others]: readonly LineSpec[]): Pick<LineSpec, 'description' | 'itemCode'> {
  const { description, itemCode } = line;
  return others.every((other) => other.itemCode === itemCode)
    ? { description, itemCode }
    : { description: 'مبلغ مردود', itemCode: '' };
}
