/*
 * Holds `parsePinError` to a code and a count for texts that tell of the PIN. A count of 0 turns
 * even `PIN_VERIFY_FAILED` into a lock, and a lock told without a number counts as 0.
 */
import { expect, test } from 'vitest';
import { parsePinError } from './pin-errors';

test.each([
  ['PIN_VERIFY_FAILED tries_left=2', 'PIN_VERIFY_FAILED', 2],
  ['PIN_VERIFY_FAILED tries_left=0', 'PIN_LOCKED', 0],
  ['CKR_PIN_LOCKED', 'PIN_LOCKED', 0],
  ['auth_method_blocked', 'PIN_LOCKED', 0],
  ['CKR_PIN_INCORRECT', 'PIN_VERIFY_FAILED', null],
  ['CKR_PIN_LEN_RANGE', 'PIN_LENGTH_INVALID', null],
  ['PIN_VERIFY_ERROR tries_left=3', 'PIN_VERIFY_ERROR', 3],
  ['card says tries_left=1', 'PIN_VERIFY_FAILED', 1],
])('%s is %s', (text, code, tries_left) => {
  expect(parsePinError(text)).toEqual({ code, tries_left });
});

// A negative count is no count, so `tries_left=-1` gives null.
test.each(['PIN_REQUIRED', 'CERT_CHANGED', 'SIGN_FAILED', 'tries_left=-1', ''])(
  '%j never reached the token',
  (text) => {
    expect(parsePinError(text)).toBeNull();
  },
);
