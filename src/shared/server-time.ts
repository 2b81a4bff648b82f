import { asText } from './text';

/** A server's time in milliseconds, NaN without one: a number is seconds or milliseconds, a time without a zone is UTC. */
export function parseTime(value: unknown): number {
  const text = asText(value).trim();
  if (/^\d+(?:\.\d+)?$/.test(text)) return Number(text) * (Number(text) < 1e11 ? 1000 : 1);
  const zoned = /(?:Z|[+-]\d{2}:?\d{2})$/.test(text);
  return Date.parse(text.replace(' ', 'T') + (zoned ? '' : 'Z'));
}
