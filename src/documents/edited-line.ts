import { type Fields, fieldsOf, isFields, listOf, numberOf } from '../shared/records';
import { asText } from '../shared/text';
import { itemTypeOfCode, type LineSpec } from './line';
import { lineSpecOf } from './line-spec';
import { isTableTax, isWithholding, type TaxEntry, tableTaxOf } from './line-taxes';
import { type Numeric, type Scaled, toScaledOrNull } from './money';
import { divRound, mul } from './rounding';
import { withholdingRate, withWithholding } from './withholding';

/** The lines of a document that the owner's correction leaves, as they were. It names each by its place there. */
export function linesLeft(held: readonly Fields[], { lines }: Fields): readonly Fields[] {
  const patches = listOf(lines).map(fieldsOf);
  return patches.length > 0 ? patches.map(({ line }, index) => held[numberOf(line) ?? index] ?? {}) : held;
}

/** The lines of a document as the owner corrected them. */
export function editedLines(held: readonly Fields[], patch: Fields): LineSpec[] {
  const { lines, wht_rate } = patch;
  const patches = listOf(lines).map(fieldsOf);
  const specs = linesLeft(held, patch).map((line, index) =>
    patches[index] ? editedLine(line, patches[index]) : lineSpecOf(line),
  );
  const isSameRate = wht_rate === undefined || Number(wht_rate) === withholdingRate(held.map(lineSpecOf));
  return isSameRate ? specs : withWithholding(specs, Number(wht_rate));
}

/**
 * A line with the owner's corrections. Whatever the correction does not name, or names as it was, stays:
 * foreign price, weight, further taxes and all else that the dialog does not show.
 */
function editedLine(held: Fields, patch: Fields): LineSpec {
  const spec = lineSpecOf(held);
  const itemCode = asText(patch.itemCode ?? held.itemCode).trim();
  const isSameCode = itemCode === asText(held.itemCode).trim();
  const quantity = positive(patch.quantity) ?? positive(held.quantity) ?? '1';
  const edited: LineSpec = {
    ...spec,
    description: asText(patch.description ?? held.description).trim() || 'Item',
    itemCode,
    itemType: (isSameCode && spec.itemType) || itemTypeOfCode(itemCode),
    unitType: asText(patch.unitType) || spec.unitType,
    quantity,
    ...priceOf(spec, patch.unitPrice),
    ...(patch.discount !== undefined && discountOf(patch.discount)),
    taxes: taxesOf(
      listOf(spec.taxes).map((tax) => fieldsOf(tax) as TaxEntry),
      patch,
    ),
  };
  return { ...edited, discAmount: withinSales(edited) };
}

/** The figure as it is given; none for what is no number above 0. */
export function positive(value: unknown): Numeric {
  const figure = toScaledOrNull(value);
  return figure !== null && figure > 0n ? (value as Numeric) : undefined;
}

/** The price is given in pounds; one in a foreign currency follows it at its own rate. */
function priceOf({ currency, unitPriceEgp, fx }: LineSpec, given: unknown): Partial<LineSpec> {
  const price = toScaledOrNull(given);
  // The dialog shows a price that is not known in pounds as 0.
  if (price === null || price === (toScaledOrNull(unitPriceEgp) ?? 0n)) return {};
  const rate = toScaledOrNull(fx) ?? 0n;
  if (!currency || currency === 'EGP' || rate === 0n) return { currency: 'EGP', unitPriceEgp: { e5: price } };
  return { sold: { e5: divRound(price * 100_000n, rate) } };
}

/** An amount, or a record of rate and amount. */
export function discountOf(given: unknown): Pick<LineSpec, 'discRate' | 'discAmount'> {
  const { rate, amount } = isFields(given) ? given : { rate: 0, amount: given };
  return { discRate: rate as Numeric, discAmount: amount as Numeric };
}

/** A discount never exceeds what its line is worth. */
export function withinSales({ quantity, currency, unitPriceEgp, sold, fx, discAmount }: LineSpec): Numeric {
  const scaled = (value: Numeric): Scaled => toScaledOrNull(value) ?? 0n;
  const isForeign = Boolean(currency) && currency !== 'EGP';
  const price = isForeign ? mul(scaled(sold), scaled(fx)) : scaled(unitPriceEgp);
  const sales = mul(scaled(quantity), price);
  const most = sales > 0n ? sales : 0n;
  return scaled(discAmount) > most ? { e5: most } : discAmount;
}

/** The dialog shows a line's table tax, and of the others beside withholding the first; a choice replaces its own. */
function taxesOf(held: readonly TaxEntry[], patch: Fields): readonly TaxEntry[] {
  const { taxType, subType, taxRate, tableRate } = patch;
  const chosen = { taxType: asText(taxType), subType: asText(subType), rate: taxRate as Numeric };
  const taxes = taxType ? withTax(held, (tax) => !isWithholding(tax) && !isTableTax(tax), chosen) : held;
  return tableRate === undefined ? taxes : withTax(taxes, isTableTax, tableTaxOf(tableRate));
}

/** The very same taxes where nothing changes. */
function withTax(
  taxes: readonly TaxEntry[],
  isMeant: (tax: TaxEntry) => boolean,
  chosen: TaxEntry | undefined,
): readonly TaxEntry[] {
  const shown = taxes.find(isMeant);
  const essence = (tax?: TaxEntry) => tax && [tax.taxType, tax.subType, Number(tax.rate ?? 0)].join();
  if (essence(shown) === essence(chosen)) return taxes;
  const others = taxes.filter((tax) => tax !== shown && tax.taxType !== chosen?.taxType);
  return chosen ? [chosen, ...others] : others;
}
