import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import { asText } from '../shared/text';
import type { LineSpec } from './line';
import type { TaxEntry } from './line-taxes';
import type { Numeric } from './money';

/** What the document model works out itself; all other members of a line are carried along. */
const COMPUTED = [
  'description',
  'itemType',
  'itemCode',
  'unitType',
  'quantity',
  'unitValue',
  'salesTotal',
  'discount',
  'netTotal',
  'valueDifference',
  'totalTaxableFees',
  'itemsDiscount',
  'taxableItems',
  'total',
];

/** The line of a document as it was before the arithmetic, so that it can be built anew. */
export function lineSpecOf(line: Fields): LineSpec {
  const unit = fieldsOf(line.unitValue);
  const discount = isFields(line.discount) ? line.discount : { amount: line.discount };
  return {
    description: asText(line.description),
    itemType: asText(line.itemType),
    itemCode: asText(line.itemCode),
    unitType: asText(line.unitType) || 'EA',
    extra: Object.fromEntries(Object.entries(line).filter(([name]) => !COMPUTED.includes(name))),
    quantity: line.quantity as Numeric,
    currency: asText(unit.currencySold),
    unitPriceEgp: unit.amountEGP as Numeric,
    sold: unit.amountSold as Numeric,
    fx: unit.currencyExchangeRate as Numeric,
    discRate: discount.rate as Numeric,
    discAmount: discount.amount as Numeric,
    valueDifference: line.valueDifference as Numeric,
    itemsDiscount: line.itemsDiscount as Numeric,
    taxes: listOf(line.taxableItems).map((tax) => taxOf(fieldsOf(tax))),
  };
}

function taxOf({ taxType, subType, rate, amount }: Fields): TaxEntry {
  // A tax given as an amount has the rate 0, which alone would make it nothing.
  const byAmount = Number(rate) === 0 && Number(amount) !== 0;
  return {
    taxType: asText(taxType),
    subType: asText(subType),
    rate: byAmount ? undefined : (rate as Numeric),
    amount: amount as Numeric,
  };
}
