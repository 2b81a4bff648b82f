import { type Fields, fieldsOf, textOf } from '../../shared/records';

/** The account link as almost every part of the system reads it. */
export interface AccountRecord {
  linked: true;
  email: string;
  checked_at: number;
  company_id?: string;
  member_email?: string;
  role?: string;
  is_seller?: boolean;
  local_first?: true;
}

/** Why the last link ended, until the next one. */
export interface LinkNotice {
  code: string;
  at: number;
}

/** The server refused the account's token and no later answer has settled whether the link still stands. */
export interface LinkVerifyRecord {
  /** 1 once the server named the token dead; `at` is then the time of that answer. */
  strikes: number;
  at: number;
}

/** The account's bearer token; only the worker uses it. */
export const KEY_TOKEN = 'quorvalen_sync_token';
export const KEY_ACCOUNT = 'quorvalen_account';
export const KEY_NOTICE = 'quorvalen_link_notice';
export const KEY_VERIFY = 'quorvalen_link_verify';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_TOKEN]: string;
    [KEY_ACCOUNT]: AccountRecord;
    [KEY_NOTICE]: LinkNotice;
    [KEY_VERIFY]: LinkVerifyRecord;
  }
}

/** The record that the account fields of a server's answer make; an answer without e-mail keeps the known one. */
export function accountRecord(answer: Fields, knownEmail: string, at: number): AccountRecord {
  return {
    linked: true,
    email: textOf(answer.email) || knownEmail,
    company_id: Number.isSafeInteger(answer.company_id)
      ? String(answer.company_id)
      : textOf(answer.company_id),
    member_email: textOf(answer.member_email),
    role: textOf(answer.role),
    checked_at: at,
    ...(typeof answer.is_seller === 'boolean' && { is_seller: answer.is_seller }),
    ...(answer.local_first === true && { local_first: true }),
  };
}

/** Such an account keeps its invoices on the device; any other has them on the account server. */
export function isCustomerLocalAccount(account: unknown): boolean {
  const { is_seller, local_first } = fieldsOf(account);
  return is_seller === false || local_first === true;
}
