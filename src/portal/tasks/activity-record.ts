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
  /** The range of a sync that ended early or left something out; the owner can start it again. */
  again?: { fromDate: string; toDate: string; taxRin: string } | undefined;
  updatedAt: number;
}

export const KEY_PORTAL_ACTIVITY = 'quorvalen_portal_activity';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_PORTAL_ACTIVITY]: PortalActivity;
  }
}
