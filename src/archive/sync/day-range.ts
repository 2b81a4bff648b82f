import { utcDate } from '../../tax-engine/periods';
import type { MonthWindow } from '../month-windows';

/** Days (YYYY-MM-DD) that the portal is asked for; nobody knows whether it gives the last one or ends at its midnight. */
export interface DayRange {
  from: string;
  to: string;
}

/** The time that a day needs where the portal takes no bare ones. */
export const MIDNIGHT = 'T00:00:00Z';

const DAY_MS = 86_400_000;
/** The portal refuses more than 30 days, and may count both ends. */
const MOST_DAYS = 29;

const dayAfter = (day: string, days: number) => utcDate(new Date(Date.parse(day) + days * DAY_MS));
const lengthOf = ({ from, to }: DayRange) => (Date.parse(to) - Date.parse(from)) / DAY_MS;

/** Holds all of a month in any case; midnight in Egypt is some hours before that of the month. */
export const rangeOf = ({ fromDate, toDate }: MonthWindow): DayRange => ({
  from: fromDate,
  to: dayAfter(toDate, 2),
});

export const mayBeAsked = (range: DayRange): boolean => lengthOf(range) <= MOST_DAYS;

/** Two ranges that share a day, so that none of it is missing; nothing of a single day. */
export function halvesOf(range: DayRange): DayRange[] {
  const days = lengthOf(range);
  if (days < 2) return [];
  const middle = dayAfter(range.from, Math.ceil(days / 2));
  return [
    { from: range.from, to: middle },
    { from: middle, to: range.to },
  ];
}
