import type { LedgerDocument } from '../ledger-document';
import { utcDate } from '../periods';
import { trimmed } from '../reading';
import { isCancelled } from '../summaries/reconciliation';
import { type FilingId, type FilingsMap, filingId, filingOf } from './filing-records';

/** The returns that a document belongs to, and that were filed before it came or was withdrawn. */
export function filedBefore(doc: LedgerDocument, filings: FilingsMap | undefined): FilingId[] {
  const { direction, monthKey, quarterKey, year, vatAmount, whtAmount, lateAt } = doc;
  if (!lateAt || !(doc.status === 'valid' || isCancelled(doc))) return [];
  const isPurchase = direction === 'purchase';
  const returns = [
    ...(isPurchase && !vatAmount ? [] : [filingId('vat10', monthKey), filingId('vat10', quarterKey)]),
    ...(isPurchase && whtAmount ? [filingId('wht41', quarterKey)] : []),
    filingId('annual', year),
  ];
  const day = utcDate(new Date(lateAt));
  return returns.filter((id) => {
    const { filed, filedAt } = filingOf(filings, id);
    return filed === true && trimmed(filedAt) < day;
  });
}

export function isAfterFiling({ filedBefore: returns = [] }: LedgerDocument): boolean {
  return returns.length > 0;
}
