/*
 * Turns the input of a run into rows for the form. Ready items pass through unchanged, while a
 * document with lines goes through expand, which asks rowsForDocument for codes and amounts and
 * then lays sums from sumLinesGroup over them. Both steps group lines by the same tests, so a
 * split's codes and figures belong to the same lines. The order of cases matters: credit note,
 * export, mixed, then plain. Items that aren't objects are dropped.
 */
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { numeric, r2, r4 } from '../../tax-engine/cents';
import { isCreditNote } from './combo-keys';
import type { Mode } from './mappings';
import { normalizeInvoiceNumber, pickDefined } from './rows';

/** The rows that a run enters: those that come ready, and those of documents that come with their lines. */
export function normalizeFormInputRows(mode: Mode, items: readonly unknown[]): Fields[] {
  return items.filter(isFields).flatMap((item) => (isSourceDocument(item) ? expand(item, mode) : [item]));
}

/**
 * Only the capitalised names mark a row as ready; a document may carry docTyp or commTyp in lower
 * case, and rowsForDocument then uses them as its own codes.
 */
function isSourceDocument(item: Fields): boolean {
  return Array.isArray(item.lines) && pickDefined(item, 'DocTyp', 'CommTyp') === undefined;
}

const EXPORTED = { DocTyp: 7, CommTyp: 2 };
const EXEMPT = 7;

/** One row for a document, or two where only a part of it bears VAT. */
export function rowsForDocument(doc: Fields, mode: Mode): Fields[] {
  const isSale = mode === 'sales';
  const InvoiceNo = pickDefined(doc, 'invoiceNo', 'invoiceNumber', 'internalId');
  const net = numeric(pickDefined(doc, 'net', 'netAmount'));
  const DocTyp = pickDefined(doc, 'docTyp', 'DocTyp') ?? (isSale ? 5 : 1);
  const ownCommTyp = pickDefined(doc, 'commTyp', 'CommTyp');
  const goods = isSale ? 1 : 3;
  // The codes passed in come after the defaults and replace them, even those that the document
  // gave itself.
  const row = (codes: Fields, amount: number) => ({
    DocTyp,
    CommTyp: ownCommTyp ?? goods,
    ...codes,
    InvoiceNo,
    amount,
  });

  // Tested first, so a credit note stays one row with its whole net, whatever its lines hold.
  if (isCreditNote(doc)) return [row({ DocTyp: 3 }, net)];
  // With isExport set but no V001 line this sum is 0, and the document's own net is used instead.
  const exported = sumLinesGroup(doc.lines, isExported);
  // The form knows exports only on the side of sales.
  if (exported.count > 0 || doc.isExport === true)
    return [row(isSale ? EXPORTED : { CommTyp: EXEMPT }, exported.netAmount || net)];
  const taxed = sumLinesGroup(doc.lines, isTaxed);
  const exempt = sumLinesGroup(doc.lines, (line) => !isTaxed(line));
  if (taxed.count > 0 && exempt.count > 0)
    return [row({ CommTyp: goods }, taxed.netAmount), row({ CommTyp: EXEMPT }, exempt.netAmount)];
  // Exempt lines alone change the commodity type only if the document names none. Without
  // countable lines the defaults stand.
  return [row(exempt.count > 0 && ownCommTyp === undefined ? { CommTyp: EXEMPT } : {}, net)];
}

const isExported = (line: Fields) => line.subType === 'V001';
const isTaxed = (line: Fields) => numeric(line.rate) > 0;

function expand(doc: Fields, mode: Mode): Fields[] {
  const number = pickDefined(doc, 'invoiceNumber', 'invoiceNo', 'internalId', 'InvoiceNo');
  const invoiceNumber = normalizeInvoiceNumber(number, mode);
  // The document's own net and tax stay on the row unless overwritten. A split must replace them,
  // or both rows would carry the whole document's tax.
  const known = (row: Fields) => ({ ...doc, ...row, InvoiceNo: invoiceNumber, invoiceNumber });
  const rows = rowsForDocument(doc, mode).map(known);
  const [first, second] = rows;
  if (first && second)
    return [
      { ...first, ...taxedFigures(sumLinesGroup(doc.lines, isTaxed)) },
      { ...second, ...untaxedFigures(sumLinesGroup(doc.lines, (line) => !isTaxed(line))) },
    ];
  // A credit note keeps its own figures; other documents with exported lines get those lines' sums
  // and no tax.
  const exported = sumLinesGroup(doc.lines, isExported);
  return exported.count > 0 && !isCreditNote(doc)
    ? rows.map((row) => ({ ...row, ...untaxedFigures(exported) }))
    : rows;
}

const STANDARD_RATE = 14;

type Sums = ReturnType<typeof sumLinesGroup>;

function taxedFigures({ singleRate, ...sums }: Sums): Fields {
  const { netAmount, taxAmount, total } = sums;
  // For mixed rates: 100 at 14% and 100 at 5% give tax 19 on 200, so 9.5. Without a positive net
  // there is nothing to divide by.
  const apparent = netAmount > 0 ? r2((taxAmount / netAmount) * 100) : STANDARD_RATE;
  const rate = singleRate ?? apparent;
  return { ...figures(sums), taxAmount, total, taxRate: rate, rate };
}

function untaxedFigures(sums: Omit<Sums, 'singleRate'>): Fields {
  return { ...figures(sums), taxAmount: 0, total: sums.netAmount, taxRate: 0, rate: 0 };
}

function figures({ netAmount, totalSales, discount }: Omit<Sums, 'singleRate'>): Fields {
  return {
    amount: netAmount,
    netAmount,
    unitPrice: totalSales,
    totalSales,
    discount,
    totalDiscount: discount,
  };
}

/** What some of a document's lines come to; withheld tax is none of them. */
function sumLinesGroup(lines: unknown, belongs: (line: Fields) => boolean) {
  const rates = new Set<number>();
  const sums = { count: 0, netAmount: 0, discount: 0, totalSales: 0, taxAmount: 0, total: 0 };
  for (const line of listOf(lines).map(fieldsOf)) {
    // A line without fields would otherwise count as untaxed and split a fully taxed document.
    if (Object.keys(line).length === 0 || asText(line.taxType) === 'T4' || !belongs(line)) continue;
    // Undefined stays apart from 0, so a stated tax of 0 holds even where the rate is 14.
    const figure = (...names: string[]) => {
      const value = pickDefined(line, ...names);
      return value === undefined ? undefined : numeric(value);
    };
    const net = figure('net', 'netTotal') ?? 0;
    const discount = figure('disc', 'itemsDiscount', 'discount') ?? 0;
    const rate = numeric(line.rate);
    const tax = figure('tax', 'taxAmount') ?? (rate > 0 ? r2((net * rate) / 100) : 0);
    rates.add(rate);
    sums.count += 1;
    sums.netAmount += net;
    sums.discount += discount;
    // A line with net 100, discount 10 and rate 14 and nothing else comes to sales 110, tax 14 and
    // total 114.
    sums.totalSales += figure('sales', 'salesTotal', 'totalSales') ?? net + discount;
    sums.taxAmount += tax;
    sums.total += figure('total') ?? net + tax;
  }
  const [singleRate] = rates;
  return {
    count: sums.count,
    singleRate: rates.size === 1 ? singleRate : undefined,
    netAmount: r4(sums.netAmount),
    discount: r4(sums.discount),
    totalSales: r4(sums.totalSales),
    taxAmount: r2(sums.taxAmount),
    total: r4(sums.total),
  };
}
