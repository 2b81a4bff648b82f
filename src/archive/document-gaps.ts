import type { LedgerDocument, LedgerLine } from '../tax-engine/ledger-document';

/** Whether the portal still has to be asked for the full document. */
export function docNeedsHydration(doc: LedgerDocument): boolean {
  const isOpen = doc.uuid !== '' && !doc.hydrated;
  const lacksAmount = doc.status === 'valid' && !(doc.totalAmount > 0);
  return isOpen && (doc.needsHydrate === true || !doc.dateIssued || !doc.year || lacksAmount);
}

/** Whether a document counts of which the portal has yet to tell how much is tax. */
export function isTaxOpen(doc: LedgerDocument): boolean {
  return doc.status === 'valid' && docNeedsHydration(doc);
}

/** Whether a return's figures would be others with its tax: a receipt of another shop costs its total in any case. */
export function lacksItsTax(doc: LedgerDocument): boolean {
  return isTaxOpen(doc) && !(doc.source === 'eta_receipt' && doc.direction === 'purchase');
}

/**
 * Earlier versions took what a receipt comes to for its net, and it for complete: its tax is still to be asked for.
 * They noted of none whether the portal had named its status.
 */
export function withTaxOpen(doc: LedgerDocument): LedgerDocument {
  const isDoubtful =
    doc.source === 'eta_receipt' &&
    doc.hasExplicitStatus === undefined &&
    doc.totalAmount > 0 &&
    doc.netAmount === doc.totalAmount;
  if (!isDoubtful) return doc;
  return { ...doc, hasExplicitStatus: true, hydrated: false, needsHydrate: doc.status === 'valid' };
}

/** A document of the ledger, or what a new one is copied from. */
export type Lined = Omit<Partial<LedgerDocument>, 'lines'> & { lines?: readonly Partial<LedgerLine>[] };

/** Whether an earlier version read the invoice, which kept none of its quantities. */
export function lacksQuantities({ source, lines = [] }: Lined): boolean {
  return source === 'eta_portal' && lines.some(({ qty }) => qty === undefined);
}

/** Whether the portal's list told no tax of a document that doesn't count, whose own page no sync asks for. */
export function isTaxUntold({ status, hydrated, vatAmount }: Lined): boolean {
  return status !== 'valid' && hydrated === false && vatAmount === 0;
}

/** A valid document over nothing, without the portal having said so. */
export function isZeroUnproven(doc: LedgerDocument): boolean {
  return doc.status === 'valid' && !(doc.totalAmount > 0) && !doc.rawConfirmedZero;
}
