import { asText } from '../shared/text';
import { numeric } from './cents';
import type { LedgerDocument, ManualDocumentDraft } from './ledger-document';
import { normalizeManualDocument } from './manual-document';
import { timeOr, utcDate } from './periods';
import { compareText, recordsOf, trimmed } from './reading';

/** The authority keeps this much of a document's number. */
const NUMBER_LENGTH = 25;
const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * One ledger of the portal's and the owner's documents, the latest first. Each document is in it once: the
 * portal's stands for an own one with its uuid, and for one that was sent to signing and came back.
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
  const latestIssue = latestIssueByNumber(merged);
  for (const stored of recordsOf(manualDocs)) {
    const doc = isNormalized(stored) ? stored : normalizeManualDocument(stored as ManualDocumentDraft);
    if (!cameBackSigned(doc, stored.signingRequestedAt, latestIssue)) add(doc.uuid || doc.id || '', doc);
  }
  return merged.sort((a, b) => compareText(asText(b.dateIssued), asText(a.dateIssued)));
}

function isNormalized(doc: LedgerDocument): boolean {
  return doc.isManual === true && Boolean(doc.monthKey && doc.year);
}

function numberKey({ direction, kind, internalId }: LedgerDocument): string {
  return `${direction}|${kind}|${trimmed(internalId).slice(0, NUMBER_LENGTH)}`;
}

function latestIssueByNumber(portalDocs: readonly LedgerDocument[]): Map<string, string> {
  const latest = new Map<string, string>();
  for (const doc of portalDocs) {
    const [key, date] = [numberKey(doc), asText(doc.dateIssued).slice(0, 10)];
    if (date > (latest.get(key) ?? '')) latest.set(key, date);
  }
  return latest;
}

/** A number may have been used before, so only a document from the signing on counts; the day before allows for zones. */
function cameBackSigned(
  doc: LedgerDocument,
  requestedAt: unknown,
  latestIssue: Map<string, string>,
): boolean {
  const issued = latestIssue.get(numberKey(doc));
  if (!numeric(requestedAt) || !issued) return false;
  return issued >= utcDate(timeOr(new Date(numeric(requestedAt) - DAY_MS)));
}
