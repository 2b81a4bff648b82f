import { KEY_PORTAL_RIN_VERIFIED } from '../company/records';
import { KEY_TOKEN_STATUS } from '../core/signing-app/token-status';
import type { Stored } from '../shared/storage';
import { KEY_RUN, KEY_SUBMITTED } from '../submissions/records';

export interface Seller {
  name: string;
  /** Empty while it is not known. */
  rin: string;
}

export const SELLER_KEYS = [KEY_RUN, KEY_SUBMITTED, KEY_TOKEN_STATUS, KEY_PORTAL_RIN_VERIFIED] as const;

/**
 * The owner's company as the seller of an invoice, whose own document names none before it is signed. An
 * accountant signs for several: an invoice that was entered for another one does not get this one's name.
 * `id` is the queue's or the portal's: the number won't do, since companies number alike.
 */
export function sellerOf(records: Stored<(typeof SELLER_KEYS)[number]>, id: string): Seller {
  const { name = '', rin = '' } = records[KEY_RUN]?.issuer ?? {};
  const { company = '', tax_last3 = '' } = records[KEY_TOKEN_STATUS] ?? {};
  const proven = records[KEY_PORTAL_RIN_VERIFIED]?.rin ?? '';
  const ofToken = { name: company, rin: tax_last3 && proven.endsWith(tax_last3) ? proven : '' };
  const present = name && (!tax_last3 || rin.endsWith(tax_last3)) ? { name, rin } : ofToken;

  const submitted = Object.values(records[KEY_SUBMITTED] ?? {});
  const enteredFor = id && submitted.find(({ item_id, uuid }) => item_id === id || uuid === id)?.rin;
  if (!enteredFor || enteredFor === present.rin) return present;
  return { name: enteredFor === rin ? name : '', rin: enteredFor };
}
