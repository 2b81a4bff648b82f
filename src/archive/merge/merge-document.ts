import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { COMPANY_ID } from '../normalize/parties';

/** What becomes of a stored document when the portal shows it again; null when nothing does. */
export function mergedDocument(current: LedgerDocument, incoming: LedgerDocument): LedgerDocument | null {
  // The row of a list tells less than the full document that is here already.
  const isRow = !incoming.hydrated || (hasLines(current) && !hasLines(incoming));
  if (current.hydrated && isRow) return withNews(current, incoming);
  return docsEqual(current, incoming) ? null : withAll(current, incoming);
}

const hasLines = ({ lines }: LedgerDocument) => Boolean(lines?.length);

const IS_NEWS = ['cancelled', 'rejected', 'invalid', 'submitted'];

/** The full document with what may have changed since: its status, its kind and an open request. */
function withNews(current: LedgerDocument, incoming: LedgerDocument): LedgerDocument | null {
  const hasStatus =
    incoming.status !== current.status && (incoming.hasExplicitStatus || IS_NEWS.includes(incoming.status));
  const hasKind = incoming.kind !== current.kind && incoming.hasExplicitKind;
  const hasRequest = (incoming.pendingAction ?? '') !== (current.pendingAction ?? '');
  if (!hasStatus && !hasKind && !hasRequest) return null;
  const status = hasStatus ? incoming.status : current.status;
  return {
    ...current,
    status,
    kind: hasKind ? incoming.kind : current.kind,
    isExport: Boolean(current.isExport || incoming.isExport),
    statusReason: incoming.statusReason || current.statusReason,
    pendingAction: (status === 'valid' && incoming.pendingAction) || '',
    cancelRequestDate: incoming.cancelRequestDate || current.cancelRequestDate,
    rejectRequestDate: incoming.rejectRequestDate || current.rejectRequestDate,
    vatDeductible:
      status === 'valid' &&
      current.direction === 'purchase' &&
      current.vatAmount > 0 &&
      COMPANY_ID.test(current.counterpartyRin) &&
      current.source !== 'eta_receipt',
  };
}

/** The new document over the stored one; what it leaves empty stays as it was. */
export function withAll(current: LedgerDocument, incoming: LedgerDocument): LedgerDocument {
  const merged = { ...current, ...incoming };
  keepUntold(merged, current, incoming);
  for (const field of ['uuid', 'internalId', 'counterpartyName', 'counterpartyRin'] as const)
    merged[field] ||= current[field];
  return incoming.dateIssued ? merged : { ...merged, ...datesOf(current) };
}

/** An answer without a type reads as an invoice, and one without a status as valid: neither undoes what is known. */
function keepUntold(merged: LedgerDocument, current: LedgerDocument, incoming: LedgerDocument): void {
  if (incoming.hasExplicitKind === false) merged.kind = current.kind;
  if (incoming.hasExplicitStatus !== false || !current.status || current.status === 'valid') return;
  merged.status = current.status;
  merged.vatDeductible = false;
}

function datesOf({ dateIssued, monthKey, quarterKey, year }: LedgerDocument) {
  return { dateIssued, monthKey, quarterKey, year };
}

function docsEqual(current: LedgerDocument, incoming: LedgerDocument): boolean {
  const same = (field: keyof LedgerDocument) => current[field] === incoming[field];
  const sameIfTold = (field: keyof LedgerDocument) => !incoming[field] || same(field);
  const sameFigure = (field: 'netAmount' | 'vatAmount' | 'whtAmount' | 'totalAmount') =>
    (current[field] || 0) === (incoming[field] || 0);
  return (
    (['status', 'direction', 'kind'] as const).every(same) &&
    (['dateIssued', 'monthKey', 'year', 'counterpartyName'] as const).every(sameIfTold) &&
    (['netAmount', 'vatAmount', 'whtAmount', 'totalAmount'] as const).every(sameFigure) &&
    (current.pendingAction ?? '') === (incoming.pendingAction ?? '') &&
    Boolean(current.hydrated) === Boolean(incoming.hydrated)
  );
}
