/*
 * Asks the portal for the account's list of returns and looks for an open VAT return whose months
 * overlap the period.
 */
import { fieldsOf } from '../../shared/records';
import { bundlesFrom } from '../position/bundles';
import { monthsOfPeriod } from '../position/periods';
import { accountListAddress, RETURNS_QUERY } from './addresses';
import { createPoliteClient } from './client';
import { loginOfPage, type PortalPage } from './page-runtime';

/** Whether the portal keeps a VAT return of the period that isn't filed yet; null when it can't tell just now. */
export async function hasSavedVatDraft(
  page: PortalPage,
  accountId: string,
  period: string,
): Promise<boolean | null> {
  // `fetch` must stay bound to its page; called detached from its window it can throw.
  const client = createPoliteClient({ fetchFn: page.fetch!.bind(page) });
  const { erpServiceUrl } = loginOfPage(page);
  const address = accountListAddress(erpServiceUrl, accountId, 'FormBundles', RETURNS_QUERY);
  const { ok, rows, data } = await client.getJson('FormBundles', address, { optional: true });
  // An answer without a list of results is unknown, not "no draft".
  if (!ok || !Array.isArray(fieldsOf(data).results)) return null;
  const months = monthsOfPeriod(period);
  // A key that yields no months can't be ruled out, so it counts as a match. One shared month is
  // enough.
  const mayBeOfPeriod = (key: string) => {
    const others = monthsOfPeriod(key);
    return others.length === 0 || others.some((month) => months.includes(month));
  };
  return bundlesFrom(rows).some(
    ({ category, isOpen, periodKey }) => category === 'vat10' && isOpen && mayBeOfPeriod(periodKey),
  );
}
