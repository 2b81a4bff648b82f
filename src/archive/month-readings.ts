/** For each month (YYYY-MM) when the last reading began that gave all of it; 0 while none did. */
export type MonthReadings = Readonly<Record<string, number>>;

/** The later reading of each month. */
export function latestReadings(one: MonthReadings = {}, other: MonthReadings = {}): MonthReadings {
  const latest: Record<string, number> = { ...one };
  for (const [month, at] of Object.entries(other)) latest[month] = Math.max(at, latest[month] ?? 0);
  return latest;
}
