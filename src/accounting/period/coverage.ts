import { isMonthRead, type MonthReadings } from '../../archive/month-readings';
import { utcDate } from '../../tax-engine/periods';
import type { Outline } from '../thread/outline';
import { monthsOfReturn } from './periods';

/** Whether a return has all its documents of the portal: its period may be under way, or not read whole since. */
export type Coverage = 'under way' | 'partial' | 'whole';

interface Known {
  outline: Pick<Outline, 'months'>;
  /** When the portal's documents were last read, and each month of them whole. */
  syncedAt: number;
  readings: MonthReadings;
}

export function coverageOf(period: string, { outline, ...archive }: Known, now = new Date()): Coverage {
  const months = monthsOfReturn(period);
  if (months.at(-1)! >= utcDate(now).slice(0, 7)) return 'under way';
  const isWhole = (month: string) => {
    const { ofPortal = 0, lacking = 0 } = outline.months.find(({ key }) => key === month) ?? {};
    return lacking === 0 && isMonthRead(archive, month, ofPortal);
  };
  return months.every(isWhole) ? 'whole' : 'partial';
}
