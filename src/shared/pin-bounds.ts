import { fieldsOf } from './records';

/** PIN lengths while the token states none of its own. */
export const PIN_MIN = 4;
export const PIN_MAX = 16;
/** The longest PIN that a token may ask for. */
export const PIN_TOKEN_MAX = 63;

export interface PinBounds {
  min: number;
  max: number;
}

/** The lengths that a token states in its certificate block; null when it states none that make sense. */
export function normalizePinBounds(block: unknown): PinBounds | null {
  const { min_pin_len, max_pin_len } = fieldsOf(block);
  const min = lengthOf(min_pin_len);
  const max = lengthOf(max_pin_len);
  if (min === null && max === null) return null;
  if (min === null) return { min: max! >= PIN_MIN ? PIN_MIN : 1, max: max! };
  if (max === null) return { min, max: min <= PIN_MAX ? PIN_MAX : PIN_TOKEN_MAX };
  return min <= max ? { min, max } : null;
}

function lengthOf(value: unknown): number | null {
  const length = typeof value === 'string' && value.trim() ? Number(value) : value;
  const fits = Number.isInteger(length) && Number(length) >= 1 && Number(length) <= PIN_TOKEN_MAX;
  return fits ? Number(length) : null;
}
