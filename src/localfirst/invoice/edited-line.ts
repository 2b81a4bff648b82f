import { itemTypeOfCode, type LineSpec } from '../../documents/line';
import { isWithholding, type TaxEntry } from '../../documents/line-taxes';
import { type Numeric, type Scaled, toScaledOrNull } from '../../documents/money';
import { divRound, mul } from '../../documents/rounding';
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { lineSpecOf } from '../document/line-spec';

/**
 * A line with the owner's corrections. Whatever the correction does not name, or names as it was, stays:
 * foreign price, weight, further taxes and all else that the dialog does not show.
 */
export function editedLine(held: Fields, patch: Fields): LineSpec {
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
    extra: itemCode && !isSameCode ? { ...spec.extra, item_code_pending: false } : spec.extra,
    quantity,
    ...priceOf(spec, patch.unitPrice),
    ...(patch.discount !== undefined && discountOf(patch.discount)),
    taxes: taxesOf(spec.taxes ?? [], patch),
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
  return scaled(discAmount) > sales ? { e5: sales } : discAmount;
}

/** The dialog shows a line's first tax beside withholding; another choice takes the place of that one. */
function taxesOf(
  held: LineSpec['taxes'] & object,
  { taxType, subType, taxRate }: Fields,
): readonly TaxEntry[] {
  const taxes = listOf(held).map((tax) => fieldsOf(tax) as TaxEntry);
  const shown = taxes.find((tax) => !isWithholding(tax));
  const isSame =
    shown?.taxType === taxType && shown?.subType === subType && Number(shown?.rate ?? 0) === Number(taxRate);
  if (!taxType || isSame) return taxes;
  const chosen: TaxEntry = { taxType: asText(taxType), subType: asText(subType), rate: taxRate as Numeric };
  const others = taxes.filter((tax) => tax !== shown && tax.taxType !== chosen.taxType);
  return [chosen, ...others];
}
