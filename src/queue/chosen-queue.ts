import { KEY_TOKEN } from '../core/account/account-record';
import { accountApplied } from '../core/account/runtime';
import { storedRecord } from '../shared/storage';
import type { InvoiceQueue } from './invoice-queue';
import { serverQueue } from './server/server-queue';

export interface DeviceQueue extends InvoiceQueue {
  readonly companyId: string;
}

let ownQueue: DeviceQueue | null = null;

/** Puts the worker on a queue that this device keeps; null puts it back on the account server's. */
export function useDeviceQueue(queue: DeviceQueue | null): void {
  ownQueue = queue;
}

/** Null while the invoices are the account server's. */
export function deviceQueueInUse(): DeviceQueue | null {
  return ownQueue;
}

/** The queue of the linked account. What takes several steps asks once, and stays with the answer. */
export async function invoiceQueue(): Promise<InvoiceQueue> {
  await accountApplied();
  return ownQueue ?? serverQueue((await storedRecord(KEY_TOKEN)) ?? '');
}
