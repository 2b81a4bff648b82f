import { type ArchiveFilter, filterArchiveDocs } from '../../tax-engine/archive-filter';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { hasPendingRequest } from '../../tax-engine/summaries/reconciliation';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';
import { writtenTwice } from './written-twice';

/** More would take longer to paint than anybody reads. */
const MOST_ROWS = 200;

export interface LedgerStatuses {
  valid: number;
  credits: number;
  debits: number;
  pending: number;
  invalid: number;
  cancelled: number;
  rejected: number;
  underReview: number;
}

/** The documents of a period: how they stand, and the newest that pass the filter. */
export function ledgerFigures(
  books: OpenBooks,
  { period, filter }: { period: ChosenPeriod; filter: ArchiveFilter },
) {
  const { range, docs } = books.summary(period);
  const found = filterArchiveDocs(docs, filter);
  return {
    label: range.label,
    documents: docs.length,
    statuses: statusesOf(docs),
    found: found.length,
    rows: found.slice(0, MOST_ROWS),
    // Of every period: elsewhere another one may be on show.
    twice: writtenTwice(books, filter),
  };
}

function statusesOf(docs: readonly LedgerDocument[]): LedgerStatuses {
  const counts = {
    valid: 0,
    credits: 0,
    debits: 0,
    pending: 0,
    invalid: 0,
    cancelled: 0,
    rejected: 0,
    underReview: 0,
  };
  for (const doc of docs) {
    const { status, kind } = doc;
    if (status === 'valid') {
      counts.valid += 1;
      if (kind === 'credit') counts.credits += 1;
      if (kind === 'debit') counts.debits += 1;
      if (hasPendingRequest(doc)) counts.pending += 1;
    } else if (status === 'invalid' || status === 'cancelled' || status === 'rejected') counts[status] += 1;
    else counts.underReview += 1;
  }
  return counts;
}
