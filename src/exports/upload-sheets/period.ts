import { isMonthKey, quarterOfDate } from '../../tax-engine/periods';

/** Whether a month YYYY-MM lies in a period, YYYY-MM or YYYY-Qn; what is not known does. */
export function inTargetPeriod(month: string, period: string): boolean {
  if (!month || !period) return true;
  if (isMonthKey(period)) return month === period;
  return !/^\d{4}-Q[1-4]$/.test(period) || quarterOfDate(month) === period;
}
