import { beforeEach, expect, test, vi } from 'vitest';
import { EXTENSION_ID, type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { loginMessages } from '../logins/saved-logins';
import { portalPanelMessages } from '../portal/panel-messages';
import { type Sender, usePlatform } from '../shared/platform';
import { localArea, storageSet } from '../shared/storage';
import { coreMessages } from './core-messages';
import { joinTables } from './message-table';
import { neighbours } from './neighbours';
import { answer } from './replies';
import { routerOf } from './router';

const id = EXTENSION_ID;
const PORTAL = 'https://invoicing.eta.gov.eg';
const PAGE: Sender = { id, origin: `chrome-extension://${id}` };
const PORTAL_SCRIPT: Sender = { id, origin: PORTAL, url: `${PORTAL}/documents`, frameId: 0 };
const FORBIDDEN = { ok: false, error: 'FORBIDDEN_SENDER' };

const route = routerOf(joinTables([coreMessages, portalPanelMessages, loginMessages]));
let fake: FakePlatform;
const kick = vi.fn();

beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
  kick.mockReset();
  neighbours.runner.kick = kick;
});

/** The reply, or undefined for a message that nobody takes. */
function send(message: unknown, sender: Sender): Promise<unknown> {
  return new Promise((resolve) => {
    if (!route(message, sender, resolve)) resolve(undefined);
  });
}

test.each([
  ['arm-pin', PORTAL_SCRIPT],
  ['clear-halt', PORTAL_SCRIPT],
  ['vault-cred-export', PORTAL_SCRIPT],
  ['portal-hud-arm-pin', PAGE],
  ['portal-hud-arm-pin', { ...PORTAL_SCRIPT, frameId: 3 }],
  ['portal-hud-sync', { ...PORTAL_SCRIPT, origin: 'https://id.eta.gov.eg' }],
  ['link-account', PAGE],
])('%s is refused to a sender that may not send it', async (type, sender) => {
  expect(await send({ type, pin: '12345678' }, sender)).toEqual(FORBIDDEN);
  expect(fake.storage.session.records).toEqual({});
});

test.each([undefined, null, 'arm-pin', {}, { type: 5 }, { type: 'no-such' }, { type: 'constructor' }])(
  'nobody answers %j',
  async (message) => {
    expect(await send(message, PAGE)).toBeUndefined();
  },
);

test('a page learns that an operation on the device’s own records is unknown', async () => {
  expect(await send({ type: 'local-no-such' }, PAGE)).toEqual({ ok: false, error: 'UNKNOWN_LOCAL_OP' });
  expect(await send({ type: 'local-no-such' }, PORTAL_SCRIPT)).toEqual(FORBIDDEN);
});

test('the portal arms a PIN only while a run waits for one', async () => {
  const request = { type: 'portal-hud-arm-pin', pin: '12345678' };
  fake.storage.local.records.quorvalen_run = { phase: 'waiting_login' };
  expect(await send(request, PORTAL_SCRIPT)).toEqual({ ok: false, error: 'PIN_NOT_REQUESTED' });

  fake.storage.local.records.quorvalen_run = { phase: 'waiting_pin' };
  expect(await send({ ...request, pin: '1' }, PORTAL_SCRIPT)).toMatchObject({ ok: false });
  expect(fake.storage.session.records).toEqual({});
  expect(kick).not.toHaveBeenCalled();

  expect(await send(request, PORTAL_SCRIPT)).toEqual({ ok: true });
  expect(fake.storage.session.records).toMatchObject({ quorvalen_armed_pin: { pin: '12345678' } });
  expect(kick).toHaveBeenCalledExactlyOnceWith('pin');
});

test('the portal panel gets the state of the run, and a run that waited for the login goes on', async () => {
  fake.storage.local.records.quorvalen_run = { phase: 'waiting_login', done: 2, total: 5 };
  expect(await send({ type: 'portal-hud-sync' }, PORTAL_SCRIPT)).toMatchObject({
    ok: true,
    state: { phase: 'waiting_login', done: 2, total: 5 },
  });
  expect(kick).toHaveBeenCalledExactlyOnceWith('tick');
  expect(fake.storage.local.records.quorvalen_portal_live).toMatchObject({ open: true, loggedIn: true });
});

test('a run that waits for the token goes on once it is plugged in, and is not pushed again', async () => {
  fake.storage.local.records.quorvalen_run = { phase: 'waiting_token' };
  const look = (token: object) => {
    fake.native.onRequest = (_request, port) => port.answer({ ok: true, stdout: JSON.stringify(token) });
    return send({ type: 'token-status' }, PAGE);
  };
  await look({});
  expect(kick).not.toHaveBeenCalled();
  const token = { certificate: 'present', cert_sha256: 'ab'.repeat(32) };
  await look(token);
  await look(token);
  expect(kick).toHaveBeenCalledExactlyOnceWith('tick');
});

test('a handler that fails answers with the failure', async () => {
  fake.storage.local.get = () => Promise.reject(new Error('disk gone'));
  expect(await send({ type: 'portal-hud-sync' }, PORTAL_SCRIPT)).toEqual({
    ok: false,
    error: 'INTERNAL',
    detail: 'disk gone',
    signature: '',
  });
});

test('a full storage is told as such', async () => {
  fake.storage.local.writeError = 'QUOTA_BYTES quota exceeded';
  const write = storageSet(localArea(), { quorvalen_last_update: null! });
  const reply = await new Promise((resolve) => answer(write, resolve));
  expect(reply).toMatchObject({ ok: false, error: 'NOT_STORED' });
});

test('two answers to one message are found at the start', () => {
  expect(() => joinTables([coreMessages, loginMessages, loginMessages])).toThrow(/portal-cred-status/);
});
