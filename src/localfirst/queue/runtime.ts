import { companyOf } from '../../company/company';
import { claimSettings } from '../../company/own-records';
import { type AccountRecord, isCustomerLocalAccount } from '../../core/account/account-record';
import { neighbours } from '../../core/neighbours';
import { deviceQueueInUse, useDeviceQueue } from '../../queue/chosen-queue';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { useModeOf } from '../../queue/mode';
import { quietly } from '../../shared/quietly';
import { buildLocalQueueAdapter, type LocalQueueAdapter } from './adapter';
import { deviceQueue } from './device-queue';
import { hasOpenInvoices, nameLeftHere, nameLeftOnServer } from './left-behind';
import { ensureConnectPollAlarm } from './poll-alarm';
import { clearTable } from './store';

/** Which invoice queue the worker is on. */

let own: { adapter: LocalQueueAdapter; queue: InvoiceQueue } | null = null;

/**
 * Puts the worker on this device's queue, or back on the account server's. An account that has moved to
 * the server keeps the local queue until the invoices that it approved here are through, and names the others.
 */
export async function syncCustomerLocalRuntime(account: AccountRecord): Promise<void> {
  const company = companyOf(account);
  await claimSettings(company);
  await useModeOf(company);
  if (isCustomerLocalAccount(account)) quietly(ensureConnectPollAlarm);
  const adapter = await localAdapterOf(account);
  if (adapter) {
    await nameLeftOnServer(account);
    // The table may still be that of the account that was linked before.
    return adapter.show();
  }
  useDeviceQueue(null);
  // An empty table would say that nothing waits there.
  if (await clearTable()) quietly(neighbours.runner.feed);
  await nameLeftHere(company);
}

/** The queue of the account's own company, which the worker is then on. */
export function ensureLocalAdapterForAccount(account: AccountRecord | undefined): LocalQueueAdapter {
  const company = companyOf(account);
  if (!own || own.queue !== deviceQueueInUse() || own.queue.company.id !== company.id) {
    const adapter = buildLocalQueueAdapter(company);
    own = { adapter, queue: deviceQueue(adapter) };
    useDeviceQueue(own.queue);
  }
  return own.adapter;
}

/** As above, but none for an account whose queue is on the server: its invoices must stay in sight. */
export async function localAdapterOf(account: AccountRecord | undefined): Promise<LocalQueueAdapter | null> {
  const isLocal = isCustomerLocalAccount(account) || (account && (await hasOpenInvoices(companyOf(account))));
  return isLocal ? ensureLocalAdapterForAccount(account) : null;
}
