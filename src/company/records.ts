/** The tax registration number that a logged-in portal proved to be the owner's. */
export interface PortalRinVerified {
  rin: string;
  verifiedAt: number;
  method: 'eta_portal_oidc';
}

export const KEY_PORTAL_RIN_VERIFIED = 'quorvalen_portal_rin_verified';
/** The company whose books the owner has open. */
export const KEY_ACTIVE_COMPANY = 'quorvalen_active_acc_rin';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_PORTAL_RIN_VERIFIED]: PortalRinVerified;
    [KEY_ACTIVE_COMPANY]: string;
  }
}
