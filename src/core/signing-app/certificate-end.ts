/** The end of a certificate as the signing application prints it: "Dec 22 08:49:46 2028 GMT". */
const PRINTED = /^\s*([A-Za-z]{3})[a-z]*\s+(\d{1,2})\s+(\d{2}):(\d{2}):(\d{2})\s+(\d{4})\s+GMT\s*$/;
const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];

/** Milliseconds since the epoch; not-a-number for a text of another form. */
export function expiryMs(text: unknown): number {
  const [, name = '', day, hours, minutes, seconds, year] = PRINTED.exec(String(text ?? '')) ?? [];
  const month = MONTHS.indexOf(name.toLowerCase());
  if (month < 0) return Number.NaN;
  return Date.UTC(Number(year), month, Number(day), Number(hours), Number(minutes), Number(seconds));
}

/** "22 ديسمبر 2028"; an empty text when the end can't be read. */
export function formatExpiry(text: unknown): string {
  const end = expiryMs(text);
  if (Number.isNaN(end)) return '';
  const day = { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' } as const;
  return new Intl.DateTimeFormat('ar-EG-u-nu-latn', day).format(end);
}
