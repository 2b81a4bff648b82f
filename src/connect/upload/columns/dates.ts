import { rightTime } from '../../../shared/right-time';
import { westernDigits } from '../../../shared/typed-figure';
import { DAYS_TO_1904, dayOf } from '../../reader/cell-text';

/** Reads a date as ISO 8601 in UTC; null for what can't be read. */
export type DateReader = (cell: string) => string | null;

const TIME = String.raw`(?:[T ,]+(\d{1,2}):(\d{2})(?::(\d{2})(?:\.\d+)?)?\s*(Z|[+-]\d{2}:?\d{2})?)?$`;
const ISO = new RegExp(String.raw`^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})${TIME}`);
const YEAR_LAST = new RegExp(String.raw`^(\d{1,2})[-/.](\d{1,2})[-/.](\d{4})${TIME}`);

/**
 * How to read the dates of a column. Its clear dates tell whether the day or the month comes first, or else the
 * likelier days do. Where that stays open, only clear dates can be read.
 */
export function dateReader(column: readonly string[], is1904 = false, now = rightTime()): DateReader {
  const written = column.map((cell) => YEAR_LAST.exec(plain(cell))).filter((found) => found !== null);
  const clear = written.map(clearOrder).filter(Boolean);
  const dayFirst = written.map(([, day, month, year]) => dayText(year, month, day));
  const usual =
    new Set(clear).size > 1 ? null : (clear[0] ?? likelierOrder(dayFirst, dayFirst.map(exchanged), now));
  return (cell) => {
    const text = plain(cell);
    if (/^\d{4,5}(?:\.\d+)?$/.test(text)) return sheetDate(Number(text) + (is1904 ? DAYS_TO_1904 : 0));
    const iso = ISO.exec(text);
    if (iso) return dateOf(iso[1], iso[2], iso[3], iso.slice(4));
    const found = YEAR_LAST.exec(text);
    const first = clearOrder(found) ?? (found?.[1] === found?.[2] ? 'day' : usual);
    if (!found || !first) return null;
    const [, a, b, year, ...time] = found;
    return first === 'day' ? dateOf(year, b, a, time) : dateOf(year, a, b, time);
  };
}

/** Whether all of them are dates, in whichever order. */
export function areDates(cells: readonly string[]): boolean {
  const read = dateReader([]);
  return cells.every((cell) => read(cell) !== null);
}

/** A day as a workbook has it. */
interface OwnDay {
  /** "2026-12-05" */
  day: string;
  /** One of the workbook's own dates, whose month is no word. */
  isInFigures: boolean;
}

/**
 * Whether a program with American settings may have taken the days of a workbook for months: it makes a date of
 * "1/12/2026" alone, and leaves "13/12/2026" a text.
 */
export function mayBeExchanged(days: readonly OwnDay[], now = rightTime()): boolean {
  const own = days.filter(({ isInFigures }) => isInFigures);
  if (own.length === 0 || own.some(({ day }) => Number(day.slice(8)) > 12)) return false;
  const asWritten = days.map(({ day }) => day);
  const others = days.map(({ day, isInFigures }) => (isInFigures ? exchanged(day) : day));
  const isMixed = days.some(({ day, isInFigures }) => !isInFigures && Number(day.slice(8)) > 12);
  return (
    likelierOrder(asWritten, others, now) !== 'day' ||
    (isMixed && monthsOf(others).size < monthsOf(asWritten).size)
  );
}

/** "2026-01-12" for "2026-12-01". */
export function exchanged(day: string): string {
  return Number(day.slice(8)) > 12 ? day : `${day.slice(0, 4)}-${day.slice(8)}-${day.slice(5, 7)}`;
}

/** Of days read in both orders; null for one day of several months that may as well be days of one month. */
function likelierOrder(
  dayFirst: readonly string[],
  monthFirst: readonly string[],
  now: number,
): 'day' | 'month' | null {
  const [today, monthAgo] = [cairoDay(now), cairoDay(now - 31 * DAY_MS)];
  const isRecent = (day: string) => day <= today && day >= monthAgo;
  const isOfNow = dayFirst.every(isRecent);
  if (isOfNow !== monthFirst.every(isRecent)) return isOfNow ? 'day' : 'month';
  return monthsOf(monthFirst).size === 1 && monthsOf(dayFirst).size > 1 ? null : 'day';
}

function monthsOf(days: readonly string[]): ReadonlySet<string> {
  return new Set(days.map((day) => day.slice(0, 7)));
}

function dayText(year = '', month = '', day = ''): string {
  return `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
}

/** What comes first in a date that can be read in one way alone. */
function clearOrder(found: RegExpExecArray | null): 'day' | 'month' | null {
  const [first, second] = [Number(found?.[1]), Number(found?.[2])];
  if (first > 12 && second <= 12) return 'day';
  return second > 12 && first <= 12 ? 'month' : null;
}

function plain(cell: string): string {
  const text = westernDigits(cell)
    .trim()
    .replace(/^(20\d\d)(\d\d)(\d\d)$/, '$1-$2-$3');
  return withMonthNumber(text).replace(HALF_DAY, (_, hour, rest, half) => {
    const isAfternoon = /^(?:pm|م)$/i.test(half);
    return `${(Number(hour) % 12) + (isAfternoon ? 12 : 0)}${rest}`;
  });
}

const HALF_DAY = /\b(0?[1-9]|1[0-2])(:\d{2}(?::\d{2})?)\s*(am|pm|ص|م)$/i;

const MONTHS = [
  ...['january', 'february', 'march', 'april', 'may', 'june', 'july', 'august', 'september', 'october'],
  ...['november', 'december', 'يناير', 'فبراير', 'مارس', 'ابريل', 'مايو', 'يونيو', 'يوليو', 'اغسطس'],
  ...['سبتمبر', 'اكتوبر', 'نوفمبر', 'ديسمبر'],
];
const NAMED = /^(\d{1,2})[-/. ]+(\p{L}{3,})[-/., ]+(\d{4}|\d{2})(?= |$)/u;
const MONTH_FIRST = /^(\p{L}{3,})[. ]+(\d{1,2}),? +(\d{4})(?= |$)/u;

/** "2-Dec-26", "2 ديسمبر 2026" and "Dec 2, 2026" leave no doubt. */
function withMonthNumber(text: string): string {
  const write = (whole: string, day: string, name: string, year: string) => {
    const known = name.toLowerCase().replace(/[أإ]/g, 'ا');
    const month = (MONTHS.findIndex((month) => month.startsWith(known)) % 12) + 1;
    return month > 0 ? `${year.padStart(4, '20')}-${month}-${day}` : whole;
  };
  return text
    .replace(NAMED, write)
    .replace(MONTH_FIRST, (whole, name, day, year) => write(whole, day, name, year));
}

function dateOf(
  year: string | undefined,
  month: string | undefined,
  day: string | undefined,
  [hour = '0', minute = '0', second = '0', zone]: (string | undefined)[],
): string | null {
  const wall = Date.UTC(
    Number(year),
    Number(month) - 1,
    Number(day),
    Number(hour),
    Number(minute),
    Number(second),
  );
  // 31 February would come out as a day of March, and 1448 is a year of the Hijri calendar.
  const isDay = new Date(wall).getUTCDate() === Number(day) && Number(month) <= 12 && Number(hour) <= 23;
  if (!isDay || !isYearOfInvoices(Number(year))) return null;
  return isoText(zone ? wall - offsetOf(zone) : fromWall(wall));
}

function sheetDate(days: number): string | null {
  const day = dayOf(days);
  return isYearOfInvoices(Number.parseInt(day, 10))
    ? isoText(fromWall(Date.parse(`${day.replace(' ', 'T')}Z`)))
    : null;
}

function isYearOfInvoices(year: number): boolean {
  return year >= 2000 && year < 2100;
}

const DAY_MS = 86_400_000;
const CAIRO = new Intl.DateTimeFormat('en-US', { timeZone: 'Africa/Cairo', timeZoneName: 'longOffset' });

/**
 * Clocks in the owner's files show Cairo's time; read as UTC they would lie in the future. Midnight stands for
 * the day alone, which is the same day in both.
 */
function fromWall(wall: number): number {
  if (wall % DAY_MS === 0) return wall;
  const name = CAIRO.formatToParts(wall).find(({ type }) => type === 'timeZoneName')?.value ?? '';
  return wall - offsetOf(name.replace('GMT', ''));
}

const CAIRO_DAY = new Intl.DateTimeFormat('sv', { timeZone: 'Africa/Cairo' });

/** The day that clocks in Cairo showed. */
export function cairoDay(time: string | number): string {
  // Midnight in Greenwich is two or three hours later there.
  if (typeof time === 'string' && time.endsWith('T00:00:00Z')) return time.slice(0, 10);
  return CAIRO_DAY.format(new Date(time));
}

/** A day without a time begins before its invoices were written. */
export function isInFuture(date: string, now = rightTime()): boolean {
  if (!date) return false;
  return date.endsWith('T00:00:00Z') ? cairoDay(date) > cairoDay(now) : Date.parse(date) > now;
}

/** "+02:00" in milliseconds. */
function offsetOf(zone: string): number {
  const [, sign, hours, minutes] = /^([+-])(\d{2}):?(\d{2})$/.exec(zone) ?? [];
  return (sign === '-' ? -1 : 1) * (Number(hours ?? 0) * 60 + Number(minutes ?? 0)) * 60_000;
}

function isoText(time: number): string {
  return `${new Date(time).toISOString().slice(0, 19)}Z`;
}
