import { isMonthRead, type MonthReadings } from '../../archive/month-readings';
import { monthsOfPeriod } from '../../core-taxation/position/periods';
import { utcDate } from '../../tax-engine/periods';
import type { Outline } from '../thread/outline';

/** Whether a return has all its documents of the portal: its period may be under way, or not read whole since. */
export type Coverage = 'under way' | 'partial' | 'whole';

interface Known {
  outline: Pick<Outline, 'months'>;
  /** When the portal's documents were last read, and each month of them whole. */
  syncedAt: number;
  readings: MonthReadings;
}

export function coverageOf(period: string, { outline, ...archive }: Known, now = new Date()): Coverage {
  const months = monthsOfPeriod(period);
  if (months.at(-1)! >= utcDate(now).slice(0, 7)) return 'under way';
  const lacksDetails = outline.months.some(({ key, lacking }) => months.includes(key) && lacking > 0);
  return !lacksDetails && isReadWhole(period, { outline, ...archive }) ? 'whole' : 'partial';
}

/** Whether a return's months are over, and the portal's lists of them aren't all here. */
export function isUnread(period: string, known: Known, now?: Date): boolean {
  return coverageOf(period, known, now) === 'partial' && !isReadWhole(period, known);
}

/** Whether the portal gave its lists of all the return's months once they were over, with or without details. */
export function isReadWhole(period: string, { outline, ...archive }: Known): boolean {
  return monthsOfPeriod(period).every((month) => {
    const { ofPortal = 0 } = outline.months.find(({ key }) => key === month) ?? {};
    return isMonthRead(archive, month, ofPortal);
  });
}
