import { docNeedsHydration } from '../../archive/document-gaps';
import { isMonthKey } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import type { OpenBooks } from './open-books';

/** What pages know of a ledger without asking: enough for every choice of a period, and its counts. */
export interface Outline {
  documents: number;
  /** Of them, those of the portal. */
  ofPortal: number;
  /** Whether documents of the portal still lack details that it could give. */
  lacksDetails: boolean;
  /** Newest first; documents without a date are in none. */
  months: MonthOutline[];
}

export interface MonthOutline {
  key: string;
  documents: number;
  valid: number;
}

export function outlineOf({ docs, portalDocs }: OpenBooks): Outline {
  const months = new Map<string, MonthOutline>();
  for (const { monthKey: key, status } of docs) {
    if (!isMonthKey(key)) continue;
    const month = months.get(key) ?? { key, documents: 0, valid: 0 };
    months.set(key, month);
    month.documents += 1;
    if (status === 'valid') month.valid += 1;
  }
  return {
    documents: docs.length,
    ofPortal: portalDocs.length,
    lacksDetails: portalDocs.some(docNeedsHydration),
    months: [...months.values()].sort((a, b) => compareText(b.key, a.key)),
  };
}
