/*
 * Drives staging and the check that leads to it against a fake platform, with a clock that moves
 * only when a test moves it. A test seeds the stored records, sets what the application answers,
 * runs the real code and reads the same records again. Because the clock stands still in between,
 * waits, the idle limit and the lease's age can be tested to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { KEY_HOST_POLICY, KEY_HOST_STATE } from './host-records';
import { KEY_UPDATE_PORT_LEASE } from './port-lease';
import { hostUpdateStage } from './stage';
import { type CheckReason, maybeCheckHostUpdate } from './update';
import { KEY_HOST_UPDATE } from './update-record';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

let platform: FakePlatform;
/**
 * The fake's own storage object, so a write here is what the code reads next, and the other way
 * round.
 */
let records: Record<string, unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  platform = fakePlatform();
  usePlatform(platform);
  records = platform.storage.local.records;
  // Without the 'update' capability a stage would end with UPDATE_UNSUPPORTED before it reaches
  // the application.
  records[KEY_HOST_STATE] = { host: { version: '1.4.0', protocol: 2, caps: ['update'] }, updated_at: 1 };
});

afterEach(() => vi.useRealTimers());

/**
 * Sends the messages in order to whatever is asked; progress phases are passed over and the first
 * other message ends the exchange.
 */
function appAnswers(...messages: unknown[]) {
  platform.native.onRequest = (_request, port) => messages.forEach(port.answer);
}

// The minutes are the waits after the first, second and later failures in a row. A minimum of
// 2.0.0 above the installed 1.4.0 makes the update required, which caps the wait at 30 minutes
// instead of 360.
test.each([
  ['an update that may wait', {}, [5, 15, 60, 240, 360, 360]],
  ['a required update', { min: '2.0.0' }, [5, 15, 30, 30, 30, 30]],
])('%s waits longer after each failure', async (_name, policy, minutes) => {
  records[KEY_HOST_POLICY] = policy;
  appAnswers({ phase: 'failed', version: '2.0.0' });
  for (const wait of minutes) {
    expect(await hostUpdateStage()).toMatchObject({ ok: false, error: 'UPDATE_FAILED' });
    const nextTryAt = Date.now() + wait * MINUTE;
    // One millisecond before its end the wait still holds; at nextTryAt itself the next round may
    // try again, and fails once more.
    vi.advanceTimersByTime(wait * MINUTE - 1);
    expect(await hostUpdateStage()).toEqual({ ok: false, skipped: 'BACKOFF', nextTryAt });
    vi.advanceTimersByTime(1);
  }
  appAnswers({ phase: 'up_to_date' });
  await hostUpdateStage();
  expect(records[KEY_HOST_UPDATE]).toMatchObject({ failCount: 0, nextTryAt: 0, stagedVersion: '' });
});

test('the wait that the application asks for counts in seconds too', async () => {
  // Rounded down to whole seconds, so the expected time is this value times 1000 and not exactly
  // two hours from now.
  const inTwoHours = Math.floor((Date.now() + 2 * HOUR) / 1000);
  const host = { version: '1.4.0', protocol: 2, caps: ['update'], update: { next_try_at: inTwoHours } };
  records[KEY_HOST_STATE] = { host, updated_at: 1 };
  // An hour is shorter than the application's two, so the later of both times has to win.
  records[KEY_HOST_UPDATE] = { nextTryAt: Date.now() + HOUR };
  expect(await hostUpdateStage()).toMatchObject({ skipped: 'BACKOFF', nextTryAt: inTwoHours * 1000 });
});

test('a staged version is noted in both records; one that needs a newer extension has the browser look', async () => {
  const look = vi.spyOn(platform.runtime, 'requestUpdateCheck');
  // The fake manifest says 0.1.12, which is below 0.2.0 because 1 is less than 2 in the second
  // place.
  appAnswers({ phase: 'downloading' }, { phase: 'staged', version: '2.0.0', min_extension: '0.2.0' });
  expect(await hostUpdateStage()).toMatchObject({ ok: true, phase: 'staged' });
  expect(platform.native.requests).toEqual([
    { cmd: 'update', op: 'stage', device_id: expect.stringMatching(/^[0-9a-f]{32}$/), ext_version: '0.1.12' },
  ]);
  expect(records[KEY_HOST_UPDATE]).toMatchObject({ stagedVersion: '2.0.0' });
  expect(records[KEY_HOST_STATE]).toMatchObject({ host: { update: { state: 'staged', staged: '2.0.0' } } });
  expect(records).not.toHaveProperty(KEY_UPDATE_PORT_LEASE);
  expect(look).toHaveBeenCalledOnce();
});

test('an application that reports progress is waited for; a silent one is given up after two minutes', async () => {
  let say: (message: unknown) => void = () => undefined;
  platform.native.onRequest = (_request, port) => {
    say = port.answer;
  };
  const outcome = hostUpdateStage();
  // Runs the pending promises without moving the clock, so that the request has gone out and `say`
  // is the port's answer.
  await vi.advanceTimersByTimeAsync(0);
  for (let sent = 0; sent < 5; sent += 1) {
    // Five reports 100 seconds apart make 500 seconds in all, far over the limit of 120, so each
    // report has to start the limit anew.
    say({ phase: 'downloading' });
    await vi.advanceTimersByTimeAsync(100_000);
  }
  expect(records).toHaveProperty(KEY_UPDATE_PORT_LEASE);
  // With the 100 seconds since the last report this makes 120, the full idle limit.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await outcome).toMatchObject({ ok: false, error: 'HOST_TIMEOUT' });
  expect(records[KEY_HOST_UPDATE]).toMatchObject({ failCount: 1 });
});

test('there is one update port at a time, until its lease was left behind', async () => {
  appAnswers({ phase: 'up_to_date' });
  const both = await Promise.all([hostUpdateStage(), hostUpdateStage()]);
  expect(both.filter(({ ok }) => ok)).toHaveLength(1);
  expect(both).toContainEqual({ ok: false, error: 'UPDATE_PORT_BUSY' });

  // A lease for an install blocks a stage as well, and it lapses at exactly ten minutes of age.
  records[KEY_UPDATE_PORT_LEASE] = { owner: 'stopped worker', op: 'apply', at: Date.now() };
  vi.advanceTimersByTime(10 * MINUTE - 1);
  expect(await hostUpdateStage()).toEqual({ ok: false, error: 'UPDATE_PORT_BUSY' });
  vi.advanceTimersByTime(1);
  expect(await hostUpdateStage()).toMatchObject({ ok: true });
});

// For 'startup' and 'alarm' the age decides, with limits of one and six hours. For 'policy' and
// 'retry' the policy decides: seven hours without a newer version are still NOT_DUE.
test.each<[CheckReason, number, object, string]>([
  ['startup', 59 * MINUTE, {}, 'NOT_DUE'],
  ['startup', 61 * MINUTE, {}, 'up_to_date'],
  ['alarm', 5 * HOUR, {}, 'NOT_DUE'],
  ['alarm', 7 * HOUR, {}, 'up_to_date'],
  ['policy', 7 * HOUR, {}, 'NOT_DUE'],
  ['policy', 0, { latest: '2.0.0' }, 'BACKOFF'],
  ['policy', 0, { min: '2.0.0' }, 'up_to_date'],
  ['retry', 0, { min: '2.0.0' }, 'BACKOFF'],
])('%s, %i ms after the last check, with the policy %o: %s', async (reason, age, policy, expected) => {
  appAnswers({ phase: 'up_to_date' });
  // The rows with age 0 also have an hour left to wait, which only the policy reason with a
  // required update passes over.
  const waiting = age === 0 ? { nextTryAt: Date.now() + HOUR } : {};
  records[KEY_HOST_UPDATE] = { lastCheckAt: Date.now() - age, ...waiting };
  records[KEY_HOST_POLICY] = policy;
  const outcome = await maybeCheckHostUpdate(reason);
  expect(outcome.skipped ?? outcome.phase).toBe(expected);
});
