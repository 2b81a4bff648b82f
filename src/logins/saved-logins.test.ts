import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { neighbours } from '../core/neighbours';
import { usePlatform } from '../shared/platform';
import { clearAll } from './login-store';
import { exportSavedLogins, importSavedLogins, portalLoginCard, sapLoginCard } from './saved-logins';

const PORTAL = { email: 'owner@shop.example', password: 'secret' };
const SAP = { username: '100200300', password: 'secret' };
let fake: FakePlatform;
const kick = vi.fn();

beforeEach(async () => {
  fake = fakePlatform();
  usePlatform(fake);
  kick.mockReset();
  neighbours.runner.kick = kick;
  await clearAll();
});

test.each([
  ['waiting_login', true, 1],
  ['waiting_login', false, 0],
  ['waiting_pin', true, 0],
])('saving the portal login while the run is %s, enabled %s', async (phase, enabled, kicks) => {
  fake.storage.local.records.quorvalen_run = { phase };
  const answer = await portalLoginCard.save({ ...PORTAL, enabled });
  expect(answer).toMatchObject({ ok: true, saved: true, enabled, has_permission: false });
  expect(kick).toHaveBeenCalledTimes(kicks);
});

test('the core-taxation login needs the permission of both its origins and starts no run', async () => {
  fake.storage.local.records.quorvalen_run = { phase: 'waiting_login' };
  Object.assign(fake.permissions, {
    contains: async ({ origins }: chrome.permissions.Permissions) => origins?.length === 2,
  });
  const answer = await sapLoginCard.save(SAP);
  expect(answer).toMatchObject({ ok: true, enabled: true, has_permission: true });
  expect(kick).not.toHaveBeenCalled();
});

test('a backup carries both logins, and one that cannot be read does not keep back the other', async () => {
  await portalLoginCard.save(PORTAL);
  await sapLoginCard.save({ ...SAP, enabled: false });
  const copies = await exportSavedLogins();
  const sapCred = { ...SAP, enabled: false };
  expect(copies).toEqual({ ok: true, portalCred: { ...PORTAL, enabled: true }, sapCred });

  Object.assign(fake.storage.local.records.quorvalen_portal_cred as object, { ct: 'AAAA' });
  expect(await exportSavedLogins()).toEqual({ ok: true, portalCred: null, sapCred });

  await clearAll();
  const restored = await importSavedLogins({ portalCred: { email: PORTAL.email }, sapCred });
  expect(restored).toEqual({ ok: true, portalRestored: false, sapRestored: true });
  expect(await exportSavedLogins()).toEqual({ ok: true, portalCred: null, sapCred });
});
