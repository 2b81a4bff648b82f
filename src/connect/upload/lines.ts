import { isForeignMoney } from '../reader/foreign-money';
import { amountMeaning } from './columns/amount-columns';
import { figureFrom0, figureIn, isPounds } from './columns/cells';
import { type DiscountReader, discountReader } from './columns/discount-column';
import { type TaxedCell, vatReader } from './columns/vat-column';
import type { FileRow } from './file-row';
import type { UploadMapping } from './messages';

export interface FileLine {
  description: string;
  externalCode: string;
  quantity: number;
  /** Of one piece, before tax. */
  price: number;
  discount: number;
  /** Percent. */
  vatRate: number;
}

/** A line's amounts as the file's columns mean them. */
interface GivenAmounts {
  quantity: number;
  sales: number;
  discount: number;
}

/**
 * One line of an invoice for each row. `taxTypeOf` tells which tax the rates of an item are of. Amounts
 * `withTax` are brought back to those before it; `vatInPounds` tells whether the file's own tax proves them.
 */
export function linesOf(
  rows: readonly FileRow[],
  { vat_default, untaxed = false }: Pick<UploadMapping, 'vat_default' | 'untaxed'>,
  taxTypeOf: (externalCode: string) => string,
  withTax: boolean,
): { lines: FileLine[]; vatInPounds: boolean } {
  const headerOf = (...names: Parameters<FileRow['header']>) => rows[0]?.header(...names) ?? '';
  const discounts = discountReader(
    rows.map((row) => row.text('discount')),
    headerOf('discount'),
  );
  const amounts = rows.map(amountsReader(headerOf(...PRICE), headerOf('qty') !== '', discounts));
  const taxed = rows.map((row, index) => taxedCell(row, amounts[index]!, withTax));
  const vat = vatReader(taxed, headerOf('vat'));
  const lines = rows.map((row, index) => {
    const { quantity, sales, discount } = amounts[index]!;
    const item = itemOf(row);
    const usual = vat_default && !untaxed ? 14 : 0;
    const rateIn = (cell: string) =>
      cell === '' && (vat_default || untaxed)
        ? usual
        : vat.rateOf(taxed[index]!, taxTypeOf(item.externalCode) === 'T1');
    const vatRate = row.read(['vat'], rateIn, usual, 'VAT_RATE_INVALID');
    const share = withTax ? 1 + vatRate / 100 : 1;
    const price = Number((sales / quantity / share).toFixed(5));
    // Of a thousand pieces a price with five decimals can come to another piastre.
    if (Math.abs(price * quantity * share - sales) >= 0.005) row.fault(PRICE, 'TOTALS_DO_NOT_ADD_UP');
    return { ...item, quantity, price, discount: Number((discount / share).toFixed(5)), vatRate };
  });
  return { lines, vatInPounds: vat.inPounds };
}

const PRICE = ['unit_price', 'price'] as const;

/** How to read the amounts of a row, by the headers that all rows have. */
function amountsReader(
  header: string,
  hasQuantity: boolean,
  discounts: DiscountReader,
): (row: FileRow) => GivenAmounts {
  const { ofLine, afterDiscount } = amountMeaning(header, hasQuantity);
  const isForeign = isForeignMoney(header);
  return (row) => {
    const quantity = row.read(['qty'], above0, 1, 'BAD_QTY');
    const isPrice = !isForeign && !isForeignMoney(row.text(...PRICE));
    const priceIn = (text: string) => (isPrice ? figureFrom0(text) : null);
    const given = row.read(PRICE, priceIn, 0, isPrice ? 'BAD_PRICE' : 'CURRENCY_NOT_EGP');
    row.read(['currency'], (text) => isPounds(text) || null, true, 'CURRENCY_NOT_EGP');
    const sales = ofLine ? given : given * quantity;
    const discountIn = (text: string) => discounts.read(text, { quantity, sales });
    const discount = afterDiscount ? 0 : row.read(['discount'], discountIn, 0, discounts.code);
    return { quantity, sales, discount };
  };
}

function taxedCell(row: FileRow, { sales, discount }: GivenAmounts, withTax: boolean): TaxedCell {
  const amount = sales - discount;
  return { cell: row.text('vat'), netWith: (tax) => (withTax ? amount - tax : amount) };
}

function itemOf(row: FileRow): Pick<FileLine, 'description' | 'externalCode'> {
  const name = row.text('item_name', 'item', 'description');
  const externalCode = row.text('item_code', 'sku') || name;
  if (!externalCode) row.fault(['item_name', 'item', 'description'], 'LINE_ITEM_MISSING');
  return { description: name || externalCode, externalCode };
}

function above0(text: string): number | null {
  const figure = figureIn(text);
  return figure !== null && figure > 0 ? figure : null;
}
