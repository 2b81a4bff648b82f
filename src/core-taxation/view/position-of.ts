import type { SapAlertState } from '../position/alert-state';
import { buildTaxCategoryCards, type SapCategoryCard } from '../position/category-cards';
import { daysSinceReading } from '../position/reading-age';
import { positionOn, type SapSnapshot } from '../position/snapshot';

const today = new WeakMap<SapSnapshot, { days: number; position: SapSnapshot }>();

/** The stored position as it stands today: a page stays open, and a position stored, for many days. */
export function positionToday(stored: SapSnapshot): SapSnapshot;
export function positionToday(stored: SapSnapshot | null): SapSnapshot | null;
export function positionToday(stored: SapSnapshot | null): SapSnapshot | null {
  if (!stored) return null;
  const now = new Date();
  const days = daysSinceReading(stored, now);
  const known = today.get(stored);
  if (known?.days === days) return known.position;
  const position = positionOn(now, stored);
  today.set(stored, { days, position });
  return position;
}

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
