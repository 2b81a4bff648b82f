/**
 * Periods are texts that sort in time order: months 2025-03, quarters 2025-Q1, years 2025, dates 2025-03-14.
 */
const AR_MONTHS = [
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

/** The three months of a quarter's key. */
export function monthsOfQuarter(key: string): [first: string, second: string, last: string] {
  const last = Number(key.at(-1)) * 3;
  const month = (number: number) => ymPad(key.slice(0, 4), number);
  return [month(last - 2), month(last - 1), month(last)];
}

/** Every month from one to the other in ascending order, whichever of them is the later one. */
export function enumerateMonths(from: string, to: string): MonthEntry[] {
  const [start, end] = [monthNumber(from), monthNumber(to)];
  if (start === null || end === null) return [];
  const length = Math.min(Math.abs(end - start) + 1, MOST_MONTHS);
  return Array.from({ length }, (_, index) => {
    const key = keyOfMonth(Math.min(start, end) + index);
    return { key, label: monthLabel(key), shortLabel: monthName(key) };
  });
}

function monthName(key: string): string {
  return AR_MONTHS[Number(key.slice(5)) - 1] ?? '';
}

/** A month's name and year, for example مارس 2025. */
export function monthLabel(key: string): string {
  return `${monthName(key)} ${key.slice(0, 4)}`;
}

const AR_QUARTERS = ['الربع الأول', 'الربع الثاني', 'الربع الثالث', 'الربع الرابع'];

/** A quarter's name and year, for example الربع الأول 2025. */
export function quarterLabel(key: string): string {
  return `${AR_QUARTERS[Number(key.at(-1)) - 1] ?? key.slice(5)} ${key.slice(0, 4)}`;
}

/** The given time, or the present one when there is none. */
export function timeOr(now: unknown): Date {
  return now instanceof Date && !Number.isNaN(now.getTime()) ? now : new Date();
}

/** The calendar date in UTC, which is the books' "today". */
export function utcDate(now: Date = new Date()): string {
  return now.toISOString().slice(0, 10);
}

export function isMonthKey(value: unknown): value is string {
  return typeof value === 'string' && MONTH_KEY.test(value);
}

/** The date of a day in a month, or of the month's last day when it is shorter. */
export function dayInMonth(monthKey: string, day: number): string {
  const lastDay = new Date(Date.UTC(Number(monthKey.slice(0, 4)), Number(monthKey.slice(5)), 0)).getUTCDate();
  return ymPad(monthKey, Math.min(Math.max(day, 1), lastDay));
}
