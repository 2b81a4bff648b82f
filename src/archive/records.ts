import type { MonthCompleteness } from './completeness';
import type { Breakdown } from './merge/merge-docs';
import type { SyncProgress } from './sync/options';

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

/** The live progress of the present or the last archive sync; each write replaces it whole. */
export interface ArchiveSyncProgress extends Partial<Omit<SyncProgress, 'phase'>> {
  running: boolean;
  /** The owner asked for an end, and the sync winds down. */
  cancelling?: boolean;
  phase?: SyncProgress['phase'] | 'session' | 'done' | 'cancelled' | 'paused_network' | 'error';
  startedAt?: number;
  taxRin?: string;
  fromDate?: string;
  toDate?: string;
  monthsProcessed?: number;
  totalStored?: number;
  breakdown?: Breakdown;
  closedTempTab?: boolean;
  error?: string;
  updatedAt: number;
}

/** When the present month is read by itself. */
export interface ArchiveAutoSyncConfig {
  enabled: boolean;
  /** 0 while it is off. */
  intervalMinutes: number;
  lastAutoSyncAt: number;
  nextAutoSyncAt: number;
  /** Empty until the first time; then "ok", or the code of what was in the way. */
  lastAutoStatus: string;
}

/** Minutes between two readings where nobody has chosen. */
export const DEFAULT_INTERVAL = 60;

export const KEY_ARCHIVE_SYNC_PROGRESS = 'quorvalen_archive_sync_progress';
export const KEY_ARCHIVE_AUTO_CFG = 'quorvalen_archive_auto_sync';
export const KEY_MONTH_COMPLETENESS = 'quorvalen_month_completeness';
export const KEY_ARCHIVE_SYNC_JOB = 'quorvalen_archive_sync_job';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_ARCHIVE_SYNC_JOB]: ArchiveSyncJob;
    [KEY_ARCHIVE_SYNC_PROGRESS]: ArchiveSyncProgress;
    [KEY_ARCHIVE_AUTO_CFG]: ArchiveAutoSyncConfig;
    [KEY_MONTH_COMPLETENESS]: MonthCompleteness & { taxRin: string };
  }
}
