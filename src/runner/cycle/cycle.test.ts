import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import { newLogin } from '../../../tests/world/tax-portal/login';
import type { RunTrigger } from '../../core/neighbours';
import { clearHalt } from '../../core/sign-gate/clear-halt';
import { KEY_HALTED } from '../../core/sign-gate/halt';
import { usePlatform } from '../../shared/platform';
import { KEY_RUN, KEY_RUN_LOCK, type RunRecord } from '../../submissions/records';
import { getRun } from '../../submissions/run-record';
import { feed } from '../start';
import { runCycle } from './cycle';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
let world: RunWorld;
let local: Record<string, unknown>;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  usePlatform(world.platform);
  local = world.platform.storage.local.records;
  return () => void vi.useRealTimers();
});

const later = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE);
const isRunAlarmSet = async () => Boolean(await world.platform.alarms.get('quorvalen-run'));
const noticeIds = () => Object.keys(world.platform.notifications.shown);

/** Something that a run needs, taken away; calling the result gives it back. */
type Takes = () => () => void;
const takeRecord =
  (key: string): Takes =>
  () => {
    const record = local[key];
    delete local[key];
    return () => {
      local[key] = record;
    };
  };
const logOut: Takes = () => {
  const { login } = world.portal;
  world.portal.login = null;
  return () => {
    world.portal.login = login;
  };
};
const changeToken =
  (status: object): Takes =>
  () => {
    const before = world.token;
    world.token = { ...before, ...status };
    return () => {
      world.token = before;
    };
  };

const closeApplication =
  (error: string): Takes =>
  () => {
    const { native } = world.platform;
    const { onRequest } = native;
    native.onRequest = (_request, port) => port.close(error);
    return () => {
      native.onRequest = onRequest;
    };
  };
const forbidSites: Takes = () => {
  const { permissions } = world.platform;
  const { origins } = permissions;
  permissions.origins = [];
  return () => {
    permissions.origins = origins;
  };
};

test.each<[string, Takes, RunRecord, boolean]>([
  ['the consent', takeRecord('quorvalen_consent_v2'), { phase: 'blocked', code: 'CONSENT_REQUIRED' }, false],
  ['the portal login', logOut, { phase: 'waiting_login', code: 'LOGIN' }, true],
  ["the browser's leave", forbidSites, { phase: 'waiting_login', code: 'SITES_FORBIDDEN' }, true],
  [
    'the signing application',
    closeApplication('Specified native messaging host not found.'),
    { phase: 'blocked', code: 'HOST_NOT_INSTALLED' },
    false,
  ],
  [
    'an answer of that',
    closeApplication('Native host has exited.'),
    { phase: 'waiting_token', code: 'HOST_SILENT' },
    true,
  ],
  ['the token', changeToken({ ok: false }), { phase: 'waiting_token', code: 'TOKEN_NOT_READY' }, true],
  [
    'the certificate',
    changeToken({ stdout: '{}' }),
    { phase: 'waiting_token', code: 'CERT_UNREADABLE' },
    true,
  ],
  ['the saved PIN', changeToken({ pin_saved: false }), { phase: 'waiting_pin', code: 'PIN_REQUIRED' }, false],
])('a run waits for %s, claims nothing, and goes on once it is back', async (_name, take, stop, ticks) => {
  const invoice = world.queue.add({ status: 'approved' });
  const giveBack = take();
  await runCycle('feed');
  const run = await getRun();
  expect(run).toMatchObject(stop);
  expect(run.text).toBeTruthy();
  expect(invoice.status).toBe('approved');
  expect(await isRunAlarmSet()).toBe(ticks);
  giveBack();
  await runCycle(stop.phase === 'waiting_pin' ? 'pin' : 'tick');
  expect(await getRun()).toMatchObject({ phase: 'done', portal_valid: 1 });
  expect(await isRunAlarmSet()).toBe(false);
});

test('a run waits for nothing once its account is gone, and goes on with the next link', async () => {
  const invoice = world.queue.add({ status: 'approved' });
  const logIn = logOut();
  await runCycle('feed');
  const link = takeRecord('quorvalen_sync_token')();
  await runCycle('tick');
  expect(await getRun()).toMatchObject({ phase: 'idle', code: '' });
  expect(await isRunAlarmSet()).toBe(false);
  link();
  logIn();
  await runCycle('feed');
  expect(invoice.status).toBe('valid');
});

test('the company on the portal must be that of the token; the run goes on once it is', async () => {
  const invoice = world.queue.add({ status: 'approved' });
  const { token } = world;
  world.token = { ...token, stdout: JSON.stringify({ certificate: 'present', tax_id: '204815733' }) };
  await runCycle('feed');
  for (const trigger of ['tick', 'approve'] as const) await runCycle(trigger);
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'TAX_MISMATCH' });
  expect(invoice.status).toBe('approved');
  world.token = token;
  await runCycle('feed');
  expect(invoice.status).toBe('valid');
});

test('a halt stops every run until the owner has cleared it', async () => {
  const invoice = world.queue.add({ status: 'approved' });
  local[KEY_HALTED] = { code: 'PIN_WRONG', tries_left: 2, at: 1, pin_forgotten: true };
  await runCycle('manual');
  const { phase, text } = await getRun();
  expect([phase, text]).toEqual(['halted', expect.stringContaining('واتمسح من الجهاز')]);
  await runCycle('feed');
  expect(noticeIds()).toEqual(['qv-run']);
  delete local[KEY_HALTED];
  // Nothing is left to do by then.
  invoice.status = 'rejected';
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ phase: 'idle', code: '' });
});

test('a mistyped PIN costs the invoices nothing: they go as soon as the owner has looked', async () => {
  const invoice = world.queue.add({ status: 'approved' });
  world.signError = 'PIN_VERIFY_FAILED tries_left=2';
  await runCycle('manual');
  expect(await getRun()).toMatchObject({ phase: 'halted' });
  world.signError = '';
  await clearHalt();
  await runCycle('manual');
  expect(invoice.status).toBe('valid');
});

test('errors are tried again after 1, 2 and 4 minutes; the fourth in a row waits for the owner', async () => {
  world.queue.add({ status: 'approved' });
  world.signError = 'CARD_FAULT';
  for (const [index, pauseMinutes] of [1, 2, 4].entries()) {
    await runCycle('feed');
    expect(await getRun()).toMatchObject({ phase: 'error', errorCount: index + 1 });
    later(pauseMinutes - 0.1);
    await runCycle('tick');
    expect(await getRun()).toMatchObject({ errorCount: index + 1 });
    later(0.2);
  }
  await runCycle('feed');
  const blocked = await getRun();
  expect(blocked).toMatchObject({ phase: 'blocked', code: 'ERROR_LIMIT', errorCount: 0 });
  expect(blocked.text).toMatch(/بعد 3 محاولات.*CARD_FAULT/);
  // It tries nothing again by itself.
  expect(blocked.text).not.toMatch(/هنحاول/);
  world.signError = '';
  later(10);
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ phase: 'blocked' });
  await runCycle('approve');
  expect(await getRun()).toMatchObject({ phase: 'done' });
});

test('a portal that is out of order is tried again for as long as it is, and the owner reads since when', async () => {
  vi.setSystemTime(new Date(2026, 2, 3, 10, 35));
  world.queue.add({ status: 'approved' });
  const restore = world.portal.gateway.override(/./, { status: 500 });
  for (let count = 0; count < 6; count++) {
    await runCycle('feed');
    expect(await getRun()).toMatchObject({ phase: 'error', text: expect.stringMatching(/3 مارس.*10:35/) });
    later(5);
  }
  restore();
  // Another wait in between is none of the portal's.
  const giveBack = changeToken({ ok: false })();
  await runCycle('feed');
  giveBack();
  world.portal.gateway.override(/./, { status: 500 });
  later(60);
  await runCycle('tick');
  expect((await getRun()).text).toMatch(/12:05/);
});

test('a login that came too late is enough: the run goes on without a press', async () => {
  world.queue.add({ status: 'approved' });
  const logIn = logOut();
  await runCycle('feed');
  later(31);
  await runCycle('tick');
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'LOGIN_TIMEOUT' });
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ code: 'LOGIN_TIMEOUT' });
  logIn();
  world.portal.login = newLogin();
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ phase: 'done' });
});

test('whoever takes the token out overnight is called once, and nobody has to press in the morning', async () => {
  const { notifications, action } = world.platform;
  const raised = vi.spyOn(notifications, 'create');
  const invoice = world.queue.add({ status: 'approved' });
  const plugIn = changeToken({ ok: false })();
  await runCycle('feed');
  // He may be about to plug it in.
  expect([raised.mock.calls.length, action.badge.text]).toEqual([0, '']);
  await runCycle('tick');
  expect([noticeIds(), action.badge.text]).toEqual([['qv-run'], '!']);
  later(31);
  await runCycle('tick');
  later(600);
  for (let feed = 0; feed < 3; feed++) await runCycle('feed');
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'TOKEN_TIMEOUT' });
  expect([raised.mock.calls.length, action.badge.text]).toEqual([1, '!']);
  plugIn();
  world.portal.login = newLogin();
  await runCycle('feed');
  expect(invoice.status).toBe('valid');
  expect([noticeIds(), action.badge.text]).toEqual([[], '']);
});

test.each(['review', 'auto'] as const)(
  'an owner in the mode "%s" is called for his token only while invoices wait for it',
  async (mode) => {
    local.quorvalen_mode = mode;
    const invoice = world.queue.add({ status: mode === 'auto' ? 'queued_review' : 'approved' });
    changeToken({ stdout: '{}' })();
    for (let count = 0; count < 2; count++) await feed();
    expect([noticeIds(), world.platform.action.badge.text]).toEqual([
      expect.arrayContaining(['qv-run']),
      '!',
    ]);
    later(31);
    await feed();
    invoice.status = 'rejected';
    await feed();
    expect([noticeIds(), world.platform.action.badge.text]).toEqual([
      expect.not.arrayContaining(['qv-run']),
      '',
    ]);
  },
);

test.each([
  ['CERT_EXPIRED', { not_after: 'Dec 22 08:49:46 2020 GMT' }],
  ['TOKEN_LOCKED', { tries_left: 0 }],
])('a token that can sign nothing is told of before anything is claimed: %s', async (code, fault) => {
  const invoice = world.queue.add({ status: 'approved' });
  const stdout = JSON.stringify({ certificate: 'present', tax_id: '123456789', ...fault });
  const mend = changeToken({ stdout, pin_saved: false })();
  for (const trigger of ['feed', 'manual', 'tick'] as const) await runCycle(trigger);
  expect(await getRun()).toMatchObject({ phase: 'blocked', code });
  expect(invoice.status).toBe('approved');
  mend();
  await runCycle('feed');
  expect(invoice.status).toBe('valid');
});

test('a token that shows itself but never signs blocks the run after half an hour, until it is plugged in anew', async () => {
  world.queue.add({ status: 'approved' });
  world.signError = 'No USB Token reader found';
  await runCycle('feed');
  later(29);
  await runCycle('tick');
  expect(await getRun()).toMatchObject({ phase: 'waiting_token', held: [expect.anything()] });
  later(2);
  await runCycle('tick');
  world.signError = '';
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ phase: 'blocked', code: 'TOKEN_SIGNS_NOTHING' });
  const plugIn = changeToken({ ok: false })();
  await runCycle('feed');
  expect(await isRunAlarmSet()).toBe(true);
  plugIn();
  await runCycle('tick');
  expect(await getRun()).toMatchObject({ phase: 'done' });
});

test('a full disk is told of, although nothing can be stored about it', async () => {
  world.queue.add({ status: 'approved' });
  const { storage, notifications } = world.platform;
  storage.local.writeError = 'IO error';
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  for (let feed = 0; feed < 2; feed++) await runCycle('feed');
  expect(notifications.shown).toMatchObject({ 'qv-run': { message: expect.stringContaining('مساحة') } });
  storage.local.writeError = null;
  await runCycle('feed');
  expect(await getRun()).toMatchObject({ phase: 'done' });
  expect(noticeIds()).toEqual([]);
});

test('what is only to be told needs no token, and calls nobody for it', async () => {
  const invoice = world.queue.add({ status: 'approved' });
  const { intercept } = world.queue;
  world.queue.intercept = async (operation) => (operation === 'result' ? { status: 500 } : undefined);
  await runCycle('feed');
  expect(invoice.status).toBe('signing');
  world.queue.intercept = intercept;
  changeToken({ ok: false })();
  for (let count = 0; count < 2; count++) await feed();
  expect(invoice.status).toBe('valid');
  expect([await getRun(), noticeIds()]).toMatchObject([{ phase: 'done' }, []]);
});

test("the run's own tab, once closed, is opened again by the owner alone", async () => {
  world.queue.add({ status: 'approved' });
  const { tabs } = world.platform;
  logOut();
  tabs.open = [];
  await runCycle('feed');
  expect(tabs.open).toHaveLength(1);
  tabs.open = [];
  for (let tick = 0; tick < 3; tick++) await runCycle('tick');
  expect(tabs.open).toEqual([]);
  expect(await getRun()).toMatchObject({ phase: 'waiting_login', code: 'PORTAL_TAB_CLOSED' });
  expect(noticeIds()).toEqual(['qv-login', 'qv-tab']);
  await runCycle('manual');
  expect(tabs.open).toMatchObject([{ active: true }]);
});

test('the lock of a worker that ended holds the next one back for three minutes', async () => {
  local[KEY_RUN_LOCK] = { owner: 'another worker', at: Date.now() };
  later(2.9);
  expect(await runCycle('manual')).toEqual({ busy: true });
  later(0.1);
  expect(await runCycle('manual')).toEqual({ ok: true });
  expect(local).not.toHaveProperty(KEY_RUN_LOCK);
});

test("an owner's wish is heard also while a timer's run is under way", async () => {
  local[KEY_RUN] = { phase: 'blocked', code: 'VERIFY_FAILED' };
  const asked: RunTrigger[] = ['tick', 'tick', 'manual', 'tick'];
  const first = runCycle('feed');
  for (const trigger of asked) expect(await runCycle(trigger)).toEqual({ busy: true });
  await first;
  // The timer's cycle could not leave the block; the owner's follows it.
  await vi.waitFor(async () => expect(await getRun()).toMatchObject({ phase: 'idle', code: '' }));
});
