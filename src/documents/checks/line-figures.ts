import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { NON_TAXABLE, TAXABLE_FEES } from '../codes/taxes';
import { type Scaled, toScaledOrNull } from '../money';

type Figure = Scaled | null;

export interface RatedAmount {
  amount: Scaled;
  rate: Scaled;
}

function readRated(record: Fields): { amount: Figure; rate: Figure } {
  return { amount: toScaledOrNull(record.amount), rate: toScaledOrNull(record.rate) };
}

function readDiscount(discount: unknown): RatedAmount | null {
  if (!isFields(discount)) return { amount: 0n, rate: 0n };
  const { amount, rate } = readRated(discount);
  return amount === null || rate === null ? null : { amount, rate };
}

/** A line's figures as the document carries them; null for one that is missing. */
export interface LineFigures {
  unitValue: Fields;
  quantity: Figure;
  price: Figure;
  sold: Figure;
  exchangeRate: Figure;
  sales: Figure;
  /** 0 without one. */
  discount: RatedAmount | null;
  net: Figure;
  valueDifference: Figure;
  itemsDiscount: Figure;
  taxableFees: Figure;
  total: Figure;
  hasTaxList: boolean;
  taxCount: number;
  /** By tax code; of several items with one code the last one counts. */
  taxes: Map<string | null, RatedAmount>;
  unreadableTaxes: string[];
  fees: Scaled;
  otherFees: Scaled;
}

/** The code that a tax is added up under; everything without one shares a code of its own. */
export function taxCode(item: Fields): string | null {
  return typeof item.taxType === 'string' ? item.taxType : null;
}

export function readLine(line: Fields): LineFigures {
  const unitValue = fieldsOf(line.unitValue);
  const items = listOf(line.taxableItems).map(fieldsOf);
  const taxes = new Map<string | null, RatedAmount>();
  const unreadableTaxes: string[] = [];
  for (const item of items) {
    const { amount, rate } = readRated(item);
    if (amount === null || rate === null) unreadableTaxes.push(taxCode(item) || 'tax');
    taxes.set(taxCode(item), { amount: amount ?? 0n, rate: rate ?? 0n });
  }
  const sumOf = (codes: readonly string[]): Scaled =>
    codes.reduce((sum, code) => sum + (taxes.get(code)?.amount ?? 0n), 0n);

  return {
    unitValue,
    quantity: toScaledOrNull(line.quantity),
    price: toScaledOrNull(unitValue.amountEGP),
    sold: toScaledOrNull(unitValue.amountSold),
    exchangeRate: toScaledOrNull(unitValue.currencyExchangeRate),
    sales: toScaledOrNull(line.salesTotal),
    discount: readDiscount(line.discount),
    net: toScaledOrNull(line.netTotal),
    valueDifference: toScaledOrNull(line.valueDifference),
    itemsDiscount: toScaledOrNull(line.itemsDiscount),
    taxableFees: toScaledOrNull(line.totalTaxableFees),
    total: toScaledOrNull(line.total),
    hasTaxList: Array.isArray(line.taxableItems),
    taxCount: items.length,
    taxes,
    unreadableTaxes,
    fees: sumOf(TAXABLE_FEES),
    otherFees: sumOf(NON_TAXABLE),
  };
}
