/** What the work on the tax portal stores, as every part of the system reads it. */

/** The one live progress of whatever the extension is doing on the portal; each write replaces it whole. */
export interface PortalActivity {
  action: string;
  title: string;
  running: boolean;
  cancellable?: boolean;
  step: number;
  totalSteps: number;
  steps: readonly string[];
  percent: number;
  detail: string;
  tone: 'active' | 'ok' | 'bad';
  closedTempTab?: boolean;
  updatedAt: number;
}

/** How far an archive sync came, so that a lost connection can be resumed. */
export interface ArchiveSyncJob {
  /** The range as it was asked for; an open end is an empty text. */
  fromDate: string;
  toDate: string;
  taxRin: string;
  status: 'running' | 'paused_network';
  /** Months (YYYY-MM) that are done. */
  completedMonths: readonly string[];
  updatedAt: number;
}

/** The tax registration number that a logged-in portal proved to be the owner's. */
export interface PortalRinVerified {
  rin: string;
  verifiedAt: number;
  method: 'eta_portal_oidc';
}

export const KEY_PORTAL_ACTIVITY = 'quorvalen_portal_activity';
export const KEY_ARCHIVE_SYNC_JOB = 'quorvalen_archive_sync_job';
export const KEY_PORTAL_RIN_VERIFIED = 'quorvalen_portal_rin_verified';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_PORTAL_ACTIVITY]: PortalActivity;
    [KEY_ARCHIVE_SYNC_JOB]: ArchiveSyncJob;
    [KEY_PORTAL_RIN_VERIFIED]: PortalRinVerified;
  }
}
