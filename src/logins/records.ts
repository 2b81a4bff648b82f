/** One saved login. The secret part is encrypted under a key that cannot leave the device. */
export interface CredentialRow {
  ver: 1;
  iv: string;
  ct: string;
  email_masked: string;
  username_masked: string;
  saved_at: number;
  enabled: boolean;
  /** An automatic login failed: none is tried again until the owner clears this. */
  auto_failed: boolean;
  fail_reason: string;
  /** An automatic login is being tried. Found so by the next one, that attempt was cut off. */
  typing?: boolean;
}

/** A saved login's state as it may be shown; never carries the secret. */
export interface CredentialStatus {
  ok: true;
  saved: boolean;
  enabled: boolean;
  email_masked: string;
  username_masked: string;
  saved_at: number;
  auto_failed: boolean;
  fail_reason: string;
}

export const KEY_PORTAL_LOGIN = 'quorvalen_portal_cred';
export const KEY_SAP_LOGIN = 'quorvalen_sap_cred';
export type LoginKey = typeof KEY_PORTAL_LOGIN | typeof KEY_SAP_LOGIN;

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_PORTAL_LOGIN]: CredentialRow;
    [KEY_SAP_LOGIN]: CredentialRow;
  }
}
