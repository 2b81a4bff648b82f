import { isFields, listOf } from '../shared/records';
import { asText } from '../shared/text';

/** A text of a record that may hold none there. */
export function trimmed(value: unknown): string {
  return asText(value).trim();
}

/** The first of the values that was filled in. */
export function firstGiven(...values: unknown[]): unknown {
  return values.find((value) => value !== undefined && value !== null && value !== '');
}

/** The date that a text begins with; empty for any other text. */
export function dateOf(value: unknown): string {
  return /^\d{4}-\d{2}-\d{2}/.exec(trimmed(value))?.[0] ?? '';
}

/** The records of a list, without entries that are none; nothing when there is no list. */
export function recordsOf<T extends object>(list: readonly T[] | null | undefined): readonly T[] {
  return listOf(list).filter(isFields) as unknown as readonly T[];
}

/** Orders texts by their characters' codes, as dates and period keys need it. */
export function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
