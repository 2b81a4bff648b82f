import { BOOKS } from '../accounting/records';
import type { SapArchiveCounts } from './position/archive-targets';
import type { ReconciliationCounts } from './position/filings';
import type { SapSummary } from './position/summary';

/** How far the present or the last reading of the core-taxation portal is; each write replaces it whole. */
export interface SapSyncProgress extends Partial<SapArchiveCounts> {
  updatedAt: number;
  running: boolean;
  /** The owner asked for a pause, and the reading winds down. */
  cancelling?: boolean;
  phase?: 'connecting' | 'fetching' | 'reconciling' | 'backfilling' | 'paused' | 'done' | 'error' | 'idle';
  step?: 1 | 2 | 3 | 4;
  percent?: number;
  detail?: string;
  error?: string;
  /** Some of it couldn't be read; `detail` says what. */
  incomplete?: boolean;
  taxRin?: string;
  etaSeconds?: number;
  syncedAt?: number;
  summary?: SapSummary;
  reconciliation?: ReconciliationCounts;
}

export const KEY_SAP_SYNC_PROGRESS = 'quorvalen_sap_sync_progress';

/** How far the VAT return's draft is that is being made; in memory only. */
export type DraftStep = 'entering' | 'saving';
export const KEY_SAP_DRAFT_STEP = 'quorvalen_sap_draft_step';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_SAP_SYNC_PROGRESS]: SapSyncProgress;
    [KEY_SAP_DRAFT_STEP]: DraftStep;
  }
}

export function sapSyncKey(taxId: string): string {
  return BOOKS.sapSnapshot + sanitizeKeyRin(taxId);
}

export function sapAlertStateKey(taxId: string): string {
  return BOOKS.sapAlertState + sanitizeKeyRin(taxId);
}

/** A company's tax id as the keys of these records have it. */
export function sanitizeKeyRin(taxId: string): string {
  const text = taxId.trim();
  const digits = text.replace(/\D/g, '');
  if (digits.length === 9 || !/^[\w-]{3,32}$/.test(text)) return digits || 'default';
  return text;
}
