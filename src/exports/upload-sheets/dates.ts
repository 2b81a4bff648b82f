import { asText } from '../../shared/text';
import { sanitizeSapText } from './texts';

export type SapDateFormat = 'DD.MM.YYYY' | 'DD/MM/YYYY' | 'YYYYMMDD' | 'YYYY-MM-DD';

const CAIRO_HOURS = 2;
const HOUR = 3_600_000;

/** A date in the portal's format; a time of the tax portal counts as the day that it was in Cairo. */
export function formatSapDate(value: unknown, format: SapDateFormat = 'DD.MM.YYYY'): string {
  const text = asText(value).trim();
  const parts = dateParts(text);
  if (!parts) return sanitizeSapText(text, 16);
  const [year, month, day] = parts;
  if (format === 'DD/MM/YYYY') return `${day}/${month}/${year}`;
  if (format === 'YYYYMMDD') return `${year}${month}${day}`;
  if (format === 'YYYY-MM-DD') return `${year}-${month}-${day}`;
  return `${day}.${month}.${year}`;
}

/** The month YYYY-MM of a date in Cairo; empty for what is no date. */
export function extractCairoMonthKey(value: unknown): string {
  return /^\d{4}-\d{2}(?=-\d{2}$)/.exec(formatSapDate(value, 'YYYY-MM-DD'))?.[0] ?? '';
}

type DateParts = [year: string, month: string, day: string];

function dateParts(text: string): DateParts | null {
  const dayFirst = /^(\d{2})[./](\d{2})[./](\d{4})$/.exec(text);
  if (dayFirst) return dayFirst.slice(1).reverse() as DateParts;
  const together = /^(\d{4})(\d{2})(\d{2})$/.exec(text);
  if (together) return together.slice(1) as DateParts;
  if (text.includes('T') && /(Z|[+-]\d{2}:\d{2})$/.test(text)) {
    const time = Date.parse(text);
    if (!Number.isNaN(time)) return utcParts(time + CAIRO_HOURS * HOUR);
  }
  const written = /^(\d{4})-(\d{2})-(\d{2})/.exec(text);
  if (written) return written.slice(1) as DateParts;
  const time = Date.parse(text);
  return Number.isNaN(time) ? null : utcParts(time);
}

function utcParts(time: number): DateParts {
  return new Date(time).toISOString().slice(0, 10).split('-') as DateParts;
}
