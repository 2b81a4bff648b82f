import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { compareText } from '../../tax-engine/reading';
import { docNeedsHydration, isZeroUnproven } from '../document-gaps';
import { type Breakdown, countBreakdown } from '../merge/merge-docs';

/** What an archive, or one month of it, comes to. */
export interface Totals extends Breakdown {
  count: number;
  /** Documents whose full form the portal still has to be asked for. */
  unhydrated: number;
  zeroAmounts: number;
}

/** The archive's table of contents: its months by their keys; documents without a date stand under an empty one. */
export interface Contents {
  /** Grows with every write. */
  revision: number;
  months: Record<
    string,
    Totals & { /** Of the archive, when the month was last written. */ revision: number }
  >;
}

export const EMPTY: Contents = { revision: 0, months: {} };

/** The months, the newest first. */
export function monthsOf({ months }: Contents): [string, Contents['months'][string]][] {
  return Object.entries(months).sort(([a], [b]) => compareText(b, a));
}

export function totalsOf(docs: readonly LedgerDocument[]): Totals {
  return {
    count: docs.length,
    ...countBreakdown(docs),
    unhydrated: docs.filter(docNeedsHydration).length,
    zeroAmounts: docs.filter(isZeroUnproven).length,
  };
}

export function sumOf({ months }: Contents): Totals {
  const sum = totalsOf([]);
  for (const month of Object.values(months))
    for (const name of Object.keys(sum) as (keyof Totals)[]) sum[name] += month[name];
  return sum;
}
