import { companyRecord } from '../shared/storage';
import { digitsOf } from '../shared/typed-figure';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import type { MonthReadings } from './month-readings';

/** What the last sync met, without personal data. */
export interface ArchiveDiagnostics {
  /** How many requests ended in which way: by status code, else by the state of the page's login. */
  searchStatuses: Record<string, number>;
  rawStatuses: Record<string, number>;
  sampleSearchKeys: string[];
  sampleRawKeys: string[];
  hydratedCount: number;
  zeroAmountValid: number;
  unhydratedRemaining: number;
  at: number;
}

/** What is known of an archive besides its documents. */
export interface ArchiveHead {
  taxRin: string;
  /** As its latest sales name their seller. */
  companyName?: string;
  /** The version of the rules that the stored statuses follow; it never goes down. */
  statusSchemaVersion?: number;
  /** Ends of the last sync's range. */
  fromDate?: string;
  toDate?: string;
  lastDiag?: ArchiveDiagnostics;
  readings?: MonthReadings;
  /** When each month was last asked for to its end, whether or not the portal gave all of it. */
  attempts?: MonthReadings;
  /** Where the portal gives the latest e-receipts alone: from this day (YYYY-MM-DD) on all of them are here. */
  receiptsSince?: string;
  /** 0 for an archive that was never written. */
  syncedAt: number;
}

/** An archive as pages and backups take it, the newest document first. */
export interface ArchiveRow extends ArchiveHead {
  docs: LedgerDocument[];
}

/**
 * The archive's record in the local area. Its documents are kept month by month in the archive's own
 * database: in one record, every save would hand all of them to every open page.
 */
export interface ArchiveStamp extends ArchiveHead {
  /** How many documents there are. */
  count: number;
  /** Documents of an older version or of a restored copy; the archive takes them in when it is next opened. */
  docs?: LedgerDocument[];
}

const ARCHIVE_PREFIX = 'quorvalen_archive_';
/** 2 knows every status, and 3 the returns of all kinds of e-receipts. */
export const STATUS_SCHEMA_VERSION = 3;

declare module '../shared/storage' {
  interface CompanyRecords {
    [ARCHIVE_PREFIX]: ArchiveStamp;
  }
}

/** The part of an archive's key that names the company: the digits of its tax number. */
export const archiveOwner = (taxRin: unknown): string => digitsOf(taxRin) || 'default';

export const archiveStamp = (owner: string) => companyRecord(ARCHIVE_PREFIX, owner);

export const archiveKey = (taxRin: unknown): string => `${ARCHIVE_PREFIX}${archiveOwner(taxRin)}`;

/** Whose archive a record's key belongs to; null for every other record. */
export function ownerOfArchiveKey(key: string): string | null {
  const owner = key.startsWith(ARCHIVE_PREFIX) ? key.slice(ARCHIVE_PREFIX.length) : '';
  return owner && owner === archiveOwner(owner) ? owner : null;
}
