import { asText } from '../shared/text';
import { numeric } from './cents';
import type { LedgerDocument, ManualDocumentDraft } from './ledger-document';
import { normalizeManualDocument } from './manual-document';
import { portalTwins } from './portal-twins';
import { compareText, recordsOf } from './reading';
import { markRepaired } from './repaired-documents';

/**
 * One ledger of the portal's and the owner's documents, the latest first. Each document is in it once: the
 * portal's stands for an own one with its uuid, for one that was sent to signing and came back, and for one that
 * was only written down. The portal knows nothing of payments, so what the owner noted of them stays.
 */
export function mergeLedgerDocs(
  portalDocs: readonly LedgerDocument[],
  manualDocs: readonly LedgerDocument[],
): LedgerDocument[] {
  const seen = new Set<string>();
  const merged: LedgerDocument[] = [];
  const add = (key: string, doc: LedgerDocument) => {
    if (seen.has(key)) return;
    seen.add(key);
    merged.push(doc);
  };

  for (const doc of recordsOf(portalDocs))
    add(doc.uuid || `${doc.direction}|${doc.internalId}|${doc.dateIssued}`, doc);
  const owned = recordsOf(manualDocs);
  const twinOf = portalTwins(owned.length ? merged : []);
  for (const stored of owned) {
    const doc = ownDocument(stored);
    const place = twinOf(doc, stored);
    if (place === undefined) add(doc.uuid || doc.id || '', doc);
    else merged[place] = withPayment(merged[place]!, doc);
  }
  return markRepaired(merged).sort((a, b) => compareText(asText(b.dateIssued), asText(a.dateIssued)));
}

/** A document that the owner entered, as the ledger has it; older versions stored it as it was typed. */
export function ownDocument(stored: LedgerDocument): LedgerDocument {
  const isNormalized = stored.isManual === true && Boolean(stored.monthKey && stored.year);
  return isNormalized ? stored : normalizeManualDocument(stored as ManualDocumentDraft);
}

/** The portal's document with what the owner noted as paid, which never exceeds what was signed. */
function withPayment(signed: LedgerDocument, own: LedgerDocument): LedgerDocument {
  const paid = numeric(own.paidAmount);
  if (paid <= 0 || signed.paidAmount !== undefined) return signed;
  const { paymentStatus, paymentMethod, referenceNo } = own;
  const paidAmount = paymentStatus === 'paid' ? signed.totalAmount : Math.min(paid, signed.totalAmount);
  return { ...signed, paymentStatus, paidAmount, paymentMethod, referenceNo };
}
