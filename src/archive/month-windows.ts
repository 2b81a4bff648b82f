import { dayInMonth, ymPad } from '../tax-engine/periods';

/** One month of a sync from the first to the last second in UTC. */
export interface MonthWindow {
  monthKey: string;
  fromDate: string;
  toDate: string;
  fromIso: string;
  toIso: string;
}

const MOST_MONTHS = 120;

interface YearMonth {
  year: number;
  month: number;
}

/** The months from one to the other, the newest first; none after the present one unless `clampToToday` is false. */
export function buildMonthWindows(
  from: unknown,
  to: unknown,
  { now = new Date(), clampToToday = true }: { now?: Date; clampToToday?: boolean } = {},
): MonthWindow[] {
  const present = { year: now.getUTCFullYear(), month: now.getUTCMonth() + 1 };
  const numbers = [parseYm(from, { ...present, month: 1 }), parseYm(to, present)].map(monthNumber);
  const today = monthNumber(present);
  if (clampToToday) numbers[1] = Math.min(numbers[1]!, today);
  const [first, last] = [Math.min(...numbers), Math.max(...numbers)];
  const count = Math.min(last - first + 1, MOST_MONTHS);
  return Array.from({ length: count }, (_, index) => {
    const number = last - index;
    const day = clampToToday && number === today ? now.getUTCDate() : 31;
    return monthWindow(ymPad(Math.floor(number / 12), (number % 12) + 1), day);
  });
}

/** A month up to the given day. */
export function monthWindow(monthKey: string, lastDay = 31): MonthWindow {
  const [fromDate, toDate] = [ymPad(monthKey, 1), dayInMonth(monthKey, lastDay)];
  return { monthKey, fromDate, toDate, fromIso: `${fromDate}T00:00:00Z`, toIso: `${toDate}T23:59:59Z` };
}

const monthNumber = ({ year, month }: YearMonth) => year * 12 + month - 1;

/** The year and month that a text begins with, within the years that the portal can know. */
function parseYm(text: unknown, fallback: YearMonth): YearMonth {
  const found = /^(\d{4})-(\d{2})/.exec(String(text ?? '').trim());
  if (!found) return fallback;
  const bounded = (value: number, lowest: number, highest: number) =>
    Math.min(Math.max(value, lowest), highest);
  return {
    year: bounded(Number(found[1]) || fallback.year, 2020, 2099),
    month: bounded(Number(found[2]) || fallback.month, 1, 12),
  };
}
