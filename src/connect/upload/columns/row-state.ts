import { headerWords } from './header-words';
import { says } from './words';

/** What the system that wrote a row says of it: called off as a whole, or else no sale. */
type RowState = 'calledOff' | 'noSale' | null;

const NO = /^(?:no|n|false|none|n\/a|لا|لا يوجد|-*|[0٠]+(?:[.٫][0٠]+)?)$/i;
/** A longer text tells a story, such as the terms of sale. */
const LONGEST = 60;
const LETTERS = /\p{L}{3}/u;

/**
 * How to read what the cells of a column say of their rows. In any short text a sale may be taken back; with more
 * said of it, only its owner knows whether it stands. A column that no field takes and that is named "Cancelled at" or
 * "كمية المرتجع" says it by each cell that isn't a no.
 */
export function stateReader(
  header: string,
  column: () => readonly string[],
  isField: boolean,
): (cell: string) => RowState {
  if (says(header, 'ware')) return () => null;
  const holdsStates = says(header, 'state');
  const ofHeader = isField || holdsStates ? null : says(header, 'ofNote') ? 'noSale' : takenBack(header);
  const kinds = says(header, 'documentKind') ? column().filter((cell) => cell !== header) : [];
  const strange = strangeKinds(kinds);
  const isValidity = says(header, 'valid');
  const read = (cell: string): RowState => {
    if (strange.has(cell) || (isValidity && /^(?:no?|false|لا|0)$/i.test(cell))) return 'noSale';
    if (NO.test(cell) || (!ofHeader && !LETTERS.test(cell)) || says(cell, 'stands')) return null;
    if (ofHeader) return ofHeader;
    if (cell.length > LONGEST) return null;
    const state = takenBack(cell);
    if (state) return saysMore(cell) ? 'noSale' : state;
    const isUnsold = says(cell, 'unsold') && (holdsStates || !saysMore(cell));
    return isUnsold || (holdsStates && says(cell, 'otherDocument')) ? 'noSale' : null;
  };
  // Most columns say the same again and again.
  const known = new Map<string, RowState>();
  return (cell) => {
    const earlier = known.get(cell);
    if (earlier !== undefined) return earlier;
    const state = read(cell);
    known.set(cell, state);
    return state;
  };
}

/** Whether a sheet or a title above it names returns, purchases or the like, and no sales beside them. */
export function titlesNoSales(title: string): boolean {
  // Further on it may be a remark on them.
  const start = headerWords(title).slice(0, 3).join(' ');
  return !/&|\band\b/i.test(title) && (takenBack(start) !== null || says(start, 'otherBook'));
}

function takenBack(text: string): RowState {
  if (says(text, 'calledOff')) return says(text, 'partly') ? 'noSale' : 'calledOff';
  return says(text, 'returned') ? 'noSale' : null;
}

function saysMore(cell: string): boolean {
  return headerWords(cell).some((word) => !says(word, 'beside', 'calledOff', 'returned', 'partly', 'unsold'));
}

/**
 * Kinds of documents that nobody can tell to be sales: the others where most say so, as "بيع" does, and short codes
 * like "CRN" or "3" that few rows have.
 */
function strangeKinds(column: readonly string[]): ReadonlySet<string> {
  const counts = new Map<string, number>();
  for (const kind of column) if (kind) counts.set(kind, (counts.get(kind) ?? 0) + 1);
  // "Credit" is a way to pay beside "Cash", and a note beside "Invoice".
  const hasCash = [...counts.keys()].some((kind) => /^cash$/i.test(kind));
  const isSale = (kind: string) => says(kind, 'sale') || (hasCash && /^credit$/i.test(kind));
  const countOf = (kinds: readonly string[]) => kinds.reduce((sum, kind) => sum + counts.get(kind)!, 0);
  const kinds = [...counts.keys()];
  const half = countOf(kinds) / 2;
  const sales = countOf(kinds.filter(isSale));
  const isStrange = (kind: string) =>
    /^(?:[A-Z]{1,4}|\d)$/.test(kind) ? sales > 0 || counts.get(kind)! < half : sales > half;
  return new Set(kinds.filter((kind) => !isSale(kind) && isStrange(kind)));
}
