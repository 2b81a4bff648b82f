import type { Failure } from '../shared/messages';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import type { MonthCompleteness } from './completeness';
import type { ArchiveAutoSyncConfig } from './records';
import type { ArchiveSyncResult } from './sync/sync-range';

interface SyncRequest {
  /** Texts that begin with YYYY-MM. */
  fromDate?: string;
  toDate?: string;
  /** Whose archive it is, where the portal's login does not say. */
  taxRin?: string;
  /** Reads no lists, and only fetches full documents that are missing. */
  hydrateOnly?: boolean;
  /** Looks for them in the whole archive. */
  hydrateAll?: boolean;
  /** Reads the statuses of all archived months anew. */
  repairStatuses?: boolean;
  /** Opens no tab that the owner would have to log in, and says nothing of a missing login. */
  autoSilent?: boolean;
}

export type ArchiveSyncReply =
  | (Omit<ArchiveSyncResult, 'ok'> & { ok: boolean; error?: string; closedTempTab: boolean })
  | { ok: true; alreadyRunning: true }
  | { ok: true; skipped: true }
  | (Failure & { message?: string; silentWaitLogin?: true; tabId?: number; openedByUs?: boolean });

export interface VerifiedRinReply {
  ok: true;
  rin: string;
  taxRin: string;
  method: 'eta_portal_oidc';
}

export type MonthCheckReply = MonthCompleteness & { taxRin: string };

declare module '../shared/messages' {
  interface Messages {
    'portal-archive-sync': { request: SyncRequest; reply: ArchiveSyncReply };
    'portal-archive-cancel': { reply: { ok: true; wasRunning: boolean } };
    /** Goes on with a sync that was cut off; `skipped` when there is none. */
    'archive-resume-if-needed': { reply: ArchiveSyncReply };
    'portal-verify-rin': { reply: VerifiedRinReply };
    'portal-month-completeness': {
      request: { monthKey?: string; taxRin?: string };
      reply: MonthCheckReply;
    };
    /** One invoice of the archive, read anew in a portal tab that is logged in already. */
    'portal-document': {
      request: { uuid: string; monthKey: string };
      reply: { ok: true; document: LedgerDocument };
    };
    'portal-archive-autosync-set': {
      request: { enabled?: boolean; intervalMinutes?: number };
      reply: { ok: true; config: ArchiveAutoSyncConfig };
    };
  }
}
