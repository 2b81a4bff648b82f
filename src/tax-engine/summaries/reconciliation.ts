import { numeric } from '../cents';
import type { LedgerDocument } from '../ledger-document';
import { recordsOf } from '../reading';

/** Documents that need the owner's attention; each list holds the first ones, its total counts them all. */
export interface ReconciliationReport {
  /** Valid documents that can still be cancelled, with the whole hours left for it. */
  window72h: (LedgerDocument & { hoursLeft: number })[];
  invalidDocs: LedgerDocument[];
  cancelledOrRejected: LedgerDocument[];
  pendingRequests: LedgerDocument[];
  window72hTotal: number;
  invalidTotal: number;
  cancelledOrRejectedTotal: number;
  pendingRequestsTotal: number;
}

const SHOWN = 20;
const CANCELLATION_HOURS = 72;
const HOUR_MS = 60 * 60 * 1000;

export function isCancelled({ status }: LedgerDocument): boolean {
  return status === 'cancelled' || status === 'rejected';
}

/** Refused by the authority and not repaired since, or not decided yet. */
export function isInQuestion({ status, isRepaired }: LedgerDocument): boolean {
  return (status === 'invalid' && !isRepaired) || status === 'submitted';
}

export function hasPendingRequest({ status, pendingAction }: LedgerDocument): boolean {
  return status === 'valid' && (pendingAction === 'cancel_requested' || pendingAction === 'reject_requested');
}

export function computeReconciliation(docs: readonly LedgerDocument[], nowMs?: number): ReconciliationReport {
  const now = numeric(nowMs) || Date.now();
  const all = recordsOf(docs);
  const window72h = all.flatMap((doc) => {
    const hours = doc.status === 'valid' ? (now - Date.parse(doc.dateIssued)) / HOUR_MS : Number.NaN;
    if (!(hours >= 0 && hours <= CANCELLATION_HOURS)) return [];
    return [{ ...doc, hoursLeft: Math.round(CANCELLATION_HOURS - hours) }];
  });
  const invalidDocs = all.filter(isInQuestion);
  const cancelledOrRejected = all.filter(isCancelled);
  const pendingRequests = all.filter(hasPendingRequest);
  return {
    window72h: window72h.slice(0, SHOWN),
    invalidDocs: invalidDocs.slice(0, SHOWN),
    cancelledOrRejected: cancelledOrRejected.slice(0, SHOWN),
    pendingRequests: pendingRequests.slice(0, SHOWN),
    window72hTotal: window72h.length,
    invalidTotal: invalidDocs.length,
    cancelledOrRejectedTotal: cancelledOrRejected.length,
    pendingRequestsTotal: pendingRequests.length,
  };
}
