import type { FormSummaries } from './form-summaries';

/** What the portal answered, list by list, as it stood there. */
export interface SapRawCollections {
  portalId: string;
  syncedAt: number;
  accountId: string;
  account: object;
  profile: object;
  tinInfo: object;
  erpServiceUrl: string;
  zgwServiceUrl: string;
  contractObjects: readonly unknown[];
  formBundles: readonly unknown[];
  filingObligations: readonly unknown[];
  accountAlerts: readonly unknown[];
  trmNotifications: readonly unknown[];
  correspondences: readonly unknown[];
  contractAccounts: readonly unknown[];
  invoices: readonly unknown[];
  payments: readonly unknown[];
  formSummaries: FormSummaries;
  requestStats?: RequestStats;
}

/** The reads that make up a position, by the names under which they are asked. */
export type Read =
  | 'ContractObjects'
  | 'FormBundles'
  | 'FilingObligations'
  | 'AccountAlerts'
  | 'TRMNotificationSet'
  | 'Correspondences'
  | 'ContractAccounts'
  | 'Invoices'
  | 'PaymentDocuments'
  | 'TaxpayerProfile'
  | 'TINSet';

export interface RequestStats {
  totalRequests: number;
  retries?: number;
  skipped501?: number;
  rateLimited?: number;
  elapsedMs: number;
  readOnly: true;
  /** What the portal couldn't answer at that moment. */
  unread?: readonly Read[];
}
