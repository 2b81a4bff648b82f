import type { LedgerDocument } from '../tax-engine/ledger-document';

/** Whether the portal still has to be asked for the full document. */
export function docNeedsHydration(doc: LedgerDocument): boolean {
  const isOpen = doc.uuid !== '' && doc.source !== 'eta_receipt' && !doc.hydrated;
  const lacksAmount = doc.status === 'valid' && !(doc.totalAmount > 0);
  return isOpen && (doc.needsHydrate === true || !doc.dateIssued || !doc.year || lacksAmount);
}

/** A valid document over nothing, without the portal having said so. */
export function isZeroUnproven(doc: LedgerDocument): boolean {
  return doc.status === 'valid' && !(doc.totalAmount > 0) && !doc.rawConfirmedZero;
}
