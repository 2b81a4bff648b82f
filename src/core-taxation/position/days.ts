import { counted, DAYS, DAYS_AFTER } from '../../shared/arabic-count';

/** How long a deadline still is. */
export function timeLeft(days: number): string {
  return days > 0 ? `متبقي ${counted(days, DAYS)}` : 'آخر موعد اليوم';
}

export function lateBy(days: number): string {
  return days > 0 ? `متأخر بـ ${counted(days, DAYS_AFTER)}` : 'متأخر';
}
