import { type Fields, fieldsOf, listOf } from '../shared/records';
import { asText, cut } from '../shared/text';
import { encodeText, toPlain, toScaledOrNull } from './money';
import { isNote } from './note';
import type {
  Figure,
  ReceiptDiscount,
  ReceiptItem,
  ReceiptObject,
  ReceiptTax,
  ReceiptTaxableItem,
} from './receipt-object';

/** How a sale was paid, and where it came from. */
export interface PaymentMeta {
  payment_method?: string;
  source?: string;
}

const PAYMENT_METHODS: readonly string[] = ['C', 'V', 'CC', 'VC', 'VO', 'PR', 'GC', 'P', 'O'];
/** Sales from these sources were paid by card. */
const CARD_SOURCES: readonly string[] = ['kavro', 'dranto'];

export function receiptPaymentMethod(meta: PaymentMeta = {}): string {
  const method = asText(meta.payment_method).trim().toUpperCase();
  if (PAYMENT_METHODS.includes(method)) return method;
  return CARD_SOURCES.includes(asText(meta.source)) ? 'V' : 'O';
}

function figure(value: unknown, absent: number): Figure {
  return typeof value === 'number' || typeof value === 'string' ? value : absent;
}

/** The discount as a list of one; nothing unless its amount is above 0. */
function discountData(amount: unknown, description: string): ReceiptDiscount[] | undefined {
  return (toScaledOrNull(amount) ?? 0n) > 0n ? [{ amount: figure(amount, 0), description }] : undefined;
}

/** The record without the members that have no value. */
function defined<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;
}

/** Nothing in place of an empty list. */
function filled<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined;
}

function taxOf(row: Fields): ReceiptTax {
  return { taxType: asText(row.taxType) || 'T1', amount: figure(row.amount, 0) };
}

function taxableItemOf(tax: Fields): ReceiptTaxableItem {
  const rate = tax.rate ?? undefined;
  return defined({
    ...taxOf(tax),
    subType: asText(tax.subType) || 'V009',
    rate: rate === undefined ? undefined : figure(rate, 0),
  });
}

function itemOf(line: Fields): ReceiptItem {
  const itemCode = asText(line.itemCode);
  return defined({
    internalCode: cut(asText(line.internalCode).trim() || itemCode, 50),
    description: cut(asText(line.description), 500),
    itemType: asText(line.itemType) || 'EGS',
    itemCode,
    unitType: asText(line.unitType) || 'EA',
    quantity: figure(line.quantity, 1),
    unitPrice: figure(fieldsOf(line.unitValue).amountEGP, 0),
    netSale: figure(line.netTotal, 0),
    totalSale: figure(line.salesTotal, 0),
    total: figure(line.total, 0),
    commercialDiscountData: discountData(fieldsOf(line.discount).amount, 'Discount'),
    itemDiscountData: discountData(line.itemsDiscount, 'Item discount'),
    valueDifference: toScaledOrNull(line.valueDifference) ? figure(line.valueDifference, 0) : undefined,
    taxableItems: filled(listOf(line.taxableItems).map((tax) => taxableItemOf(fieldsOf(tax)))),
  });
}

/** The exact sum of the items' discounts; nothing when there is none. */
function discountTotal(discounts: readonly (ReceiptDiscount[] | undefined)[]): number | undefined {
  const sum = discounts.reduce((total, data) => total + (toScaledOrNull(data?.[0]?.amount) ?? 0n), 0n);
  return sum > 0n ? Number(encodeText(sum)) : undefined;
}

/**
 * An e-receipt, its uuid still empty, from a document with plain numbers or with money. Throws for a note: the
 * receipt would declare what is taken back as one more sale.
 */
export function buildReceiptObject(
  doc: unknown,
  meta?: PaymentMeta,
  seller: object = {},
  issuedAt = '',
  number = '',
  previousUuid = '',
  referenceOldUuid = '',
): ReceiptObject {
  const document = fieldsOf(toPlain(doc));
  if (isNote(document)) throw new Error('A note is no sale, and makes no e-receipt.');
  const receiver = fieldsOf(document.receiver);
  const itemData = listOf(document.invoiceLines).map((line) => itemOf(fieldsOf(line)));
  return defined({
    header: defined({
      dateTimeIssued: issuedAt,
      receiptNumber: number || '1',
      uuid: '',
      previousUUID: previousUuid,
      referenceOldUUID: referenceOldUuid || undefined,
      currency: 'EGP' as const,
    }),
    documentType: { receiptType: 's', typeVersion: '1.2' },
    seller,
    buyer: defined({
      type: asText(receiver.type) || 'P',
      id: cut(asText(receiver.id).trim(), 30) || undefined,
      name: cut(asText(receiver.name).trim(), 100) || undefined,
    }),
    itemData,
    totalSales: figure(document.totalSalesAmount, 0),
    totalCommercialDiscount: discountTotal(itemData.map((item) => item.commercialDiscountData)),
    totalItemsDiscount: discountTotal(itemData.map((item) => item.itemDiscountData)),
    extraReceiptDiscountData: discountData(document.extraDiscountAmount, 'Extra discount'),
    netAmount: figure(document.netAmount, 0),
    totalAmount: figure(document.totalAmount, 0),
    taxTotals: filled(listOf(document.taxTotals).map((row) => taxOf(fieldsOf(row)))),
    paymentMethod: receiptPaymentMethod(meta),
  });
}
