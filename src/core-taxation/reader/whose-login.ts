/*
 * Finds the account behind a page's login and then that account's tax number. The page's own data
 * is used first, and the portal's list of accounts is asked only when it has no id.
 */
import { fieldsOf, listOf } from '../../shared/records';
import { trimmed } from '../../tax-engine/reading';
import { SUBSCRIPTION_SERVICE } from '../portals';
import { accountsAddress, entityAddress } from './addresses';
import { loginOfPage, type PortalPage } from './page-runtime';
import { mayAnswerLater } from './read-return';
import { dataOf, getDataFromPortal } from './request';

/** Whose login a page has. Both may be empty where the portal doesn't tell; rejects when it can't just now. */
export async function whoseLogin(page: PortalPage): Promise<{ accountId: string; tin: string }> {
  const read = async (address: string) => {
    const { ok, status, body } = await getDataFromPortal(page.fetch!.bind(page), address);
    // Thrown so that a passing failure isn't mistaken for a login without an account.
    if (mayAnswerLater(status)) throw new Error(`HTTP ${status}`);
    return ok ? fieldsOf(dataOf(body)) : {};
  };
  const login = loginOfPage(page);
  const accountId =
    login.accountId ||
    trimmed(fieldsOf(listOf((await read(accountsAddress(login.erpServiceUrl))).results)[0]).AccountID);
  // The tax number is looked up by account, so without one there is nothing to ask.
  if (!accountId) return { accountId, tin: '' };
  const { Tin } = await read(entityAddress(SUBSCRIPTION_SERVICE, 'TINSet', accountId));
  // Separators are dropped: "123-456-789" becomes "123456789".
  return { accountId, tin: trimmed(Tin).replace(/\D/g, '') };
}
