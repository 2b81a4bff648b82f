/*
 * One stated length fills in the other: 20 is above the usual 16, so the maximum becomes 63.
 * Lengths that contradict each other give null.
 */
import { expect, test } from 'vitest';
import { normalizePinBounds } from './pin-bounds';

test.each([
  [6, undefined, [6, 16]],
  [20, undefined, [20, 63]],
  [undefined, 12, [4, 12]],
  [undefined, 3, [1, 3]],
  ['6', '12', [6, 12]],
  [0, 64, null],
  [8, 6, null],
  [4.5, '', null],
])('a token that states %j to %j', (min_pin_len, max_pin_len, expected) => {
  const bounds = normalizePinBounds({ min_pin_len, max_pin_len });
  expect(bounds && [bounds.min, bounds.max]).toEqual(expected);
});
