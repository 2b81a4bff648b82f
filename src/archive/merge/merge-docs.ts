import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { compareText, recordsOf } from '../../tax-engine/reading';
import { DocumentIndex, type MergeCounts } from './document-index';

/** Both lists as one, newest first, with each document once; what came in counts as the news. */
export function mergeDocsWithStats(
  existing: readonly LedgerDocument[],
  incoming: readonly LedgerDocument[],
): MergeCounts & { docs: LedgerDocument[] } {
  const index = new DocumentIndex(recordsOf(existing));
  const counts = index.merge(recordsOf(incoming));
  return { docs: newestFirst(index.docs), ...counts };
}

export function mergeDocs(
  existing: readonly LedgerDocument[],
  incoming: readonly LedgerDocument[],
): LedgerDocument[] {
  return mergeDocsWithStats(existing, incoming).docs;
}

export function newestFirst(docs: readonly LedgerDocument[]): LedgerDocument[] {
  return [...docs].sort((a, b) => compareText(b.dateIssued || '', a.dateIssued || ''));
}

export interface Breakdown {
  sales: number;
  purchases: number;
  invoices: number;
  credits: number;
  debits: number;
  receipts: number;
}

export function countBreakdown(docs: readonly LedgerDocument[]): Breakdown {
  const counts = { sales: 0, purchases: 0, invoices: 0, credits: 0, debits: 0, receipts: 0 };
  for (const { direction, kind } of docs) {
    counts[direction === 'purchase' ? 'purchases' : 'sales']++;
    if (kind === 'credit' || kind === 'debit' || kind === 'receipt') counts[`${kind}s`]++;
    else counts.invoices++;
  }
  return counts;
}
