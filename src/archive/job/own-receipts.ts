import { invoiceQueue } from '../../queue/chosen-queue';
import type { ReceiptRef } from '../../queue/invoice-queue';

/** The documents of these receipts as this device sent them, so that the portal needs not be asked. */
export async function ownReceipts(receipts: readonly ReceiptRef[]): Promise<ReadonlyMap<string, object>> {
  return (await invoiceQueue()).sentReceipts(receipts);
}
