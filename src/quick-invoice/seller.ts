import { companyOf } from '../company/company';
import { KEY_PORTAL_RIN_VERIFIED } from '../company/records';
import { KEY_TAX_NUMBERS, presentNumber } from '../company/tax-numbers';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { KEY_TOKEN_STATUS } from '../core/signing-app/token-status';
import type { Stored } from '../shared/storage';
import { KEY_RUN, KEY_SUBMITTED } from '../submissions/records';

export interface Seller {
  name: string;
  /** Empty while it is not known. */
  rin: string;
}

export const SELLER_KEYS = [
  ...[KEY_ACCOUNT, KEY_TAX_NUMBERS, KEY_RUN, KEY_SUBMITTED],
  ...[KEY_TOKEN_STATUS, KEY_PORTAL_RIN_VERIFIED],
] as const;

/**
 * The seller of an invoice, of whom its own document names no more than the number (`named`) before it is signed. An
 * accountant signs for several: an invoice that was entered for another one does not get this one's name.
 * `id` is the queue's or the portal's: the number won't do, since companies number alike.
 */
export function sellerOf(records: Stored<(typeof SELLER_KEYS)[number]>, id: string, named = ''): Seller {
  const numbers = records[KEY_TAX_NUMBERS];
  const { name = '', rin = '' } = records[KEY_RUN]?.issuer ?? {};
  const withName = (number: string) => ({
    name: numbers?.[number]?.name ?? (number === rin ? name : ''),
    rin: number,
  });
  const { company = '', tax_last3 = '' } = records[KEY_TOKEN_STATUS] ?? {};
  const proven = records[KEY_PORTAL_RIN_VERIFIED]?.rin ?? '';
  const ofToken = { name: company, rin: tax_last3 && proven.endsWith(tax_last3) ? proven : '' };
  const own = presentNumber(numbers, companyOf(records[KEY_ACCOUNT]));
  const isOfToken = !name || (tax_last3 && !rin.endsWith(tax_last3));
  const present = own ? withName(own) : isOfToken ? ofToken : { name, rin };

  const submitted = Object.values(records[KEY_SUBMITTED] ?? {});
  const enteredFor =
    named || (id && submitted.find(({ item_id, uuid }) => item_id === id || uuid === id)?.rin);
  return !enteredFor || enteredFor === present.rin ? present : withName(enteredFor);
}
