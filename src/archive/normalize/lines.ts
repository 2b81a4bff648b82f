import { kindOfTax } from '../../documents/line-taxes';
import { fieldsOf, isFields, listOf } from '../../shared/records';
import type { LedgerLine } from '../../tax-engine/ledger-document';
import { ciGet, parseNum, piastres, textIn } from './lookup';
import type { PortalAnswer } from './portal-answer';

/** Sums by kind of tax: value-added tax (T1), table taxes (T2, T3), withholding (T4), and each fee by its type. */
export interface Taxes {
  vat: number;
  schedule: number;
  withheld: number;
  fees: Record<string, number>;
}

export const noTaxes = (): Taxes => ({ vat: 0, schedule: 0, withheld: 0, fees: {} });

export function addTax(taxes: Taxes, type: unknown, amount: unknown): void {
  const code = textIn(type).toUpperCase();
  const kind = kindOfTax(code);
  const added = parseNum(amount) || 0;
  if (kind !== 'fee') taxes[kind] += added;
  else if (added) taxes.fees[code] = (taxes.fees[code] ?? 0) + added;
}

export interface LineSums extends Taxes {
  sales: number;
  discount: number;
  net: number;
  total: number;
  subTypes: Set<string>;
  vatRates: Set<number>;
  /** What it was sold in, with the pounds for one unit of it; 0 where nobody says so. */
  currencies: Map<string, number>;
  lines: LedgerLine[];
}

/** Adds up the lines of the document. */
export function readLines({ embedded, summary, root }: PortalAnswer): LineSums {
  const sums: LineSums = {
    ...{ sales: 0, discount: 0, net: 0, total: 0, ...noTaxes() },
    ...{ subTypes: new Set(), vatRates: new Set(), currencies: new Map(), lines: [] },
  };
  const lists = [
    ...[embedded.invoiceLines, summary.invoiceLines, summary.documentLines, root.invoiceLines],
    // An e-receipt's.
    ...[embedded.itemData, summary.itemData],
  ];
  for (const line of lists.map(listOf).find((list) => list.length > 0) ?? [])
    if (isFields(line)) addLine(sums, line);
  return sums;
}

function addLine(sums: LineSums, source: object): void {
  const figure = (...names: string[]) => parseNum(ciGet(source, names)) || 0;
  const sales = figure('salesTotal', 'totalSales', 'totalSale');
  const disc = figure('itemsDiscount', 'discountAmount');
  const net = figure('netTotal', 'netAmount', 'netSale');
  const total = figure('total', 'totalAmount');
  sums.sales += sales;
  sums.discount += disc;
  sums.net += net;
  sums.total += total;

  const vat = { subType: '', rate: 0, tax: 0 };
  let tableRate = 0;
  for (const item of listOf(ciGet(source, ['taxableItems', 'taxes', 'lineTaxes'])).map(fieldsOf)) {
    const type = textIn(ciGet(item, ['taxType', 'type'])).toUpperCase();
    const subType = textIn(ciGet(item, ['subType', 'sub_type'])).toUpperCase();
    const amount = ciGet(item, ['amount', 'value']);
    addTax(sums, type, amount);
    if (subType) sums.subTypes.add(subType);
    if (type === 'T2') tableRate = parseNum(item.rate) || 0;
    if (type !== 'T1') continue;
    vat.subType = subType || vat.subType;
    vat.rate = Math.max(parseNum(item.rate) || 0, 0) || vat.rate;
    vat.tax += parseNum(amount) || 0;
  }
  sums.vatRates.add(Math.round(vat.rate));
  const price = fieldsOf(ciGet(source, ['unitValue']));
  const currency = textIn(ciGet(price, ['currencySold'])).toUpperCase() || 'EGP';
  sums.currencies.set(currency, parseNum(ciGet(price, ['currencyExchangeRate'])) || 0);
  const code = textIn(ciGet(source, ['itemCode']));
  const unit = textIn(ciGet(source, ['unitType']));
  const qty = figure('quantity');
  const unitPrice = parseNum(ciGet(price, ['amountEGP']));
  const discount = parseNum(ciGet(source, ['discount']));
  sums.lines.push({
    desc: textIn(ciGet(source, ['description', 'itemName'])),
    sales: piastres(sales),
    disc: piastres(disc),
    net: piastres(net),
    total: piastres(total),
    taxType: 'T1',
    subType: vat.subType,
    rate: piastres(vat.rate),
    tax: piastres(vat.tax),
    ...(tableRate > 0 && { tableRate }),
    ...(code && { code }),
    ...(unit && { unit }),
    ...(qty > 0 && { qty }),
    ...(qty > 0 && unitPrice > 0 && { unitPrice }),
    ...(discount > 0 && { discount }),
  });
}
