/** The owner's answer to the privacy terms. */
export interface ConsentRecord {
  agreed: boolean;
  at: number;
  /** The version of the terms that the owner answered; the welcome page writes the longer name. */
  ver?: number;
  version?: number;
  /** Where the owner agreed, when it was not at the gate of the main page. */
  source?: 'welcome_login';
}

export const KEY_CONSENT = 'quorvalen_consent_v2';
/** The version of the privacy terms that owners are asked to agree to. */
export const TERMS_VERSION = 2;

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_CONSENT]: ConsentRecord;
  }
}
