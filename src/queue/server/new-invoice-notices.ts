import { counted, INVOICES } from '../../shared/arabic-count';
import { notifyOnce } from '../../shared/notify-once';
import { currencyOf } from '../amounts';
import { alwaysApprovable } from '../approval/sources';
import type { QueueItem, QueueMode } from '../records';

/** Above this many new invoices one notice tells of them all. */
const NOTIFY_EACH_MAX = 3;

/** Tells of invoices that have just come in. */
export async function raiseInvoiceNotifications(items: readonly QueueItem[], mode: QueueMode): Promise<void> {
  const entersItself = (item: QueueItem) => mode === 'auto' && alwaysApprovable(item);
  if (items.length > NOTIFY_EACH_MAX) {
    const then = items.every(entersItself) ? ' وهتتدخل البوابة تلقائي.' : ' بتستنى مراجعتك.';
    const message = `اتضاف ${counted(items.length, INVOICES)} جديدة${then}`;
    await notifyOnce(`qv-sum-${items.at(-1)?.id}`, 'فواتير جديدة على كورفالين', message);
    return;
  }
  for (const item of items) {
    const amount = item.total ? ` · ${amountText(item.total, currencyOf(item))}` : '';
    await notifyOnce(`qv-inv-${item.id}`, titleOf(item, entersItself(item)), `${item.internal_id}${amount}`);
  }
}

function titleOf({ problems = [] }: QueueItem, entersItself: boolean): string {
  if (problems.length) return 'فاتورة جديدة فيها مشكلة';
  return entersItself ? 'فاتورة جديدة (تلقائي)' : 'فاتورة جديدة للمراجعة';
}

function amountText(amount: number, currency: string): string {
  const minimumFractionDigits = Number.isInteger(amount) ? 0 : 2;
  return `${amount.toLocaleString('en-US', { minimumFractionDigits, maximumFractionDigits: 2 })} ${currency === 'EGP' ? 'ج.م' : currency}`;
}
