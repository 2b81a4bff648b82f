import { buildReceiptObject } from '../../documents/build-receipt';
import { withoutFalseId } from '../../documents/buyer';
import type { ReceiptObject } from '../../documents/receipt-object';
import type { QueuedInvoice } from '../../queue/invoice-queue';
import { type Fields, fieldsOf, figureOf, listOf } from '../../shared/records';
import { timeOfIssue } from '../../shared/right-time';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { portalText, withPortalTexts } from './portal-text';

/** An approved e-receipt as its queue holds it. */
export interface ReceiptItem {
  id: string;
  internal_id?: string;
  total?: unknown;
  document?: object | null;
  /** Another device may have entered it as an invoice. */
  was_contested?: true;
  former_numbers?: QueuedInvoice['former_numbers'];
  toldBy?: QueuedInvoice['toldBy'];
}

export function receiptTotal({ document, total }: ReceiptItem): number {
  return round(figureOf(fieldsOf(document).totalAmount) ?? figureOf(total) ?? 0);
}

export function buyerDigits({ document }: ReceiptItem): string {
  return digitsOf(withoutFalseId(fieldsOf(fieldsOf(document).receiver)).id);
}

/** The receipt that goes to the portal, with the fields filled in that a cash register leaves out. */
export function receiptOf(
  item: ReceiptItem,
  seller: object,
  number: string,
  previousUuid: string,
  replacedUuid?: string,
): ReceiptObject {
  const document = withPortalTexts(fieldsOf(item.document));
  const receiver = fieldsOf(document.receiver);
  const id = buyerDigits(item);
  const lines = listOf(document.invoiceLines).map((line) => lineOf(fieldsOf(line)));
  const sum = (name: 'salesTotal' | 'netTotal') =>
    round(lines.reduce((total, line) => total + line[name], 0));
  return buildReceiptObject(
    {
      documentType: document.documentType,
      receiver: { type: asText(receiver.type) || (id.length === 9 ? 'B' : 'P'), id, name: receiver.name },
      invoiceLines: lines,
      totalSalesAmount: sum('salesTotal'),
      netAmount: sum('netTotal'),
      extraDiscountAmount: document.extraDiscountAmount,
      totalAmount: receiptTotal(item),
      taxTotals: document.taxTotals,
    },
    { payment_method: asText(document.paymentMethod) || 'C' },
    withPortalTexts(seller),
    asText(document.dateTimeIssued) || new Date(timeOfIssue()).toISOString(),
    portalText(number),
    previousUuid,
    replacedUuid,
  );
}

function lineOf(line: Fields) {
  const quantity = figureOf(line.quantity) || 1;
  const price = round(figureOf(fieldsOf(line.unitValue).amountEGP) || figureOf(line.unitPrice) || 0);
  const figure = (value: unknown) => round(figureOf(value) ?? quantity * price);
  const itemCode = asText(line.itemCode);
  return {
    // Discounts and taxes are part of the totals, so they go along as they are.
    ...line,
    internalCode: asText(line.internalCode) || asText(line.externalCode) || '1',
    description: asText(line.description) || 'Item',
    itemType: asText(line.itemType) || (/^EG-/i.test(itemCode) ? 'EGS' : 'GS1'),
    quantity,
    unitValue: { amountEGP: price },
    netTotal: figure(line.netTotal),
    salesTotal: figure(line.salesTotal),
    total: figure(line.total),
  };
}

/** The portal takes five decimals. */
function round(figure: number): number {
  return Number(figure.toFixed(5));
}
