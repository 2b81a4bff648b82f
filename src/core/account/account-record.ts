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

export const KEY_ACCOUNT = 'quorvalen_account';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_ACCOUNT]: AccountRecord;
  }
}
