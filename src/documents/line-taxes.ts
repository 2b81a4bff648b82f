import { figureOf } from '../shared/records';
import { FIXED_AMOUNT_SUBTYPES, NON_TAXABLE, TAXABLE_FEES } from './codes/taxes';
import { type Numeric, parseScaled, type Scaled } from './money';
import { percent } from './rounding';

export interface TaxEntry {
  taxType?: string;
  subType?: string;
  rate?: Numeric;
  amount?: Numeric;
}

export interface LineTaxes {
  /** The amount of every tax type that was computed. */
  amounts: Map<string, Scaled>;
  /** The fees that are taxed themselves. */
  fees: Scaled;
  /** What all taxes together add to the line's total; T4 is withheld and lowers it. */
  added: Scaled;
}

/** What the buyer keeps back for the tax authority. */
export const WITHHOLDING_TAX = 'T4';

export function isWithholding({ taxType }: Pick<TaxEntry, 'taxType'>): boolean {
  return taxType === WITHHOLDING_TAX;
}

/** Due on some goods and services, with VAT or in its place. */
export const TABLE_TAX = 'T2';

export function isTableTax({ taxType }: Pick<TaxEntry, 'taxType'>): boolean {
  return taxType === TABLE_TAX;
}

/** What a tax is to whoever reads an invoice; all that is none of these is a fee. */
export type TaxKind = 'vat' | 'schedule' | 'withheld' | 'fee';

const KINDS: Readonly<Record<string, TaxKind>> = {
  T1: 'vat',
  [TABLE_TAX]: 'schedule',
  T3: 'schedule',
  [WITHHOLDING_TAX]: 'withheld',
};

export function kindOfTax(taxType: string): TaxKind {
  return KINDS[taxType] ?? 'fee';
}

export function sumsOfTaxes(
  taxes: readonly { taxType?: string; amount?: unknown }[] = [],
): Record<TaxKind, number> {
  const sums = { vat: 0, schedule: 0, withheld: 0, fee: 0 };
  for (const { taxType = '', amount } of taxes) sums[kindOfTax(taxType)] += figureOf(amount) ?? 0;
  return sums;
}

/** None without a rate, in percent. */
export function tableTaxOf(rate: unknown): TaxEntry | undefined {
  return Number(rate) > 0 ? { taxType: TABLE_TAX, subType: 'Tbl01', rate: rate as Numeric } : undefined;
}

export function taxTypeOf(tax: TaxEntry): string {
  return (tax.taxType ?? '').toUpperCase();
}

export function rateGiven(rate: Numeric): boolean {
  return rate !== undefined && rate !== null;
}

function rateOrAmount(tax: TaxEntry, base: Scaled): Scaled {
  const fixed = FIXED_AMOUNT_SUBTYPES.includes(tax.subType ?? '');
  return rateGiven(tax.rate) && !fixed ? percent(base, parseScaled(tax.rate)) : parseScaled(tax.amount);
}

export function computeTaxes(
  entries: readonly TaxEntry[],
  net: Scaled,
  valueDifference: Scaled,
  itemsDiscount: Scaled,
): LineTaxes {
  // Of several entries of one type the last one counts.
  const taxes = new Map(entries.map((tax) => [taxTypeOf(tax), tax]));
  const amounts = new Map<string, Scaled>();
  const compute = (types: readonly string[], amountOf: (tax: TaxEntry) => Scaled): Scaled => {
    let sum = 0n;
    for (const type of types) {
      const tax = taxes.get(type);
      if (!tax) continue;
      const amount = amountOf(tax);
      amounts.set(type, amount);
      sum += amount;
    }
    return sum;
  };

  const fees = compute(TAXABLE_FEES, (tax) => rateOrAmount(tax, net));
  const t3 = compute(['T3'], (tax) => parseScaled(tax.amount));
  const tableTaxBase = net + fees + valueDifference + t3;
  const t2 = compute(['T2'], (tax) => percent(tableTaxBase, parseScaled(tax.rate)));
  const t1 = compute(['T1'], (tax) => percent(tableTaxBase + t2, parseScaled(tax.rate)));
  const t4 = compute([WITHHOLDING_TAX], (tax) => percent(net - itemsDiscount, parseScaled(tax.rate)));
  const otherFees = compute(NON_TAXABLE, (tax) => rateOrAmount(tax, net));
  return { amounts, fees, added: t3 + fees + t2 + t1 + otherFees - t4 };
}
