/** The owner's answer to the privacy terms. */
export interface ConsentRecord {
  agreed: boolean;
  at: number;
  /** The version of the terms that the owner answered. */
  ver: number;
}

export const KEY_CONSENT = 'quorvalen_consent_v2';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_CONSENT]: ConsentRecord;
  }
}
