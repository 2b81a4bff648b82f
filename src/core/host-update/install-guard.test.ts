/*
 * Checks canInstallNow one hindrance at a time, with and without the exception for a run that
 * itself waits for the install. Run, lock and signing time come from stored records, while open
 * calls and PIN ports live in the memory of the modules. That memory isn't reset between tests, so
 * a test that opens a call or a port has to end it too.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { EXTENSION_ID, type FakePlatform, fakeEvent, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { TAX_PORTAL } from '../../shared/settings';
import { KEY_RUN, KEY_RUN_LOCK } from '../../submissions/records';
import { neighbours } from '../neighbours';
import { armPin } from '../sign-gate/arm-pin';
import { canInstallNow, type InstallMoment, trackNativeCall } from './install-guard';
import { registerPinEntryPort } from './pin-entries';
import { KEY_HOST_UPDATE } from './update-record';

let platform: FakePlatform;

beforeEach(() => {
  // Takes back the spy on the runner, which would otherwise report a busy run to the tests that
  // follow.
  vi.restoreAllMocks();
  platform = fakePlatform();
  usePlatform(platform);
});

async function verdict(moment?: InstallMoment): Promise<string> {
  const result = await canInstallNow(moment);
  return result.ok ? 'ok' : result.reason;
}

const ago = (seconds: number) => Date.now() - seconds * 1000;
const STEP = { forRequiredStep: true };

// The records are functions so that `ago` counts from the moment the test runs, not from when the
// table is built. A signature holds back installs for 60 seconds, hence the rows at 30 and 61.
test.each<[string, () => Record<string, unknown>, InstallMoment, string]>([
  ['nothing going on', () => ({}), {}, 'ok'],
  ['a run that waits', () => ({ [KEY_RUN]: { phase: 'waiting_pin' } }), {}, 'ok'],
  ['a run that submits', () => ({ [KEY_RUN]: { phase: 'submitting' } }), STEP, 'PHASE_SUBMITTING'],
  ['the phase given counts', () => ({ [KEY_RUN]: { phase: 'verifying' } }), { phase: 'done' }, 'ok'],
  ['a run that waits for an update', () => ({ [KEY_RUN]: { phase: 'updating' } }), {}, 'PHASE_UPDATING'],
  ['its own request', () => ({ [KEY_RUN]: { phase: 'updating' } }), STEP, 'ok'],
  ['a held lock', () => ({ [KEY_RUN_LOCK]: { owner: 'a', at: ago(170) } }), {}, 'RUN_LOCKED'],
  ['a lock left behind', () => ({ [KEY_RUN_LOCK]: { owner: 'a', at: ago(181) } }), {}, 'ok'],
  ['the run holds it itself', () => ({ [KEY_RUN_LOCK]: { owner: 'a', at: ago(1) } }), STEP, 'ok'],
  ['just signed', () => ({ [KEY_HOST_UPDATE]: { lastSignAt: ago(30) } }), {}, 'SIGN_QUIET_WINDOW'],
  ['just signed in the run', () => ({ [KEY_HOST_UPDATE]: { lastSignAt: ago(30) } }), STEP, 'ok'],
  ['signed a while ago', () => ({ [KEY_HOST_UPDATE]: { lastSignAt: ago(61) } }), {}, 'ok'],
])('%s', async (_name, records, moment, expected) => {
  Object.assign(platform.storage.local.records, records());
  expect(await verdict(moment)).toBe(expected);
});

test('a busy run holds back all but its own request', async () => {
  vi.spyOn(neighbours.runner, 'isBusy').mockReturnValue(true);
  expect(await verdict()).toBe('RUN_BUSY');
  expect(await verdict(STEP)).toBe('ok');
});

/** A native call that stays on its way until the test ends it. */
function openCall() {
  // trackNativeCall starts the call at once, and a promise runs its executor at once, so the real
  // resolve and reject have replaced these before `end` is spread into the result.
  const end = { resolve: () => {}, reject: () => {} };
  const settled = trackNativeCall(
    () =>
      new Promise<void>((resolve, reject) => {
        Object.assign(end, { resolve, reject });
      }),
  ).catch(() => undefined);
  return { settled, ...end };
}

// Both endings matter because the count has to come down after a failed call as well; otherwise
// one error would block installs for the rest of the worker's life.
test.each(['resolve', 'reject'] as const)('a call holds back everything until it ends by %s', async (end) => {
  const call = openCall();
  expect(await verdict(STEP)).toBe('NATIVE_IN_FLIGHT');
  call[end]();
  await call.settled;
  expect(await verdict()).toBe('ok');
});

test('a call that begins while the records are read is still seen', async () => {
  // Not awaited on purpose: the verdict is still reading storage when the call begins. It sees the
  // call because the count is looked at after the last wait.
  const answer = verdict();
  const call = openCall();
  expect(await answer).toBe('NATIVE_IN_FLIGHT');
  call.resolve();
  await call.settled;
});

test('a PIN that waits for its signature holds back all but the install that its run waits for', async () => {
  await armPin({ pin: '1234' });
  expect(await verdict()).toBe('PIN_ENTRY_OPEN');
  expect(await verdict(STEP)).toBe('ok');
});

test('a PIN being typed holds back updates, on an own page also the one that a run waits for', async () => {
  // Also marks the worker as just started, so for the next 10 seconds the stored place counts
  // besides the open ports.
  registerPinEntryPort();
  const connect = (name: string, origin: string) => {
    const port = { name, sender: { id: EXTENSION_ID, origin }, onDisconnect: fakeEvent() };
    platform.runtime.onConnect.emit(port);
    return port;
  };
  const own = `chrome-extension://${EXTENSION_ID}`;
  // Neither of these two counts: the first has the right name but a foreign origin, the second
  // comes from an own page under another name.
  connect('pin-input', 'https://shop.example');
  connect('other', own);
  expect(await verdict()).toBe('ok');
  const panel = connect('pin-input', TAX_PORTAL.origin);
  expect(await verdict()).toBe('PIN_ENTRY_OPEN');
  expect(await verdict(STEP)).toBe('ok');
  panel.onDisconnect.emit(panel);
  // With two fields open, closing one must not clear the entry, which is why ports are kept in a
  // set and not as a flag.
  const first = connect('pin-input', own);
  const second = connect('pin-input', own);
  first.onDisconnect.emit(first);
  expect(await verdict(STEP)).toBe('PIN_ENTRY_OPEN');
  second.onDisconnect.emit(second);
  expect(await verdict()).toBe('ok');

  // A worker that has just started waits for the fields that the one before it knew.
  platform.storage.session.records.quorvalen_pin_entry = 'page';
  // No port is open here, so the refusal comes from the stored place alone.
  expect(await verdict(STEP)).toBe('PIN_ENTRY_OPEN');
  // Once 10 seconds have passed since registering, the stored place is no longer asked, though it
  // is still there.
  vi.useFakeTimers({ now: Date.now() + 10_000 });
  expect(await verdict(STEP)).toBe('ok');
  vi.useRealTimers();
});
