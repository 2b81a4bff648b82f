import { asText } from '../shared/text';
import { computeTaxes, rateGiven, type TaxEntry, taxTypeOf } from './line-taxes';
import { type Money, money, type Numeric, parseScaled, type Scaled } from './money';
import { mul, percent } from './rounding';
import type { DocumentLine, UnitValue } from './tax-document';

/** One line before any arithmetic. */
export interface LineSpec {
  description?: string;
  itemType?: string;
  itemCode?: string;
  unitType?: string;
  /** Further members of the line, such as its weight on an export document. */
  extra?: Record<string, unknown>;
  quantity?: Numeric;
  currency?: string;
  unitPriceEgp?: Numeric;
  /** The unit price in a foreign currency and that currency's rate to pounds. */
  sold?: Numeric;
  fx?: Numeric;
  discRate?: Numeric;
  /** Counts only without a discount rate above 0. */
  discAmount?: Numeric;
  valueDifference?: Numeric;
  itemsDiscount?: Numeric;
  taxes?: readonly (TaxEntry | null | undefined)[];
}

/** A line's figures for the document's totals. */
export interface LineCalculation {
  sales: Scaled;
  disc: Scaled;
  net: Scaled;
  idisc: Scaled;
  taxes: Map<string, Scaled>;
  total: Scaled;
}

function unitValueOf(spec: LineSpec): UnitValue<Money> {
  const currencySold = (spec.currency || 'EGP').toUpperCase();
  if (currencySold === 'EGP') return { currencySold, amountEGP: money(parseScaled(spec.unitPriceEgp)) };
  const sold = parseScaled(spec.sold);
  const rate = parseScaled(spec.fx);
  // Without a rate the line would be worth nothing in pounds, and the document would still add up.
  if (rate <= 0n) throw new Error('bad amount');
  return {
    currencySold,
    amountEGP: money(mul(sold, rate)),
    amountSold: money(sold),
    currencyExchangeRate: money(rate),
  };
}

export function itemTypeOfCode(itemCode: unknown): string {
  return /^[0-9]{8,14}$/.test(asText(itemCode).trim()) ? 'GS1' : 'EGS';
}

export function computeLine(spec: LineSpec): { line: DocumentLine<Money>; calc: LineCalculation } {
  const quantity = parseScaled(spec.quantity);
  const unitValue = unitValueOf(spec);
  const sales = mul(quantity, unitValue.amountEGP.e5);
  const discRate = parseScaled(spec.discRate);
  const disc = discRate > 0n ? percent(sales, discRate) : parseScaled(spec.discAmount);
  const net = sales - disc;
  const valueDifference = parseScaled(spec.valueDifference);
  const idisc = parseScaled(spec.itemsDiscount);
  const entries = (spec.taxes ?? []).map((tax) => tax ?? {});
  const taxes = computeTaxes(entries, net, valueDifference, idisc);
  const total = net + taxes.added - idisc;

  const line = {
    description: spec.description,
    itemType: spec.itemType || itemTypeOfCode(spec.itemCode),
    itemCode: spec.itemCode,
    unitType: spec.unitType,
    ...spec.extra,
    quantity: money(quantity),
    unitValue,
    salesTotal: money(sales),
    ...((disc !== 0n || rateGiven(spec.discRate)) && {
      discount: { rate: money(discRate), amount: money(disc) },
    }),
    netTotal: money(net),
    valueDifference: money(valueDifference),
    totalTaxableFees: money(taxes.fees),
    itemsDiscount: money(idisc),
    taxableItems: entries.map((tax) => ({
      taxType: taxTypeOf(tax),
      amount: money(taxes.amounts.get(taxTypeOf(tax)) ?? 0n),
      subType: tax.subType,
      rate: money(parseScaled(tax.rate)),
    })),
    total: money(total),
  };
  return { line, calc: { sales, disc, net, idisc, taxes: taxes.amounts, total } };
}

export function buildLine(spec: LineSpec): DocumentLine<Money> {
  return computeLine(spec).line;
}
