import { type Fields, isFields } from '../../shared/records';
import { asText } from '../../shared/text';

/** The portal spells the names of its fields now one way, now another. */
const lowered = new WeakMap<Fields, Map<string, unknown>>();

const isUsable = (value: unknown) => value !== undefined && value !== null && value !== '';

/** The first of the names that holds something: first as they are written, then in any letter case. */
export function ciGet(source: unknown, names: readonly string[]): unknown {
  if (!isFields(source)) return undefined;
  const exact = names.find((name) => isUsable(source[name]));
  if (exact !== undefined) return source[exact];
  let fields = lowered.get(source);
  if (!fields) {
    fields = new Map(Object.entries(source).map(([name, value]) => [name.toLowerCase(), value]));
    lowered.set(source, fields);
  }
  return names.map((name) => fields.get(name.toLowerCase())).find(isUsable);
}

/** Goes through the sources one after another, each with its own names. */
export function firstIn(...sources: readonly (readonly [source: unknown, ...names: string[]])[]): unknown {
  for (const [source, ...names] of sources) {
    const value = ciGet(source, names);
    if (isUsable(value)) return value;
  }
  return undefined;
}

/** Not-a-number for what holds no figure. */
export function parseNum(value: unknown): number {
  if (isFields(value)) return parseNum(value.amount ?? value.value);
  const text = asText(value).trim().replaceAll(',', '');
  const number = text === '' ? Number.NaN : Number(text);
  return Number.isFinite(number) ? number : Number.NaN;
}

/** The first of the values that reads as a figure, else not-a-number. */
export function firstNum(values: readonly unknown[]): number {
  return values.map(parseNum).find((number) => !Number.isNaN(number)) ?? Number.NaN;
}

export const textIn = (value: unknown): string => asText(value).trim();

/** Whole piastres, rounding the value as it is stored, as the portal's own figures come. */
export const piastres = (value: number): number => Number(value.toFixed(2)) || 0;
