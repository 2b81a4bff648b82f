import { ago } from '../shared/ago';
import { type CountedNoun, counted } from '../shared/arabic-count';
import { parseTime } from '../shared/server-time';

const LONG_DATE = new Intl.DateTimeFormat('ar-EG-u-nu-latn', {
  day: 'numeric',
  month: 'long',
  year: 'numeric',
  timeZone: 'UTC',
});

export function longDate(value: unknown): string {
  const time = parseTime(value);
  return Number.isNaN(time) ? '' : LONG_DATE.format(time);
}

/** How long ago a server's time was; a clock that is behind makes it "just now". */
export function relTime(value: unknown, now = Date.now()): string {
  const time = parseTime(value);
  if (Number.isNaN(time)) return '';
  const minutes = Math.floor(Math.max(0, now - time) / 60_000);
  if (minutes < 1) return 'من لحظات';
  if (minutes < 60) return ago(minutes, 'minute');
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? ago(hours, 'hour') : ago(Math.floor(hours / 24), 'day');
}

const NUMBER = new Intl.NumberFormat('en-US');

/** A count from a server with its thousands grouped. */
export function formatNum(value: unknown): string {
  const number = value === undefined ? Number.NaN : Number(value);
  return Number.isFinite(number) ? NUMBER.format(number) : '—';
}

/** The same with what it counts. */
export function formatCount(value: unknown, noun: CountedNoun): string {
  return formatNum(value) === '—' ? `— ${noun[3]}` : counted(Number(value), noun);
}
