import { following, numberOfDay } from '../../quick-invoice/next-number';
import { type Direction, isOfTill, type LedgerDocument } from '../../tax-engine/ledger-document';
import { compareText } from '../../tax-engine/reading';

type Numbered = Pick<LedgerDocument, 'internalId' | 'dateIssued'> &
  Partial<Pick<LedgerDocument, 'direction' | 'source'>>;

/**
 * A free number after the company's latest document of that direction; empty where none has a number to go on
 * from. `taken` are numbers in use elsewhere.
 */
export function numberAfter(
  docs: readonly Numbered[],
  direction: Direction | '',
  taken: readonly string[] = [],
): string {
  const isFree = freeOf(docs, taken);
  const earlier = docs
    .filter((doc) => doc.internalId && !isOfTill(doc))
    .filter((doc) => !direction || !doc.direction || doc.direction === direction)
    .sort((a, b) => compareText(b.dateIssued || '', a.dateIssued || ''));
  for (const { internalId } of earlier) {
    const next = following(internalId.trim()).find(isFree);
    if (next) return next;
  }
  return '';
}

/** The same, never empty. */
export function nextNumber(
  docs: readonly Numbered[],
  direction: Direction | '',
  taken: readonly string[] = [],
): string {
  const series = direction === 'purchase' ? 'PUR' : 'INV';
  return numberAfter(docs, direction, taken) || numberOfDay(series, freeOf(docs, taken));
}

function freeOf(docs: readonly Numbered[], taken: readonly string[]): (number: string) => boolean {
  const key = (number = '') => number.trim().toUpperCase();
  const used = new Set([...docs.map(({ internalId }) => internalId), ...taken].map(key));
  return (number) => !used.has(key(number));
}
