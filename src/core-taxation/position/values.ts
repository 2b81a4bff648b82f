import { asText } from '../../shared/text';
import { utcDate } from '../../tax-engine/periods';

/** The portal's dates and amounts. What can't be read gives null or 0; nothing here throws. */

const NO_DATES = ['', '00.00.0000', '0000-00-00', '00000000'];
const ODATA_DATE = /^\/Date\((-?\d+)(?:[+-]\d{4})?\)\/$/;

/** The day (YYYY-MM-DD, in UTC). Far years are how the portal writes "open end" and "never". */
export function parseSapDate(value: unknown): string | null {
  if (value === null || value === undefined || value === '') return null;
  if (typeof value !== 'string') return dayOfTime(value instanceof Date ? value.getTime() : Number(value));

  const text = value.trim();
  if (NO_DATES.includes(text)) return null;
  const [, day, month, year] = /^(\d{2})\.(\d{2})\.(\d{4})$/.exec(text) ?? [];
  if (year) return dayFrom(year, month!, day!);
  const [iso] = /^\d{4}-\d{2}-\d{2}/.exec(text) ?? [];
  if (iso) return isKnownYear(Number(iso.slice(0, 4))) ? iso : null;
  const [, time] = ODATA_DATE.exec(text) ?? [];
  return dayOfTime(time === undefined ? Date.parse(text) : Number(time));
}

function dayFrom(year: string, month: string, day: string): string | null {
  const inRange = (text: string, last: number) => Number(text) >= 1 && Number(text) <= last;
  const isDay = isKnownYear(Number(year)) && inRange(month, 12) && inRange(day, 31);
  return isDay ? `${year}-${month}-${day}` : null;
}

function dayOfTime(time: number): string | null {
  const date = new Date(time);
  return isKnownYear(date.getUTCFullYear()) ? utcDate(date) : null;
}

function isKnownYear(year: number): boolean {
  return year >= 1990 && year <= 2100;
}

/** The day's beginning in UTC. */
export function parseSapDateMs(value: unknown): number | null {
  const time = Date.parse(`${parseSapDate(value)}T00:00Z`);
  return Number.isNaN(time) ? null : time;
}

/** To the millisecond, so that two returns received on one day keep their order. */
export function parseSapRawMs(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  const [, time] = ODATA_DATE.exec(asText(value).trim()) ?? [];
  return time === undefined ? (parseSapDateMs(value) ?? 0) : Number(time);
}

/** An amount of a return's form: "950.51-", "1,200.00" or in Arabic-Indic digits. */
export function parseSapNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  const text = asText(value)
    .trim()
    .replace(/[٠-٩]/g, (digit) => String(digit.charCodeAt(0) - 0x660));
  const unsigned = text.endsWith('-') ? text.slice(0, -1) : text.replace(/^-/, '');
  const digits = unsigned.replace(/[,\s]/g, '');
  const number = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(digits) ? Number(digits) : 0;
  if (!Number.isFinite(number)) return 0;
  return unsigned === text ? number : -Math.abs(number) || 0;
}

/** Forms write days as YYYYMMDD, too. */
export function parseSapCompactDate(value: unknown): string {
  const [, year, month, day] = /^(\d{4})(\d{2})(\d{2})$/.exec(asText(value).trim()) ?? [];
  return (year && dayFrom(year, month!, day!)) || parseSapDate(value) || '';
}
