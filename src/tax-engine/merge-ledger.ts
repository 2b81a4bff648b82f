import { asText } from '../shared/text';
import { numeric } from './cents';
import type { LedgerDocument, ManualDocumentDraft } from './ledger-document';
import { normalizeManualDocument } from './manual-document';
import { timeOr, utcDate } from './periods';
import { compareText, recordsOf, trimmed } from './reading';
import { markRepaired } from './repaired-documents';

/** The authority keeps this much of a document's number. */
const NUMBER_LENGTH = 25;
const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * One ledger of the portal's and the owner's documents, the latest first. Each document is in it once: the
 * portal's stands for an own one with its uuid, and for one that was sent to signing and came back. The
 * portal knows nothing of payments, so what the owner noted of them stays with the document that came back.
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
  const placesOf = portalPlaces(merged, owned);
  for (const stored of owned) {
    const doc = ownDocument(stored);
    const place = cameBackAt(merged, placesOf(doc), stored.signingRequestedAt);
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

function numberKey({ direction, kind, internalId }: LedgerDocument): string {
  return `${direction}|${kind}|${trimmed(internalId).slice(0, NUMBER_LENGTH)}`;
}

/** Where in the list the portal's documents with a document's number stand. */
function portalPlaces(portalDocs: readonly LedgerDocument[], manualDocs: readonly LedgerDocument[]) {
  const places = new Map<string, number[]>();
  if (manualDocs.some(({ signingRequestedAt }) => numeric(signingRequestedAt)))
    portalDocs.forEach((doc, place) => {
      const key = numberKey(doc);
      const known = places.get(key);
      if (known) known.push(place);
      else places.set(key, [place]);
    });
  return (doc: LedgerDocument) => places.get(numberKey(doc)) ?? [];
}

/**
 * Where the document stands that came back from signing; of several, the one that counts, and of those the
 * latest. A number may have been used before, so only documents from the signing on are taken; the day
 * before allows for zones.
 */
function cameBackAt(
  merged: readonly LedgerDocument[],
  places: readonly number[],
  requestedAt: unknown,
): number | undefined {
  if (!numeric(requestedAt)) return undefined;
  const earliest = utcDate(timeOr(new Date(numeric(requestedAt) - DAY_MS)));
  const rank = (place: number) =>
    (merged[place]!.status === 'valid' ? '1' : '0') + asText(merged[place]!.dateIssued);
  return places
    .filter((place) => asText(merged[place]!.dateIssued).slice(0, 10) >= earliest)
    .sort((a, b) => compareText(rank(b), rank(a)))[0];
}

/** The portal's document with what the owner noted as paid, which never exceeds what was signed. */
function withPayment(signed: LedgerDocument, own: LedgerDocument): LedgerDocument {
  const paid = numeric(own.paidAmount);
  if (paid <= 0 || signed.paidAmount !== undefined) return signed;
  const { paymentStatus, paymentMethod, referenceNo } = own;
  const paidAmount = paymentStatus === 'paid' ? signed.totalAmount : Math.min(paid, signed.totalAmount);
  return { ...signed, paymentStatus, paidAmount, paymentMethod, referenceNo };
}
