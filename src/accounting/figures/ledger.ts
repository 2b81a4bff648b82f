import { type ArchiveFilter, filterArchiveDocs } from '../../tax-engine/archive-filter';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { hasPendingRequest } from '../../tax-engine/summaries/reconciliation';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';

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
  return {
    label: range.label,
    documents: docs.length,
    statuses: statusesOf(docs),
    rows: filterArchiveDocs(docs, filter).slice(0, MOST_ROWS),
  };
}

function statusesOf(docs: readonly LedgerDocument[]): LedgerStatuses {
  const valid = docs.filter(({ status }) => status === 'valid');
  const count = (wanted: string) => docs.filter(({ status }) => status === wanted).length;
  const [invalid, cancelled, rejected] = ['invalid', 'cancelled', 'rejected'].map(count) as [
    number,
    number,
    number,
  ];
  return {
    valid: valid.length,
    credits: valid.filter(({ kind }) => kind === 'credit').length,
    debits: valid.filter(({ kind }) => kind === 'debit').length,
    pending: valid.filter(hasPendingRequest).length,
    invalid,
    cancelled,
    rejected,
    underReview: docs.length - valid.length - invalid - cancelled - rejected,
  };
}
