/**
 * Periods are texts that sort in time order: months 2025-03, quarters 2025-Q1, years 2025, dates 2025-03-14.
 */
export const AR_MONTHS = [
  'يناير',
  'فبراير',
  'مارس',
  'أبريل',
  'مايو',
  'يونيو',
  'يوليو',
  'أغسطس',
  'سبتمبر',
  'أكتوبر',
  'نوفمبر',
  'ديسمبر',
] as const;

export interface MonthEntry {
  key: string;
  /** Month and year, for example مارس 2025. */
  label: string;
  shortLabel: string;
}

/** A longer list comes from a mistyped year, and would freeze whoever paints it. */
const MOST_MONTHS = 180;

const MONTH_KEY = /^\d{4}-\d{2}$/;

/** Months since the year 0, or null for what is no month key. */
function monthNumber(key: string): number | null {
  return MONTH_KEY.test(key) ? Number(key.slice(0, 4)) * 12 + Number(key.slice(5)) - 1 : null;
}

function keyOfMonth(months: number): string {
  return ymPad(Math.floor(months / 12), (((months % 12) + 12) % 12) + 1);
}

/** The month key of a year and a month from 1 to 12. */
export function ymPad(year: number | string, month: number): string {
  return `${year}-${String(month).padStart(2, '0')}`;
}

/** The month that lies `months` after the date's own on the device's clock. */
export function shiftYmFrom(date: Date, months: number): string {
  return keyOfMonth(date.getFullYear() * 12 + date.getMonth() + months);
}

/** The month that lies `months` after the given one; empty for what is no month key. */
export function shiftYmStr(key: string, months: number): string {
  const start = monthNumber(key);
  return start === null ? '' : keyOfMonth(start + months);
}

/** Whole months from one month to another, negative when the second is earlier. */
export function monthsBetweenYm(from: string, to: string): number {
  const [start, end] = [monthNumber(from), monthNumber(to)];
  return start === null || end === null ? 0 : end - start;
}

/** The quarter of a text that begins with a year and a month; empty for any other. */
export function quarterOfDate(date: string): string {
  const [, year, month] = /^(\d{4})-(\d{2})/.exec(date) ?? [];
  return year ? `${year}-Q${Math.floor((Math.max(Number(month), 1) - 1) / 3) + 1}` : '';
}

/** Every month from one to the other in ascending order, whichever of them is the later one. */
export function enumerateMonths(from: string, to: string): MonthEntry[] {
  const [start, end] = [monthNumber(from), monthNumber(to)];
  if (start === null || end === null) return [];
  const length = Math.min(Math.abs(end - start) + 1, MOST_MONTHS);
  return Array.from({ length }, (_, index) => {
    const months = Math.min(start, end) + index;
    const shortLabel = AR_MONTHS[months % 12]!;
    return { key: keyOfMonth(months), label: `${shortLabel} ${Math.floor(months / 12)}`, shortLabel };
  });
}

/** The calendar date in UTC, which is the books' "today". */
export function todayUtc(): string {
  return new Date().toISOString().slice(0, 10);
}
