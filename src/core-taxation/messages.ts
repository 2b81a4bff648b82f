import type { Failure } from '../shared/messages';
import type { DraftEntered, DraftRows, Form10DraftSave } from './filler/outcome';
import type { SapArchiveCounts } from './position/archive-targets';
import type { ReconciliationCounts } from './position/filings';
import type { SapSnapshot } from './position/snapshot';
import type { DocumentRequest, PortalDocument } from './reader/single-document';
import type { SapSyncProgress } from './records';

export interface SapSynced {
  ok: true;
  /** Returns remain whose figures are still to be read. */
  paused: boolean;
  /** The company that the portal's login belongs to. */
  taxRin: string;
  snapshot: SapSnapshot;
  /** The settings that the portal's data changed. */
  calibrationChanged: string[];
  reconciliation: ReconciliationCounts;
  archiveCounts: SapArchiveCounts;
  newUrgentAlerts: number;
}

export interface SapSyncFailure extends Failure {
  detail?: string;
  /** Before the next reading may begin. */
  waitSeconds?: number;
  hasWorkspaceTab?: boolean;
  /** The owner paused it. */
  cancelled?: boolean;
}

export interface SapStatus {
  ok: true;
  hasPermission: boolean;
  hasAuthPermission: boolean;
  autoLoginSaved: boolean;
  autoLoginEnabled: boolean;
  autoLoginFailed: boolean;
  hasSapTab: boolean;
  sapTabId: number | null;
  hasWorkspaceTab: boolean;
  inFlight: boolean;
  cooldownRemainingMs: number;
  progress: SapSyncProgress | null;
}

/** What stands in the form at the portal, and what came of saving it; null when it wasn't saved. */
export type DraftResult = DraftEntered & { draftSave: Form10DraftSave | null };

export type DraftReply =
  | { ok: true; tabId: number; result: DraftResult }
  | (Failure & {
      tabId?: number;
      detail?: string;
      result?: DraftResult;
      /** Nobody saw whether the portal took the draft. */
      isSaveUnknown?: boolean;
    });

type OpenedTab =
  | { ok: true; focused: true; tabId: number }
  | { ok: boolean; opened: true; autoLoginTriggered: boolean; tabId: number | null };

declare module '../shared/messages' {
  interface Messages {
    'sap-sync-run': {
      request: {
        /** The company open in the books, where the portal doesn't say whose login it is. */
        taxRin?: string;
        /** Also soon after the last reading. */
        force?: boolean;
        /** Also changes the settings that the owner chose by hand. */
        recalibrate?: boolean;
        /** Leaves the older returns for another time. */
        skipAutoArchive?: boolean;
      };
      reply: SapSynced | SapSyncFailure;
    };
    'sap-sync-status': { reply: SapStatus };
    'sap-open-workspace': { request: { target?: 'sap' | 'workspace' }; reply: OpenedTab };
    'sap-sync-cancel': { reply: { ok: true; wasRunning: boolean } };
    /** Only reads the figures of older returns, for the position that is stored. */
    'sap-sync-vat-history': {
      request: { taxRin?: string; maxBatch?: number };
      reply:
        | { ok: true; taxRin: string; fetchedCount: number; remainingCount: number; snapshot: SapSnapshot }
        | SapSyncFailure;
    };
    /** Enters a VAT return at the portal and saves it as a draft. Whatever asks to submit it is refused. */
    'sap-draft-execute': {
      request: DraftRows & {
        monthKey?: string;
        taxRin?: string;
        /** False leaves the rows in the open form. */
        saveDraft?: boolean;
        draftOnly?: true;
        submit?: boolean;
        actionLabel?: string;
      };
      reply: DraftReply;
    };
    'sap-fetch-doc': { request: DocumentRequest; reply: PortalDocument | SapSyncFailure };
  }
}
