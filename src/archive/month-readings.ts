import { shiftYmStr } from '../tax-engine/periods';

/** For each month (YYYY-MM) when the last reading began that gave all of it; 0 while none did. */
export type MonthReadings = Readonly<Record<string, number>>;

/** The later reading of each month. */
export function latestReadings(one: MonthReadings = {}, other: MonthReadings = {}): MonthReadings {
  const latest: Record<string, number> = { ...one };
  for (const [month, at] of Object.entries(other)) latest[month] = Math.max(at, latest[month] ?? 0);
  return latest;
}

/**
 * Whether the archive has all of a month that is over, as far as the portal knew it. A reading from before the
 * month's end says nothing of the rest. Earlier versions noted none: there the month's documents speak.
 */
export function isMonthRead(
  { readings, syncedAt }: { readings: MonthReadings; syncedAt: number },
  month: string,
  documents: number,
): boolean {
  const end = Date.parse(`${shiftYmStr(month, 1)}-01`);
  return (readings[month] ?? (documents > 0 ? syncedAt : 0)) >= end;
}
