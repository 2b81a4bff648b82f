import { docNeedsHydration, lacksItsTax } from '../../archive/document-gaps';
import { isMonthKey } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import type { OpenBooks } from './open-books';

/** What pages know of a ledger without asking: enough for every choice of a period, and its counts. */
export interface Outline {
  documents: number;
  /** Of them, those of the portal. */
  ofPortal: number;
  hasReceipts: boolean;
  /** Whether documents of the portal still lack details that it could give. */
  lacksDetails: boolean;
  /** Newest first; documents without a date are in none. */
  months: MonthOutline[];
  /** The written documents that count beside one of the portal's, though they may be one; each with both months. */
  doubts: { uuid: string; months: string[] }[];
}

export interface MonthOutline {
  key: string;
  documents: number;
  valid: number;
  /** Of the portal, and those of them whose returns lack what it has yet to tell. */
  ofPortal: number;
  lacking: number;
  /** Written in place of receipts that the portal gives no more. */
  rest: number;
}

export function outlineOf({ docs, portalDocs, twins }: OpenBooks): Outline {
  const months = new Map<string, MonthOutline>();
  const count = (key: string, ...names: (keyof Omit<MonthOutline, 'key'>)[]) => {
    if (!isMonthKey(key)) return;
    const month = months.get(key) ?? { key, documents: 0, valid: 0, ofPortal: 0, lacking: 0, rest: 0 };
    months.set(key, month);
    for (const name of names) month[name] += 1;
  };
  for (const { monthKey, status, isRest } of docs) {
    count(monthKey, 'documents');
    if (status === 'valid') count(monthKey, 'valid');
    if (isRest) count(monthKey, 'rest');
  }
  for (const doc of portalDocs) {
    count(doc.monthKey, 'ofPortal');
    if (lacksItsTax(doc)) count(doc.monthKey, 'lacking');
  }
  return {
    documents: docs.length,
    ofPortal: portalDocs.length,
    hasReceipts: portalDocs.some(({ source }) => source === 'eta_receipt'),
    lacksDetails: portalDocs.some(docNeedsHydration),
    months: [...months.values()].sort((a, b) => compareText(b.key, a.key)),
    doubts: twins
      .filter(({ isOpen }) => isOpen)
      .map(({ own, portal }) => ({ uuid: own.uuid, months: [own.monthKey, portal.monthKey] })),
  };
}
