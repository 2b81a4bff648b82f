import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeSignGate } from '../../../tests/fakes/sign-gate';
import { neighbours } from '../neighbours';
import { clearHalt } from './clear-halt';

let gate: ReturnType<typeof fakeSignGate>;
beforeEach(() => {
  gate = fakeSignGate();
  gate.local.quorvalen_halted = { code: 'HOST_OUTCOME_UNKNOWN', tries_left: null, at: 1 };
  gate.mark({ a: { state: 'unknown' }, b: { state: 'signed', cms: 'x' }, c: { state: 'in_flight' } });
});
afterEach(() => void vi.useRealTimers());

const canClear = { host: { version: '1.0.0', protocol: 2, caps: ['clear_halt'] }, updated_at: 0 };

test('frees the digests whose answer was lost, and only those', async () => {
  await gate.fake.action.setBadgeText({ text: '!' });
  expect(await clearHalt()).toEqual({ ok: true });
  expect(gate.marks()).toEqual({ b: 'signed', c: 'in_flight' });
  expect(gate.local).not.toHaveProperty('quorvalen_halted');
  expect(gate.fake.action.badge.text).toBe('');
  expect(gate.sent).toEqual([]);
});

test('what it had stopped goes on at once', async () => {
  gate.local.quorvalen_run = { phase: 'halted', code: 'HALTED' };
  const feed = vi.spyOn(neighbours.runner, 'feed');
  await clearHalt();
  await vi.waitFor(() => expect(feed).toHaveBeenCalledOnce());
  expect(gate.local.quorvalen_run).toMatchObject({ phase: 'idle' });
});

test("clears the application's own halt too, when it can", async () => {
  gate.local.quorvalen_host_state = canClear;
  gate.answerWith((port) => port.close());
  expect(await clearHalt()).toEqual({ ok: true });
  expect(gate.sent).toEqual([{ cmd: 'clear_halt' }]);
});

test('leaves a halt that came while it was clearing', async () => {
  gate.local.quorvalen_host_state = canClear;
  gate.answerWith((port) => {
    gate.local.quorvalen_halted = { code: 'PIN_LOCKED', tries_left: 0, at: 2 };
    port.answer({});
  });
  expect(await clearHalt()).toMatchObject({ ok: false, error: 'HALTED', halt_code: 'PIN_LOCKED' });
  expect(gate.local).toHaveProperty('quorvalen_halted');
  expect(gate.marks()).toHaveProperty('a');
});
