import { groupBy } from '../shared/group-by';
import { asText } from '../shared/text';
import { numeric, r2 } from './cents';
import type { LedgerDocument, ManualDocumentDraft } from './ledger-document';
import { isUsuallyDeductible, normalizeManualDocument } from './manual-document';
import { type PortalTwin, portalTwins } from './portal-twins';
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
  return mergedLedger(portalDocs, manualDocs).docs;
}

/** The same, with the own documents that the portal has as well, or may have. */
export function mergedLedger(
  portalDocs: readonly LedgerDocument[],
  manualDocs: readonly LedgerDocument[],
): { docs: LedgerDocument[]; twins: PortalTwin[] } {
  const seen = new Set<string>();
  const isNew = (key: string) => !seen.has(key) && Boolean(seen.add(key));
  const known = markRepaired(
    recordsOf(portalDocs).filter(({ uuid, direction, internalId, dateIssued }) =>
      isNew(uuid || `${direction}|${internalId}|${dateIssued}`),
    ),
  );
  const owned = recordsOf(manualDocs)
    .map(ownDocument)
    .filter(({ uuid, id = '' }) => isNew(uuid || id));
  const twins = portalTwins(known, owned);
  const replaced = new Map(twins.filter(({ isOne }) => isOne).map(({ own, portal }) => [own, portal]));
  const notes = groupBy([...replaced.keys()], (own) => replaced.get(own)!);
  const merged = [
    ...known.map((doc) => (notes.get(doc) ?? []).reduce(withNotes, doc)),
    ...owned.filter((own) => !replaced.has(own)),
  ];
  return {
    docs: merged.sort((a, b) => compareText(asText(b.dateIssued), asText(a.dateIssued))),
    twins,
  };
}

/** What is known of a document that was entered, but isn't part of it: how it stands on the portal. */
export function marksOf(stored: LedgerDocument): Partial<LedgerDocument> {
  const { signingRequestedAt, queueItem, isRefused, copiedAs } = stored;
  const { portalUuid, otherUuids, copiedUuid, isRest } = stored;
  const ofQueue = { signingRequestedAt, queueItem, isRefused, copiedAs };
  const marks = { ...ofQueue, portalUuid, otherUuids, copiedUuid, isRest };
  return Object.fromEntries(Object.entries(marks).filter(([, mark]) => mark !== undefined));
}

/** A document that the owner entered, as the ledger has it; older versions stored it as it was typed. */
export function ownDocument(stored: LedgerDocument): LedgerDocument {
  const isNormalized = stored.isManual === true && Boolean(stored.monthKey && stored.year);
  return isNormalized
    ? stored
    : { ...normalizeManualDocument(stored as ManualDocumentDraft), ...marksOf(stored) };
}

/** The portal's document with what the owner noted of it: what was paid, withheld from it, and not to be taken off. */
function withNotes(portal: LedgerDocument, own: LedgerDocument): LedgerDocument {
  const { kind, counterpartyRin, vatDeductible } = own;
  const isRefused = !vatDeductible && isUsuallyDeductible(kind, counterpartyRin);
  const doc = {
    ...portal,
    ...withheldBy(own, portal),
    vatDeductible: portal.vatDeductible && !isRefused,
  };
  const paid = numeric(own.paidAmount);
  if (paid <= 0 || doc.paidAmount !== undefined) return doc;
  const { paymentStatus, paymentMethod, referenceNo } = own;
  // Never more than the portal's document comes to.
  const paidAmount = paymentStatus === 'paid' ? doc.totalAmount : Math.min(paid, doc.totalAmount);
  return { ...doc, paymentStatus, paidAmount, paymentMethod, referenceNo };
}

/**
 * Tax is withheld when an invoice is paid, and few invoices say so. The owner may have written it down at another rate
 * of exchange, so it is the same share.
 */
function withheldBy(own: LedgerDocument, portal: LedgerDocument): Partial<LedgerDocument> {
  const { whtRate, whtNatureCode } = own;
  if (!(numeric(own.whtAmount) > 0) || numeric(portal.whtAmount) > 0 || portal.needsHydrate) return {};
  const whtAmount = r2((own.whtAmount * portal.netAmount) / own.netAmount);
  return { whtAmount, whtRate, whtNatureCode, totalAmount: r2(portal.totalAmount - whtAmount) };
}
