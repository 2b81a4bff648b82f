import type { CompanyBooks } from '../../accounting/records';
import type { SapAlertState } from '../position/alert-state';
import { buildTaxCategoryCards, type SapCategoryCard } from '../position/category-cards';
import { daysSinceReading } from '../position/reading-age';
import { positionOn, type SapSnapshot, withFiledInBooks } from '../position/snapshot';

type Known = Pick<CompanyBooks, 'sapSnapshot' | 'filings'>;

let latest: { records: Known; days: number; position: SapSnapshot } | undefined;

/** The stored position as it stands today: a page stays open, and a position stored, for many days. */
export function positionToday(records: Known): SapSnapshot | null {
  const { sapSnapshot, filings } = records;
  if (!sapSnapshot) return null;
  const now = new Date();
  const days = daysSinceReading(sapSnapshot, now);
  if (latest?.records !== records || latest.days !== days)
    latest = { records, days, position: withFiledInBooks(positionOn(now, sapSnapshot), filings) };
  return latest.position;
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
