/*
 * Checks that the wait between readings ignores the device's clock: only Date is faked, an hour
 * back, while performance.now stays real.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cooldownRemainingMs, job, noteRead } from './job';

afterEach(() => {
  vi.useRealTimers();
  job.lastAt = 0;
});

test('a clock that was set back does not put off the next reading', () => {
  expect(cooldownRemainingMs()).toBe(0);
  noteRead();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  expect(cooldownRemainingMs()).toBeGreaterThan(0);
  expect(cooldownRemainingMs()).toBeLessThanOrEqual(45_000);
});
