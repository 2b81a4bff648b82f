import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { type CredentialStatus, neighbours, type SavedLogin } from '../core/neighbours';
import { usePlatform } from '../shared/platform';
import { exportSavedLogins, importSavedLogins, portalLoginCard, sapLoginCard } from './saved-logins';

const SAVED: CredentialStatus = {
  ok: true,
  saved: true,
  enabled: true,
  email_masked: 'ow***@shop.example',
  username_masked: 'ow***@shop.example',
  saved_at: 1,
  auto_failed: false,
  fail_reason: '',
};

function savedLogin(identity: string): SavedLogin {
  return {
    status: async () => SAVED,
    save: vi.fn(async (_identity, _password, { enabled }) => ({ ...SAVED, enabled })),
    setEnabled: vi.fn(async (enabled) => ({ ...SAVED, enabled })),
    clear: async () => ({ ...SAVED, saved: false }),
    decrypt: async () => ({ ok: true, username: identity, email: identity, password: 'secret' }),
  };
}

let fake: FakePlatform;
let portal: SavedLogin;
let coreTax: SavedLogin;
const kick = vi.fn();

beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
  kick.mockReset();
  neighbours.runner.kick = kick;
  portal = savedLogin('owner@shop.example');
  coreTax = savedLogin('100200300');
  neighbours.loginStore = { portal, coreTax, clearAll: async () => undefined };
});

test.each([
  ['waiting_login', true, 1],
  ['waiting_login', false, 0],
  ['waiting_pin', true, 0],
])('saving the portal login while the run is %s, enabled %s', async (phase, enabled, kicks) => {
  fake.storage.local.records.quorvalen_run = { phase };
  const answer = await portalLoginCard.save({ email: 'owner@shop.example', password: 'secret', enabled });
  expect(answer).toEqual({ ...SAVED, enabled, has_permission: false });
  expect(kick).toHaveBeenCalledTimes(kicks);
});

test('the core-taxation login needs the permission of both its origins and starts no run', async () => {
  fake.storage.local.records.quorvalen_run = { phase: 'waiting_login' };
  Object.assign(fake.permissions, {
    contains: async ({ origins }: chrome.permissions.Permissions) => origins?.length === 2,
  });
  const answer = await sapLoginCard.save({ username: '100200300', password: 'secret' });
  expect(answer).toMatchObject({ ok: true, enabled: true, has_permission: true });
  expect(coreTax.save).toHaveBeenCalledWith('100200300', 'secret', { enabled: true });
  expect(kick).not.toHaveBeenCalled();
});

test('a backup carries both logins, and one that cannot be read does not keep back the other', async () => {
  portal.decrypt = async () => Promise.reject(new Error('key lost'));
  const copies = await exportSavedLogins();
  const sapCred = { username: '100200300', password: 'secret', enabled: true };
  expect(copies).toEqual({ ok: true, portalCred: null, sapCred });

  const incomplete = { email: 'owner@shop.example' };
  expect(await importSavedLogins({ portalCred: incomplete, sapCred })).toEqual({
    ok: true,
    portalRestored: false,
    sapRestored: true,
  });
  expect(portal.save).not.toHaveBeenCalled();
});

test('without the login store the cards are told so', async () => {
  neighbours.loginStore = null;
  expect(await portalLoginCard.status()).toEqual({ ok: false, error: 'PORTAL_CRED_UNAVAILABLE' });
  expect(await exportSavedLogins()).toEqual({ ok: true, portalCred: null, sapCred: null });
});
