import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { registerCore } from './startup';

const CHECK_IN = 'quorvalen-account-refresh';

let fake: FakePlatform;

beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
});

test.each([
  ['a missing alarm is made', undefined, 5],
  ["an older version's alarm is replaced", 30, 5],
  ['the right alarm keeps its next tick', 5, 1],
])('%s', async (_what, periodInMinutes, minutesToNextTick) => {
  const now = Date.now();
  if (periodInMinutes) await fake.alarms.create(CHECK_IN, { periodInMinutes, when: now + 60_000 });
  registerCore({});
  await vi.waitFor(async () => {
    const alarm = await fake.alarms.get(CHECK_IN);
    expect(alarm?.periodInMinutes).toBe(5);
    expect(Math.round((alarm!.scheduledTime - now) / 60_000)).toBe(minutesToNextTick);
  });
});

test('a stored halt is back on the badge; without one an empty count leaves it as it was painted', async () => {
  await fake.action.setBadgeText({ text: '3' });
  fake.storage.local.records.quorvalen_support = { awaiting_user: 0 };
  registerCore({});
  await new Promise((later) => setTimeout(later));
  expect(fake.action.badge.text).toBe('3');

  fake.storage.local.records.quorvalen_halted = { code: 'PIN_LOCKED', tries_left: 0, at: 1 };
  registerCore({});
  await vi.waitFor(() => expect(fake.action.badge.text).toBe('!'));
});

test('a browser that cannot close a storage area to content scripts starts all the same', async () => {
  Object.assign(fake.storage.local, { setAccessLevel: undefined });
  registerCore({});
  fake.action.onClicked.emit({});
  await vi.waitFor(() => expect(fake.tabs.open).toHaveLength(1));
});
