import { asText } from './text';

/** Readers for data from outside: portal, server, native host, files, records of older versions. */
export type Fields = Record<string, unknown>;

export function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The value as a record of unknown fields; an empty one for anything else. */
export function fieldsOf(value: unknown): Fields {
  return isFields(value) ? value : {};
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function numberOf(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

/** A number, also one that is written as text. */
export function figureOf(value: unknown): number | null {
  const text = asText(value).trim();
  return text === '' ? null : numberOf(Number(text));
}

/** The value as a list of unknown elements; an empty one for anything else. */
export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
