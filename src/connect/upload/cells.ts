import { westernDigits } from '../../shared/typed-figure';
import { normalizeTaxRate } from '../reader/tax-rate';

/** Readers of cells as spreadsheets and people write them; null for what can't be read. */

/**
 * "62.5", "٦٢٫٥", "1,234.50" and a workbook's "1.5E-2". A comma alone may mean thousands or a fraction, so it
 * isn't guessed.
 */
export function figureIn(cell: string): number | null {
  const given = westernDigits(cell).trim();
  const text = /^[+-]?\d{1,3}(?:,\d{3})+\.\d+$/.test(given) ? given.replaceAll(',', '') : given;
  return /^[+-]?(?:\d+\.?\d*|\.\d+)(?:E[+-]?\d+)?$/i.test(text) ? finite(Number(text)) : null;
}

function finite(figure: number): number | null {
  return Number.isFinite(figure) ? figure : null;
}

/** Percent. Words such as "exempt" are 0; a cell formatted as percent holds 0.14 and is not read as 14. */
export function taxRateIn(cell: string): number | null {
  const text = westernDigits(cell).replace('٪', '%');
  const rate = Number(normalizeTaxRate(text));
  const misread = rate === 0 && /[1-9]/.test(text);
  return misread || rate < 0 || (rate > 0 && rate < 1) || rate > 100 ? null : rate;
}

const DAY_MS = 86_400_000;
/** Day 0 of spreadsheets, by their count of days. */
const SHEET_EPOCH = Date.UTC(1899, 11, 30);

/** A date as ISO, day first or as a workbook's count of days; ISO 8601 in UTC. */
export function dateIn(cell: string): string | null {
  const text = westernDigits(cell).trim();
  if (/^\d{4,5}(?:\.\d+)?$/.test(text)) return sheetDate(Number(text));
  const time = String.raw`(?:[T ,]+(\d{1,2}):(\d{2})(?::(\d{2})(?:\.\d+)?)?\s*(Z|[+-]\d{2}:?\d{2})?)?$`;
  const iso = new RegExp(String.raw`^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})${time}`).exec(text);
  const dayFirst = new RegExp(String.raw`^(\d{1,2})[-/.](\d{1,2})[-/.](\d{4})${time}`).exec(text);
  if (!iso && !dayFirst) return null;
  const [, first, month, last, hour, minute, second = '0', zone] = (iso ?? dayFirst)!;
  const [year, day] = iso ? [first, last] : [last, first];
  const wall = Date.UTC(
    Number(year),
    Number(month) - 1,
    Number(day),
    Number(hour ?? 0),
    Number(minute ?? 0),
    Number(second),
  );
  // 31 February would come out as a day of March.
  if (new Date(wall).getUTCDate() !== Number(day) || Number(month) > 12 || Number(hour ?? 0) > 23)
    return null;
  if (zone) return isoText(wall - offsetOf(zone));
  return isoText(hour === undefined ? wall : inCairo(wall));
}

function sheetDate(days: number): string | null {
  // From 2000 to 2099: any other number is no date of an invoice.
  if (days < 36_526 || days >= 73_051) return null;
  const wall = SHEET_EPOCH + Math.round(days * 86_400) * 1000;
  return isoText(wall % DAY_MS === 0 ? wall : inCairo(wall));
}

const CAIRO = new Intl.DateTimeFormat('en-US', { timeZone: 'Africa/Cairo', timeZoneName: 'longOffset' });

/** Clocks in the owner's files show Cairo's time; read as UTC they would lie in the future. */
function inCairo(wall: number): number {
  const name = CAIRO.formatToParts(wall).find(({ type }) => type === 'timeZoneName')?.value ?? '';
  return wall - offsetOf(name.replace('GMT', ''));
}

/** "+02:00" in milliseconds. */
function offsetOf(zone: string): number {
  const [, sign, hours, minutes] = /^([+-])(\d{2}):?(\d{2})$/.exec(zone) ?? [];
  return (sign === '-' ? -1 : 1) * (Number(hours ?? 0) * 60 + Number(minutes ?? 0)) * 60_000;
}

function isoText(time: number): string {
  return `${new Date(time).toISOString().slice(0, 19)}Z`;
}

const POUNDS = ['', 'egp', 'le', 'l.e', 'l.e.', 'ج.م', 'ج.م.', 'جم', 'جنيه', 'جنيه مصري'];

export function isPounds(cell: string): boolean {
  return POUNDS.includes(cell.trim().toLowerCase());
}

const EGYPT = ['', 'eg', 'egypt', 'مصر', 'جمهورية مصر العربية'];

/** The two letters of a country. */
export function countryIn(cell: string): string | null {
  const text = cell.trim();
  if (EGYPT.includes(text.toLowerCase())) return 'EG';
  return /^[a-z]{2}$/i.test(text) ? text.toUpperCase() : null;
}
