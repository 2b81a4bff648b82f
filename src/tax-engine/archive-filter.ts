import { isAfterFiling } from './filings/late-documents';
import type { LedgerDocument } from './ledger-document';
import { recordsOf, trimmed } from './reading';
import { hasPendingRequest, isCancelled, isInQuestion } from './summaries/reconciliation';

/** What the ledger view shows; a field that is missing, empty or "all" lets every document pass. */
export interface ArchiveFilter {
  year?: string;
  month?: string;
  direction?: string;
  kind?: string;
  /**
   * A status, or `cancelled_rejected`, `excluded` (all but valid), `in_question`, `pending_request`,
   * `refused_in_queue` or `after_filing`.
   */
  status?: string;
  source?: string;
  /** Searched in the document's number, party, uuid, month and currency. */
  q?: string;
}

export function filterArchiveDocs(
  docs: readonly LedgerDocument[],
  filter?: ArchiveFilter | null,
): LedgerDocument[] {
  const { year, month, direction, kind, status, source, q } = filter ?? {};
  const query = trimmed(q).toLowerCase();
  return recordsOf(docs).filter(
    (doc) =>
      passes(year, doc.year) &&
      passes(month, doc.monthKey) &&
      passes(direction, doc.direction) &&
      passes(kind, doc.kind) &&
      passesStatus(status, doc) &&
      (source !== 'manual' || doc.isManual === true) &&
      (source !== 'portal' || doc.isManual !== true) &&
      (!query || searchText(doc).includes(query)),
  );
}

function passes(wanted: string | undefined, value: string): boolean {
  return !wanted || wanted === 'all' || value === wanted;
}

function passesStatus(wanted: string | undefined, doc: LedgerDocument): boolean {
  if (wanted === 'cancelled_rejected') return isCancelled(doc);
  if (wanted === 'excluded') return doc.status !== 'valid';
  if (wanted === 'in_question') return isInQuestion(doc);
  if (wanted === 'pending_request') return hasPendingRequest(doc);
  if (wanted === 'refused_in_queue') return doc.isRefused === true;
  if (wanted === 'after_filing') return isAfterFiling(doc);
  return passes(wanted, doc.status);
}

/** Each key press in a search goes through them all. */
const searchTexts = new WeakMap<LedgerDocument, string>();

function searchText(doc: LedgerDocument): string {
  const known = searchTexts.get(doc);
  if (known !== undefined) return known;
  const text = [
    doc.internalId,
    doc.counterpartyName,
    doc.counterpartyRin,
    doc.counterpartyNationalId,
    doc.uuid,
    doc.monthKey,
    doc.currency,
  ]
    .join(' ')
    .toLowerCase();
  searchTexts.set(doc, text);
  return text;
}
