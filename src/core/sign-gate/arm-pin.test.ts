import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { digest, fakeSignGate, PORTAL_SCRIPT } from '../../../tests/fakes/sign-gate';
import { armPin } from './arm-pin';
import { runSign } from './sign-gate';

let gate: ReturnType<typeof fakeSignGate>;
beforeEach(() => {
  gate = fakeSignGate();
});
afterEach(() => void vi.useRealTimers());

test.each([
  ['12 34', 'PIN_NOT_ENGLISH'],
  ['١٢٣٤', 'PIN_NOT_ENGLISH'],
  ['', 'PIN_LENGTH_INVALID'],
  ['1'.repeat(3), 'PIN_LENGTH_INVALID'],
  ['1'.repeat(4), undefined],
  ['~'.repeat(16), undefined],
  ['1'.repeat(17), 'PIN_LENGTH_INVALID'],
])('arming %j: %s', async (pin, error) => {
  expect(await armPin({ pin })).toMatchObject(error ? { ok: false, error } : { ok: true });
  expect(gate.isPinArmed()).toBe(!error);
});

test("a worker that has just started knows the token's PIN lengths", async () => {
  gate.local.quorvalen_token_status = { min_pin_len: 6, max_pin_len: 20 };
  expect(await armPin({ pin: '12345' })).toMatchObject({ error: 'PIN_LENGTH_INVALID' });
  expect(await armPin({ pin: '1'.repeat(20) })).toEqual({ ok: true });
});

test.each([
  [119_999, '1234'],
  [120_000, undefined],
  [-500, '1234'],
  [-2000, undefined],
])('a PIN of %d ms is presented as %s, once', async (age, presented) => {
  await armPin({ pin: '1234' });
  vi.setSystemTime(Date.now() + age);
  await runSign({ digests: [digest('a')], pressed: true }, PORTAL_SCRIPT);
  expect(gate.sent.map((request) => (request as { pin: string }).pin)).toEqual(presented ? [presented] : []);
  expect(gate.isPinArmed()).toBe(false);
});
