import { isWithholdingRate } from '../../documents/withholding';
import { fieldsOf, listOf } from '../../shared/records';
import { addTax, type LineSums, noTaxes, type Taxes } from './lines';
import { ciGet, firstNum, piastres } from './lookup';
import type { PortalAnswer } from './portal-answer';

/** The fields of each header amount: in the summary, in the full document and in the answer itself. */
const HEADER = {
  total: [
    [
      'total',
      'totalAmount',
      'totalInvoiceAmount',
      'totalInEGP',
      'totalAmountEGP',
      'totalAmountInEGP',
      'grandTotal',
      'documentTotal',
      'totalValue',
      'netTotalWithTax',
    ],
    ['totalAmount', 'total'],
    ['total', 'totalAmount', 'totalInvoiceAmount', 'totalInEGP', 'totalAmountEGP'],
  ],
  sales: [
    ['totalSales', 'totalSalesAmount', 'salesTotal', 'totalSalesInEGP'],
    ['totalSalesAmount', 'totalSales'],
    ['totalSales', 'totalSalesAmount'],
  ],
  discount: [
    ['totalDiscount', 'totalDiscountAmount', 'discountAmount', 'extraDiscountAmount'],
    ['totalDiscountAmount', 'totalDiscount'],
    ['totalDiscount', 'totalDiscountAmount'],
  ],
  net: [
    ['netAmount', 'netTotal', 'totalNetAmount', 'netAmountInEGP', 'netValue'],
    ['netAmount', 'netTotal'],
    ['netAmount', 'netTotal'],
  ],
} as const;

export interface Amounts extends Taxes {
  total: number;
  sales: number;
  discount: number;
  net: number;
  whtRate: number;
  /** The answer names the net itself, or figures that it follows from. */
  hasNet: boolean;
  hasTaxes: boolean;
  /** The taxes are known as one sum, and other taxes than VAT, or two rates, could make it up. */
  isUnclear: boolean;
  /** The header names an amount, even if it is 0. */
  hasHeader: boolean;
}

/** The document's amounts: as its header tells them, else from its lines, else from one another. */
export function readAmounts(parts: PortalAnswer, lines: LineSums): Amounts {
  const { summary, embedded, answer } = parts;
  const header = (name: keyof typeof HEADER) => {
    const [inSummary, inDocument, inAnswer] = HEADER[name];
    return firstNum([ciGet(summary, inSummary), ciGet(embedded, inDocument), ciGet(answer, inAnswer)]);
  };
  const figures = { total: header('total'), sales: header('sales'), net: header('net') };
  const has = (number: number) => !Number.isNaN(number);

  const total = figures.total || 0;
  const discount = header('discount') || 0;
  const sales = has(figures.sales) ? figures.sales : has(figures.net) ? figures.net + discount : total;
  const net = has(figures.net) ? figures.net : has(figures.sales) ? Math.max(0, figures.sales - discount) : 0;
  // A net of 0 in a document that comes to more was left out.
  const hasNet = (has(figures.net) || has(figures.sales)) && (net > 0 || !(total > 0));
  const told = taxesByKind(parts, lines);
  const sum = taxSum(parts);
  const base = hasNet ? net : total - sum;
  const difference = has(sum) ? sum : hasNet && has(figures.total) ? total - net : Number.NaN;
  const isUnclear = !told && has(difference) && !isPlainVat(difference, base);
  const isTaxed = has(sum) || (difference > 0 && net > 0);
  const taxes = told ?? (isTaxed ? { ...noTaxes(), vat: piastres(difference) } : null);
  const amounts: Amounts = {
    ...{ total, sales, discount, net, whtRate: 0 },
    ...(taxes ?? noTaxes()),
    hasNet,
    hasTaxes: taxes !== null && !isUnclear,
    isUnclear,
    hasHeader: has(figures.total) || has(figures.net) || has(figures.sales),
  };
  fillFromLines(amounts, lines);
  derive(amounts);
  return amounts;
}

/** As the ledger keeps them. */
export function ledgerAmounts(amounts: Amounts) {
  const fees = Object.entries(amounts.fees).map(([type, fee]) => [type, piastres(fee)]);
  return {
    totalSales: piastres(amounts.sales),
    totalDiscount: piastres(amounts.discount),
    netAmount: piastres(amounts.net),
    vatAmount: piastres(amounts.vat),
    scheduleTax: piastres(amounts.schedule),
    whtAmount: piastres(amounts.withheld),
    whtRate: amounts.whtRate,
    totalAmount: piastres(amounts.total),
    ...(fees.length > 0 && { fees: Object.fromEntries(fees) as Record<string, number> }),
  };
}

/** Null when the answer doesn't tell one kind of tax from another. */
function taxesByKind({ embedded, summary, answer }: PortalAnswer, lines: LineSums): Taxes | null {
  const taxes = noTaxes();
  const lists = [embedded.taxTotals, summary.taxTotals, answer.taxTotals].map(listOf);
  const totals = lists.find((list) => list.length > 0);
  if (totals) {
    for (const { taxType, amount } of totals.map(fieldsOf)) addTax(taxes, taxType, amount);
    return taxes;
  }
  const { vat, schedule, withheld, fees } = lines;
  const isTold = vat || schedule || withheld || Object.keys(fees).length > 0;
  return isTold ? { vat, schedule, withheld, fees } : null;
}

/** What the answer tells of all taxes together; also where it says VAT, portals have meant the sum. */
function taxSum({ summary, answer }: PortalAnswer): number {
  return firstNum([
    ...[summary.totalTaxes, summary.totalTax, summary.totalVat, summary.vatAmount, summary.taxAmount],
    ...[answer.totalTaxes, answer.totalTax, answer.vatAmount],
  ]);
}

/** Whether VAT at its one rate makes up the sum, to the rounding of the lines. 5 % may as well be a table tax. */
function isPlainVat(sum: number, net: number): boolean {
  return [0, 0.14].some((rate) => Math.abs(sum - net * rate) < 0.015);
}

function fillFromLines(amounts: Amounts, lines: LineSums): void {
  const fill = (name: 'total' | 'sales' | 'discount' | 'net' | 'vat' | 'schedule' | 'withheld') => {
    const isMissing = !(amounts[name] > 0) && lines[name] > 0;
    if (isMissing) amounts[name] = lines[name];
    return isMissing;
  };
  for (const name of ['sales', 'discount', 'total'] as const) fill(name);
  if (fill('net')) amounts.hasNet = true;
  for (const name of ['vat', 'schedule', 'withheld'] as const) if (fill(name)) amounts.hasTaxes = true;
}

function derive(amounts: Amounts): void {
  const { vat, schedule, withheld, discount } = amounts;
  const added = Object.values(amounts.fees).reduce((sum, fee) => sum + fee, vat + schedule - withheld);
  if (!(amounts.net > 0) && amounts.total > 0)
    amounts.net = vat > 0 ? Math.max(0, piastres(amounts.total - added)) : amounts.total;
  if (!(amounts.total > 0) && amounts.net > 0) amounts.total = piastres(amounts.net + added);
  if (!(amounts.sales > 0) && amounts.net > 0) amounts.sales = piastres(amounts.net + discount);
  if (withheld > 0 && amounts.net > 0) amounts.whtRate = withholdingRate((withheld / amounts.net) * 100);
}

/** The rates that the law knows; the figures behind them are rounded. */
function withholdingRate(percent: number): number {
  const whole = Math.round(percent);
  return isWithholdingRate(whole) ? whole : piastres(percent);
}
