/*
 * Checks that the later `at` wins even with the higher count, that a newer null gives way to an
 * older number, and that no records give null.
 */
import { expect, test } from 'vitest';
import { latestTries } from './latest-tries';

const halt = (at: number, tries_left: number | null) => ({ code: 'PIN_VERIFY_FAILED', at, tries_left });
const token = (at: number, tries_left: number | null) => ({ ok: true, summary: '', at, tries_left });

test.each([
  [halt(2, 1), token(1, 3), 1],
  [halt(1, 1), token(2, 3), 3],
  [halt(2, null), token(1, 3), 3],
  [undefined, undefined, null],
])('of %o and %o the newer number counts', (halted, status, tries) => {
  expect(latestTries(halted, status)).toBe(tries);
});
