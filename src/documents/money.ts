/**
 * Amounts, quantities, rates and exchange rates are whole numbers of 0.00001, without a size limit.
 * No binary fraction takes part between the first character read and the last one written.
 */
export type Scaled = bigint;

export const SCALE = 100_000n;
const PLACES = 5;

/** A figure inside a document that is being built. */
export interface Money {
  e5: Scaled;
}

/** How a figure may come in: a decimal text, a plain number or money; nothing reads as 0. */
export type Numeric = string | number | Money | null | undefined;

/** The same record with plain numbers in place of money. */
export type Plain<T> = T extends Money
  ? number
  : T extends readonly (infer E)[]
    ? Plain<E>[]
    : T extends object
      ? { [K in keyof T]: Plain<T[K]> }
      : T;

export function money(e5: Scaled): Money {
  return { e5 };
}

function isMoney(value: unknown): value is Money {
  return typeof value === 'object' && value !== null && typeof (value as Partial<Money>).e5 === 'bigint';
}

/** Raises "bad amount" for what is no plain decimal number. Digits after the sixth place are ignored. */
export function parseScaled(value: unknown): Scaled {
  if (isMoney(value)) return value.e5;
  if (value === undefined || value === null) return 0n;
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : 'unreadable';
  const parts = /^([+-]?)([0-9]*)(?:\.([0-9]*))?$/.exec(text);
  if (!parts) throw new Error('bad amount');
  const [, sign, whole = '', fraction = ''] = parts;
  const units = BigInt(whole + fraction.slice(0, PLACES).padEnd(PLACES, '0'));
  const magnitude = (fraction[PLACES] ?? '0') >= '5' ? units + 1n : units;
  return sign === '-' ? -magnitude : magnitude;
}

/** The figure, or null when the value holds none that can be read. */
export function toScaledOrNull(value: unknown): Scaled | null {
  if (value === undefined || value === null) return null;
  try {
    return parseScaled(value);
  } catch {
    return null;
  }
}

/** The shortest decimal text: 1.5, not 1.50000. */
export function encodeText(e5: Scaled): string {
  const magnitude = e5 < 0n ? -e5 : e5;
  const fraction = String(magnitude % SCALE)
    .padStart(PLACES, '0')
    .replace(/0+$/, '');
  return `${e5 < 0n ? '-' : ''}${magnitude / SCALE}${fraction && `.${fraction}`}`;
}

export function encode(value: unknown): string {
  if (typeof value === 'bigint') return encodeText(value);
  return isMoney(value) ? encodeText(value.e5) : '';
}

function copy(value: unknown, figure: (leaf: Money) => unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (isMoney(value)) return figure(value);
  if (Array.isArray(value)) return value.map((element) => copy(element, figure));
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, copy(member, figure)]));
}

/** A deep copy that keeps money as it is. */
export function copyPlain<T>(value: T): T {
  return copy(value, (leaf) => leaf) as T;
}

/** A deep copy with plain numbers, as documents are stored, sent and signed. */
export function toPlain<T>(value: T): Plain<T> {
  return copy(value, (leaf) => Number(encodeText(leaf.e5))) as Plain<T>;
}
