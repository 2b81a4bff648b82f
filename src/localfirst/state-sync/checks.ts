import { type Fields, isFields } from '../../shared/records';

/** Readers of one field. A field that breaks its rule makes the whole value invalid. */

export const MS_MAX = 4_102_444_800_000;

export class InvalidValue extends Error {}

const isMissing = (value: unknown) => value === undefined || value === null;

/** Not empty, of at most so many bytes, without control characters. */
export function text(value: unknown, maxBytes: number, pattern?: RegExp): string {
  const isText = typeof value === 'string' && value !== '';
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to refuse
  if (!isText || /[\u0000-\u001f\u007f]/.test(value)) throw new InvalidValue();
  if (new TextEncoder().encode(value).length > maxBytes) throw new InvalidValue();
  if (pattern && !pattern.test(value)) throw new InvalidValue();
  return value;
}

/** The field as a member to spread; nothing where it is missing or empty. */
export function optionalText(from: Fields, name: string, maxBytes: number, pattern?: RegExp): Fields {
  const value = from[name];
  return isMissing(value) || value === '' ? {} : { [name]: text(value, maxBytes, pattern) };
}

export function whole(value: unknown, from: number, to: number): number {
  if (!Number.isInteger(value) || Number(value) < from || Number(value) > to) throw new InvalidValue();
  return Number(value);
}

export function wholeOr(missing: number, value: unknown, from: number, to: number): number {
  return isMissing(value) ? missing : whole(value, from, to);
}

/** Milliseconds since the epoch; a missing time counts as 0. */
export function time(value: unknown): number {
  return wholeOr(0, value, 0, MS_MAX);
}

export function flag(value: unknown): boolean {
  return Boolean(value) && value !== '0';
}

const DEEPEST = 8;

/** A copy that every device can write out in the same way. */
function cleanClone(value: unknown, depth = 0): unknown {
  if (depth > DEEPEST) return null;
  if (typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (Array.isArray(value))
    return value.filter((element) => element !== undefined).map((element) => cleanClone(element, depth + 1));
  return isFields(value) ? cleanFields(value, depth) : null;
}

export function cleanFields(value: Fields, depth = 0): Fields {
  const members = Object.entries(value).filter(
    ([, member]) => member !== undefined && typeof member !== 'function',
  );
  return Object.fromEntries(members.map(([name, member]) => [name, cleanClone(member, depth + 1)]));
}
