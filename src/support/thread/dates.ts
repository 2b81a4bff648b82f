/*
 * Checks the account server's UTC time strings and words them in Arabic with Latin digits, in the
 * time zone of the device. A string goes through timeOf once, when an answer is parsed; the
 * formatters then take that result, and turn null into an empty string.
 */
import { ago } from '../../shared/ago';

const format = (parts: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat('ar-EG-u-nu-latn', parts);
const DAY = format({ day: 'numeric', month: 'long' });
const DAY_OF_YEAR = format({ day: 'numeric', month: 'long', year: 'numeric' });
const CLOCK = format({ hour: 'numeric', minute: '2-digit' });

const MINUTE_MS = 60_000;

/** The account server's times have one form; anything else is none. */
export function timeOf(value: unknown): string | null {
  // The pattern already refuses milliseconds and hour 24. It lets month 13 through, which
  // Date.parse then turns into NaN.
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\dT(?:[01]\d|2[0-3]):\d\d:\d\dZ$/.test(value)) return null;
  return Number.isNaN(Date.parse(value)) ? null : value;
}

export function timeText(at: number): string {
  // The milliseconds are cut because timeOf takes none: 10:00:00.000Z becomes 10:00:00Z.
  return new Date(at).toISOString().replace(/\.\d+/, '');
}

export function formatDay(time: string | null): string {
  return time ? DAY.format(new Date(time)) : '';
}

export function formatStamp(time: string | null): string {
  return time ? `${formatDay(time)}, ${CLOCK.format(new Date(time))}` : '';
}

export function relativeWhen(time: string | null, now: number): string {
  if (!time) return '';
  const then = new Date(time);
  // A time ahead of this clock gives a negative number, and so reads as just now.
  const minutes = Math.floor((now - then.getTime()) / MINUTE_MS);
  if (minutes < 1) return 'دلوقتي';
  if (minutes < 60) return ago(minutes, 'minute');
  const today = new Date(now);
  const isOn = (day: Date) => then.toDateString() === day.toDateString();
  if (isOn(today)) return ago(Math.floor(minutes / 60), 'hour');
  // Calendar days count here, not 24 hours: 23:50 seen at noon is yesterday. Day 0 of a month
  // rolls back to the last day of the month before.
  if (isOn(new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1))) return 'امبارح';
  return (then.getFullYear() === today.getFullYear() ? DAY : DAY_OF_YEAR).format(then);
}
