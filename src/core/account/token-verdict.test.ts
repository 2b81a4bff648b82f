import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeAccountServer } from '../../../tests/fakes/account-server';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { KEY_NOTICE, KEY_TOKEN, KEY_VERIFY } from './account-record';
import { apiCall, serverFailure } from './server';

const START = Date.UTC(2026, 0, 1);
let platform: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: START });
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records[KEY_TOKEN] = 'token-a';
  server = fakeAccountServer();
});
afterEach(() => void vi.useRealTimers());

/** One call whose answer comes the given number of seconds after the start. */
async function callAt(second: number, [status, body]: readonly [number, unknown]) {
  vi.setSystemTime(START + second * 1000);
  server.answer = async () => ({ status, body });
  const answer = await apiCall('extension-check.php', 'token-a', {});
  return 'status' in answer ? serverFailure(answer, 'token-a') : null;
}

const dead = [401, { error: 'INVALID_BEARER' }] as const;
const expired = [401, { error: 'EXPIRED_SYNC_TOKEN' }] as const;
const html = [401, '<h1>Sign in to this network</h1>'] as const;
const accepted = [200, { ok: true }] as const;
const busy = [429, {}] as const;
const broken = [503, {}] as const;

test.each([
  { answers: [[0, dead]], verify: { strikes: 1, at: 0 } },
  {
    answers: [
      [0, html],
      [100, html],
      [200, html],
    ],
    verify: { strikes: 0, at: 0 },
  },
  {
    answers: [
      [0, html],
      [10, dead],
      [69, dead],
    ],
    verify: { strikes: 1, at: 10 },
  },
  {
    answers: [
      [0, html],
      [10, dead],
      [69, dead],
      [70, expired],
    ],
    verify: null,
  },
  {
    answers: [
      [0, dead],
      [61, html],
    ],
    verify: { strikes: 1, at: 0 },
  },
  // The clock was set back by an hour.
  {
    answers: [
      [3600, dead],
      [0, dead],
    ],
    verify: { strikes: 1, at: 0 },
  },
  {
    answers: [
      [0, dead],
      [5, accepted],
      [125, dead],
    ],
    verify: { strikes: 1, at: 125 },
  },
  {
    answers: [
      [0, dead],
      [5, busy],
      [6, broken],
      [60, dead],
    ],
    verify: null,
  },
] as const)('$answers leaves $verify', async ({ answers, verify }) => {
  const outcomes = [];
  for (const [second, answer] of answers) outcomes.push((await callAt(second, answer))?.error);
  const { records } = platform.storage.local;
  if (verify) {
    expect(records).toMatchObject({
      [KEY_TOKEN]: 'token-a',
      [KEY_VERIFY]: { strikes: verify.strikes, at: START + verify.at * 1000 },
    });
    expect(outcomes).not.toContain('LINK_REVOKED');
  } else {
    expect(records).not.toHaveProperty(KEY_TOKEN);
    expect(records[KEY_NOTICE]).toMatchObject({ code: 'LINK_ENDED' });
    expect(outcomes.at(-1)).toBe('LINK_REVOKED');
  }
});

test('a link made before the old one is refused for good stays, with no strike against it', async () => {
  await callAt(0, dead);
  vi.setSystemTime(START + 61_000);
  server.answer = async () => {
    Object.assign(platform.storage.local.records, { [KEY_TOKEN]: 'token-b' });
    delete platform.storage.local.records[KEY_VERIFY];
    return { status: 401, body: { error: 'INVALID_BEARER' } };
  };
  const answer = await apiCall('extension-check.php', 'token-a', {});
  expect(await serverFailure(answer as { status: number; body: unknown }, 'token-a')).toEqual({
    ok: false,
    error: 'LINK_UNVERIFIED',
  });
  expect(platform.storage.local.records).toMatchObject({ [KEY_TOKEN]: 'token-b' });
  expect(platform.storage.local.records).not.toHaveProperty(KEY_VERIFY);
});
