import { linesLeft } from '../documents/edited-line';
import { itemTypeOfCode } from '../documents/line';
import { isTableTax, WITHHOLDING_TAX } from '../documents/line-taxes';
import type { DocumentLine, Party, TaxDocument, TaxTotal } from '../documents/tax-document';
import { withholdingSubtype } from '../documents/withholding';
import type { ItemMap } from '../item-codes/item-map';
import { codedLine, linesOf } from '../item-codes/line-codes';
import { headerOf } from '../localfirst/document/complete-document';
import { quickHeader } from '../localfirst/invoice/quick-document';
import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import { asText } from '../shared/text';

/**
 * Works out the document of an invoice that is written on the phone, in plain numbers with the five decimals that
 * the tax authority adds up. The exact model of `documents/` has to agree before the invoice may be approved.
 */
export function phoneDocument(
  invoice: Fields,
  internalID: string,
  activity: string,
  map: ItemMap,
): TaxDocument {
  const header = quickHeader(invoice, internalID, activity);
  const { receiver, documentType, dateTimeIssued, references } = header;
  const lines = listOf(invoice.lines).map((line) => codedLine(fieldsOf(line), map));
  return {
    ...(header.issuer && { issuer: header.issuer }),
    receiver,
    documentType,
    documentTypeVersion: '1.0',
    dateTimeIssued,
    ...(activity && { taxpayerActivityCode: activity }),
    internalID,
    ...(references.length > 0 && { references }),
    ...figuresOf(lines, receiver.type, invoice.wht_rate),
  };
}

/** The document with the corrections of its lines. */
export function correctedDocument(document: Fields, correction: Fields): TaxDocument {
  const { lines, wht_rate } = correction;
  const held = linesOf(document);
  const patches = listOf(lines).map(fieldsOf);
  // The owner sees the rate of the first line: only another one is meant for all.
  const isSameRate =
    wht_rate === undefined || Number(wht_rate) === Number(writtenLine(held[0] ?? {}).whtRate ?? 0);
  const left = linesLeft(held, correction);
  const corrected = left.map((before, index) => {
    const [line, patch] = [writtenLine(before), fieldsOf(patches[index])];
    return {
      ...line,
      ...patch,
      ...taxOf(patch.taxType ? patch : line),
      discount: isFields(patch.discount) ? patch.discount.amount : line.discount,
      ...(!isSameRate && { whtRate: wht_rate }),
    };
  });
  const { receiver } = headerOf(document);
  const figures = figuresOf(corrected, receiver?.type, 0);
  const invoiceLines = figures.invoiceLines.map((line, index) => ({ ...left[index], ...line }));
  return { ...(document as unknown as TaxDocument), receiver, ...figures, invoiceLines };
}

const taxOf = ({ taxType, subType, taxRate }: Fields) => ({ taxType, subType, taxRate });

/** Whether any of these lines, as they are typed, has table tax: the phone doesn't know it. */
export function hasTableTax({ lines }: Fields): boolean {
  return listOf(lines).some((line) => Number(fieldsOf(line).tableRate) > 0);
}

/** Whether the phone comes to the same figures: it knows no foreign prices, discounts in percent or further taxes. */
export function isWritable(document: Fields): boolean {
  const held = linesOf(document);
  if (held.some(({ taxableItems }) => listOf(taxableItems).map(fieldsOf).some(isTableTax))) return false;
  const essence = ({ unitValue, discount, netTotal, total, taxableItems }: Partial<DocumentLine>) =>
    [unitValue?.currencySold, discount?.rate ?? 0, netTotal, total, taxableItems?.length].join();
  try {
    const { invoiceLines } = figuresOf(held.map(writtenLine), asText(fieldsOf(document.receiver).type), 0);
    const isSame = invoiceLines.every((line, index) => essence(line) === essence(held[index]!));
    return isSame && !document.extraDiscountAmount;
  } catch {
    return false;
  }
}

/** Throws for a figure that can't be read: it must not count as nothing. */
function figuresOf(lines: readonly Fields[], buyer: Party['type'], withheld: unknown) {
  const invoiceLines = lines.map((line) => lineOf(line, buyer === 'F', figure(line.whtRate ?? withheld, 0)));
  const sum = (amount: (line: DocumentLine) => number) =>
    to5(invoiceLines.reduce((total, line) => total + amount(line), 0));
  return {
    invoiceLines,
    totalSalesAmount: sum(({ salesTotal }) => salesTotal),
    totalDiscountAmount: sum(({ discount }) => discount?.amount ?? 0),
    netAmount: sum(({ netTotal }) => netTotal),
    taxTotals: taxTotals(invoiceLines),
    extraDiscountAmount: 0,
    totalItemsDiscountAmount: 0,
    totalAmount: sum(({ total }) => total),
  };
}

function lineOf(given: Fields, isForeign: boolean, withheldRate: number): DocumentLine {
  const quantity = Math.max(figure(given.quantity, 1), 0) || 1;
  const price = to5(figure(given.unitPrice, 0));
  const salesTotal = to5(quantity * price);
  // A discount never exceeds what its line is worth.
  const discount = Math.min(Math.max(to5(figure(given.discount, 0)), 0), salesTotal);
  const netTotal = to5(salesTotal - discount);
  const rate = figure(given.taxRate, isForeign ? 0 : 14);
  const tax = {
    taxType: asText(given.taxType) || 'T1',
    amount: to5((netTotal * rate) / 100),
    subType: asText(given.subType) || (isForeign ? 'V001' : 'V009'),
    rate,
  };
  const withholding = withholdingSubtype(withheldRate);
  const withheld = withholding ? to5((netTotal * withheldRate) / 100) : 0;
  const itemCode = asText(given.itemCode).trim();
  return {
    description: asText(given.description).trim() || 'توريد بضائع / خدمات',
    itemType: itemTypeOfCode(itemCode),
    itemCode,
    unitType: asText(given.unitType) || 'EA',
    quantity,
    unitValue: { currencySold: 'EGP', amountEGP: price },
    salesTotal,
    discount: { rate: 0, amount: discount },
    netTotal,
    valueDifference: 0,
    totalTaxableFees: 0,
    itemsDiscount: 0,
    taxableItems: [
      tax,
      ...(withholding
        ? [{ taxType: WITHHOLDING_TAX, amount: withheld, subType: withholding, rate: withheldRate }]
        : []),
    ],
    total: to5(netTotal + tax.amount - withheld),
  };
}

function taxTotals(lines: readonly DocumentLine[]): TaxTotal[] {
  const totals = new Map<string, number>();
  for (const { taxType, amount } of lines.flatMap(({ taxableItems }) => taxableItems))
    totals.set(taxType, to5((totals.get(taxType) ?? 0) + amount));
  return Array.from(totals, ([taxType, amount]) => ({ taxType, amount }));
}

/** A line as it was written, to be changed and worked out anew. */
function writtenLine(line: Fields): Fields {
  const taxes = listOf(line.taxableItems).map((tax) => fieldsOf(tax) as Partial<TaxTotal> & Fields);
  const tax = taxes.find(({ taxType }) => taxType !== WITHHOLDING_TAX);
  const withheld = taxes.find(({ taxType }) => taxType === WITHHOLDING_TAX);
  return {
    ...line,
    unitPrice: fieldsOf(line.unitValue).amountEGP,
    discount: fieldsOf(line.discount).amount,
    taxType: tax?.taxType,
    subType: tax?.subType,
    taxRate: tax?.rate,
    whtRate: withheld?.rate,
  };
}

function figure(given: unknown, otherwise: number): number {
  const text = asText(given).trim();
  const value = text === '' ? otherwise : Number(text);
  if (!Number.isFinite(value)) throw new Error('bad amount');
  return value;
}

const to5 = (value: number) => Number(value.toFixed(5));
