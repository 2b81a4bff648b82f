import { utcDate } from '../../tax-engine/periods';
import { daysDiffFromToday } from './periods';

interface Read {
  syncedAt: number;
}

/** In a month returns fall due, and the tax office can claim what no earlier reading knows of. */
const TRUSTED_DAYS = 30;

/** Whole days since the portal was read. */
export function daysSinceReading({ syncedAt }: Read, now: Date): number {
  return Math.max(-(daysDiffFromToday(utcDate(new Date(syncedAt)), now) ?? 0), 0);
}

/** Whether nobody can say any more that all is well. */
export function isOutdated(snapshot: Read, now: Date): boolean {
  return daysSinceReading(snapshot, now) > TRUSTED_DAYS;
}
