import { monthsOfQuarter, utcDate } from '../../../tax-engine/periods';

/** What is said of a return that is neither filed nor late; its period is a month, a quarter or a year. */
export function openReturnText(period: string): string {
  const last = period.includes('Q') ? monthsOfQuarter(period)[2] : `${period}-12`.slice(0, 7);
  return last < utcDate().slice(0, 7) ? 'لم يُقدَّم بعد' : 'محسوب حتى اليوم';
}
