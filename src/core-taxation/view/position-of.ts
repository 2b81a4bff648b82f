import type { SapAlertState } from '../position/alert-state';
import { buildTaxCategoryCards, type SapCategoryCard } from '../position/category-cards';
import type { SapSnapshot } from '../position/snapshot';

const cards = new WeakMap<SapSnapshot, SapCategoryCard[]>();

/** Worked out once for each position that is read: a key press in the search repaints the whole tab. */
export function cardsOf(snapshot: SapSnapshot): SapCategoryCard[] {
  const known = cards.get(snapshot) ?? buildTaxCategoryCards(snapshot);
  cards.set(snapshot, known);
  return known;
}

/** What is shown of a company's taxes. */
export interface Position {
  snapshot: SapSnapshot;
  alertState: SapAlertState;
  /** The chosen year, or `all`. */
  year: string;
}
