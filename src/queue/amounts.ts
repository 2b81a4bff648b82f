import { moneyText } from '../shared/money-text';
import { numberOf } from '../shared/records';
import type { QueueItem } from './records';

export const NOTHING = '—';

export function formatMoney(amount: unknown, currency = ''): string {
  const value = numberOf(amount);
  if (value === null) return NOTHING;
  return currency ? `${moneyText(value)} ${currency}` : moneyText(value);
}

/** A count or a rate. */
export function formatNumber(value: unknown): string {
  return String(numberOf(value) ?? NOTHING);
}

/**
 * A tax document's totals are in pounds whatever currency was sold. An item of the account server's queue
 * has no document, and an invoice that nobody could convert no totals: their amounts are as sold.
 */
export function currencyOf({ document, currency }: QueueItem): string {
  return document?.totalAmount !== undefined ? 'EGP' : currency || 'EGP';
}

export function formatTotal(item: QueueItem): string {
  return formatMoney(item.total, currencyOf(item));
}

/** The day of an issue time. */
export function formatDate(time: string | undefined): string {
  return time?.slice(0, 10) || NOTHING;
}
