import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { isFields } from '../../shared/records';
import { hostUpdateApplyIfStaged } from './apply';
import { KEY_HOST_POLICY, KEY_HOST_STATE, KEY_UPDATING_LEASE } from './host-records';
import { cacheHostStatus, readHostState } from './host-state';
import { KEY_HOST_UPDATE } from './update-record';

const MINUTE = 60_000;
const STAGED = { state: 'staged', staged: '2.0.0', last_result: 'ok' };

let platform: FakePlatform;
let records: Record<string, unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  platform = fakePlatform();
  usePlatform(platform);
  records = platform.storage.local.records;
  records[KEY_HOST_STATE] = { host: host('1.4.0', STAGED), updated_at: 1 };
});

afterEach(() => vi.useRealTimers());

const host = (version: string, update: object) => ({ version, protocol: 2, caps: ['update'], update });

/** The application ends an install with this answer, and reports this of itself from then on. */
function appAnswers(final: unknown, reported?: object) {
  platform.native.onRequest = (request, port) => {
    const isStatus = isFields(request) && request.cmd === 'status';
    port.answer(isStatus ? { ok: true, host: reported } : final);
  };
}

function installs(): number {
  return platform.native.requests.filter((request) => isFields(request) && request.op === 'apply').length;
}

test.each([{}, { expected_path: '/opt/signer-2.0.0' }])(
  'an installed version is not installed again, and signing opens at once: %o',
  async (extra) => {
    records[KEY_HOST_POLICY] = { min: '2.0.0' };
    appAnswers({ phase: 'applied', ...extra }, host('2.0.0', { state: 'idle', last_result: 'ok' }));
    expect(await hostUpdateApplyIfStaged()).toMatchObject({ ok: true, phase: 'applied' });
    expect(await readHostState()).toMatchObject({ cls: 'ok', staged: '' });
    expect(await hostUpdateApplyIfStaged()).toEqual({ ok: false, skipped: 'NOT_STAGED' });
    expect(installs()).toBe(1);
  },
);

test('an installed version is not installed again when the application gives no status afterwards', async () => {
  appAnswers({ phase: 'applied' });
  await hostUpdateApplyIfStaged();
  expect(await hostUpdateApplyIfStaged()).toEqual({ ok: false, skipped: 'NOT_STAGED' });
});

test('an install that goes on by itself keeps signing closed until a status answer tells its end', async () => {
  appAnswers({ phase: 'applying' }, host('1.4.0', { state: 'applying' }));
  await hostUpdateApplyIfStaged();
  expect(await hostUpdateApplyIfStaged()).toEqual({ ok: false, skipped: 'ALREADY_UPDATING' });
  expect(await readHostState()).toMatchObject({ cls: 'updating', signAllowed: false, staged: '2.0.0' });

  appAnswers({ phase: 'applying' }, host('2.0.0', { state: 'idle' }));
  await hostUpdateApplyIfStaged();
  expect(await readHostState()).toMatchObject({ cls: 'ok' });
  expect(installs()).toBe(1);
});

test('the result of an earlier install does not open signing during this one', async () => {
  platform.native.onRequest = () => undefined;
  const outcome = hostUpdateApplyIfStaged();
  await vi.advanceTimersByTimeAsync(0);
  await cacheHostStatus(host('1.4.0', STAGED));
  expect(await readHostState()).toMatchObject({ cls: 'updating' });
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(await outcome).toMatchObject({ error: 'HOST_TIMEOUT' });
  expect(await readHostState()).toMatchObject({ cls: 'ok' });
});

test('a long install keeps signing closed until its end', async () => {
  let end = () => {};
  platform.native.onRequest = (_request, port) => {
    const progress = setInterval(() => port.answer({ phase: 'unpacking' }), MINUTE);
    end = () => {
      clearInterval(progress);
      port.answer({ phase: 'applied' });
    };
  };
  const install = hostUpdateApplyIfStaged();
  await vi.advanceTimersByTimeAsync(12 * MINUTE);
  expect(await readHostState()).toMatchObject({ cls: 'updating', signAllowed: false });
  end();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await install).toMatchObject({ ok: true });
  expect(await readHostState()).toMatchObject({ signAllowed: true });
});

test('a failed install is tried three times with growing waits; another version starts anew', async () => {
  appAnswers({ phase: 'rolled_back', error: 'CHECK_FAILED' });
  for (const wait of [5, 15, 60]) {
    expect(await hostUpdateApplyIfStaged()).toMatchObject({ ok: false, error: 'CHECK_FAILED' });
    expect(records).not.toHaveProperty(KEY_UPDATING_LEASE);
    vi.advanceTimersByTime(wait * MINUTE - 1);
    const skipped = wait === 60 ? 'MAX_APPLY_TRIES' : 'BACKOFF';
    expect(await hostUpdateApplyIfStaged()).toMatchObject({ skipped });
    vi.advanceTimersByTime(1);
  }
  expect(await hostUpdateApplyIfStaged()).toMatchObject({ skipped: 'MAX_APPLY_TRIES', version: '2.0.0' });
  await cacheHostStatus(host('1.4.0', { state: 'staged', staged: '2.1.0' }));
  await hostUpdateApplyIfStaged();
  expect(records[KEY_HOST_UPDATE]).toMatchObject({ applyVersion: '2.1.0', applyTries: 1, failCount: 4 });
});

test('an application that is busy counts as no failure', async () => {
  appAnswers({ phase: 'busy' });
  expect(await hostUpdateApplyIfStaged()).toMatchObject({ ok: false, error: 'HOST_BUSY' });
  expect(records).not.toHaveProperty(KEY_UPDATING_LEASE);
  expect(records).not.toHaveProperty(KEY_HOST_UPDATE);
});

test('only a required update is installed when asked so', async () => {
  appAnswers({ phase: 'applied' });
  expect(await hostUpdateApplyIfStaged({ onlyRequired: true })).toMatchObject({ skipped: 'NOT_REQUIRED' });
  records[KEY_HOST_POLICY] = { latest: '2.0.0', required: true };
  expect(await hostUpdateApplyIfStaged({ onlyRequired: true })).toMatchObject({ ok: true });
});

test('a worker that starts during an install goes on where the last one stopped', async () => {
  platform.native.onRequest = () => undefined;
  void hostUpdateApplyIfStaged();
  await vi.advanceTimersByTimeAsync(0);

  vi.resetModules();
  const next = { ...(await import('./host-state')), ...(await import('./apply')) };
  (await import('../../shared/platform')).usePlatform(platform);
  expect(await next.readHostState()).toMatchObject({ cls: 'updating', signAllowed: false });
  appAnswers({ phase: 'failed' }, host('1.4.0', { ...STAGED, last_result: 'failed' }));
  await next.hostUpdateApplyIfStaged();
  expect(await next.readHostState()).toMatchObject({ cls: 'ok' });
});
