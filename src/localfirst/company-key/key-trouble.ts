import { belongsTo, companyOf } from '../../company/company';
import { type AccountRecord, isCustomerLocalAccount, KEY_ACCOUNT } from '../../core/account/account-record';
import type { Stored } from '../../shared/storage';

/**
 * Why this device may enter no invoice of its company. "apart": its key is another than that of the company's
 * other devices, so that neither sees what the other enters. "lost": its key doesn't open any more.
 */
export type KeyTrouble = 'apart' | 'lost';

export const KEY_KEY_TROUBLE = 'quorvalen_key_trouble';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_KEY_TROUBLE]: { company_id: string; code: KeyTrouble };
  }
}

/** What `keyTrouble` is told from. */
export const KEY_TROUBLE_KEYS = [KEY_KEY_TROUBLE, KEY_ACCOUNT] as const;

export function keyTrouble(records: Stored<(typeof KEY_TROUBLE_KEYS)[number]>): KeyTrouble | null {
  const { [KEY_KEY_TROUBLE]: trouble, [KEY_ACCOUNT]: account } = records;
  return trouble && isOf(account, trouble) ? trouble.code : null;
}

function isOf(account: AccountRecord | undefined, trouble: { company_id: string }): boolean {
  return isCustomerLocalAccount(account) && belongsTo(trouble, companyOf(account));
}
