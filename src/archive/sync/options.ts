import type { PortalResult } from '../../portal/calls/answers';
import type { LedgerDocument } from '../../tax-engine/ledger-document';

/** Where a sync stands; each report holds what changed. */
export interface SyncProgress {
  step: number;
  phase: 'fetching' | 'receipts' | 'hydrating' | 'saving';
  percent: number;
  detail: string;
  monthKey?: string;
  /** The month's number in the order in which the run reads them. */
  monthIndex?: number;
  totalMonths?: number;
  direction?: 'sale' | 'purchase';
  pageNo?: number;
  totalPages?: number;
  fetchedCount?: number;
  addedCount?: number;
  updatedCount?: number;
  duplicateSkippedCount?: number;
  /** The run waits for a portal that is busy or out of reach. */
  rateLimited?: boolean;
}

export interface ArchiveSyncOptions {
  /** One call of the portal's interface; it never rejects. */
  fetchPortal: (method: 'GET', path: string) => Promise<PortalResult>;
  taxRin?: string;
  /** Texts that begin with YYYY-MM. */
  fromDate?: string;
  toDate?: string;
  /** Months (YYYY-MM) before these that are read as well. */
  earlierMonths?: readonly string[];
  /** The range was read whole before: what was submitted from this day (YYYY-MM-DD) on is all that it lacks. */
  submittedSince?: string;
  now?: Date;
  clampToToday?: boolean;
  /** Reads no lists, and only fetches full documents that are missing. */
  hydrateOnly?: boolean;
  /** Looks for missing full documents in the whole archive rather than in the range. */
  hydrateAll?: boolean;
  /** False fetches no full document at all. */
  hydrateRaw?: boolean;
  /** Those of these e-receipts that this device has sent, as documents by their uuids in lower case. */
  sentReceipts?: (receipts: readonly LedgerDocument[]) => Promise<ReadonlyMap<string, object>>;
  /** Months that an earlier run of the same range has done. */
  completedMonths?: readonly string[];
  onMonthDone?: (monthKey: string, completedMonths: readonly string[]) => unknown;
  /** Gets the documents of all months that were worked on, once they are stored. */
  onStored?: (docs: readonly LedgerDocument[]) => Promise<unknown>;
  /** Logs in again; true when the portal can be called once more. */
  onSessionExpired?: () => Promise<boolean>;
  isCancelled?: () => boolean;
  onProgress?: (progress: SyncProgress) => unknown;
  /** Marks the stored statuses as read by the present rules. */
  stampStatusSchema?: boolean;

  pageDelayMs?: number;
  jitterMs?: number;
  monthDelayMs?: number;
  rawDelayMs?: number;
  maxPagesPerMonth?: number;
  hydrateConcurrency?: number;
  /** Waits this long times the attempt's number, in place of the growing back-off. */
  backoffUnitMs?: number;
}
