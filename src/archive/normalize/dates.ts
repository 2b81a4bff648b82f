import { textIn } from './lookup';

/** A time in any form that the portal gives, as text that begins with YYYY-MM-DD; odd texts stay as they are. */
export function normalizeIsoDate(value: unknown): string {
  if (typeof value === 'number') return isoOf(value > 1e12 ? value : value * 1000);
  const text = textIn(value);
  if (/^\d{4}-\d{2}-\d{2}/.test(text)) return text;
  const yearFirst = /^(\d{4})[/.](\d{1,2})[/.](\d{1,2})(.*)$/s.exec(text);
  if (yearFirst) {
    const [, year, month, day, rest] = yearFirst;
    return `${year}-${twoDigits(month!)}-${twoDigits(day!)}${rest}`;
  }
  const dayFirst = /^(\d{1,2})[/.](\d{1,2})[/.](\d{4})/.exec(text);
  if (dayFirst) {
    const [, day, month, year] = dayFirst;
    return `${year}-${twoDigits(month!)}-${twoDigits(day!)}T00:00:00Z`;
  }
  return (text && isoOf(Date.parse(text))) || text;
}

function isoOf(time: number): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}

const twoDigits = (text: string) => text.padStart(2, '0');

/** YYYY-MM of a text that begins so, else nothing. */
export function monthKeyOf(date: string): string {
  return /^\d{4}-\d{2}/.exec(date)?.[0] ?? '';
}
