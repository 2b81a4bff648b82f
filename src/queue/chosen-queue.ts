import { companyOf } from '../company/company';
import { KEY_ACCOUNT, KEY_TOKEN } from '../core/account/account-record';
import { accountApplied } from '../core/account/runtime';
import { localArea, storageGet } from '../shared/storage';
import type { InvoiceQueue } from './invoice-queue';
import { serverQueue } from './server/server-queue';

let ownQueue: InvoiceQueue | null = null;

/** Puts the worker on a queue that this device keeps; null puts it back on the account server's. */
export function useDeviceQueue(queue: InvoiceQueue | null): void {
  ownQueue = queue;
}

/** Null while the invoices are the account server's. */
export function deviceQueueInUse(): InvoiceQueue | null {
  return ownQueue;
}

/** The queue of the linked account. What takes several steps asks once, and stays with the answer. */
export async function invoiceQueue(): Promise<InvoiceQueue> {
  await accountApplied();
  if (ownQueue) return ownQueue;
  const { [KEY_TOKEN]: token = '', [KEY_ACCOUNT]: account } = await storageGet(localArea(), [
    KEY_TOKEN,
    KEY_ACCOUNT,
  ]);
  return serverQueue(token, companyOf(account));
}
