import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { clearAll, portalLogin, sapLogin } from './login-store';
import { maskIdentity } from './mask';
import { isExactPortalLoginOrigin, isExactSapAppOrigin, isExactSapLoginOrigin } from './origins';
import type { CredentialRow } from './records';

const OWNER = 'owner@shop.example';
let fake: FakePlatform;
const row = () => fake.storage.local.records.quorvalen_portal_cred as CredentialRow;

beforeEach(async () => {
  fake = fakePlatform();
  usePlatform(fake);
  await clearAll();
});

test('two first saves at once share one key, so that the record that stays can be opened', async () => {
  await Promise.all([portalLogin.save(OWNER, 'first'), portalLogin.save(OWNER, ' second ')]);
  expect(await portalLogin.decrypt()).toMatchObject({ ok: true, email: OWNER, password: ' second ' });
  expect(JSON.stringify(fake.storage.local.records)).not.toMatch(/second|owner/);
});

test.each([
  ['portal', 'INVALID_EMAIL', 'no-at-sign', 'secret'],
  ['portal', 'INVALID_EMAIL', `a@${'b'.repeat(253)}`, 'secret'],
  ['portal', true, ` a@${'b'.repeat(252)} `, 'secret'],
  ['portal', 'INVALID_PASSWORD', OWNER, ''],
  ['portal', 'INVALID_PASSWORD', OWNER, 'x'.repeat(513)],
  ['portal', true, OWNER, 'x'.repeat(512)],
  ['sap', 'INVALID_USERNAME', 'u', 'secret'],
  ['sap', true, 'us', 'secret'],
])('%s: saving answers %s', async (profile, outcome, identity, password) => {
  const answer = await (profile === 'sap' ? sapLogin : portalLogin).save(identity, password);
  expect(answer.ok || answer.error).toBe(outcome);
});

test('a failure stays until the owner saves anew or asks for another try', async () => {
  expect(await portalLogin.markFailed('x')).toEqual({ ok: false, error: 'NOT_SAVED' });
  await portalLogin.save(OWNER, 'secret');
  await Promise.all([portalLogin.markFailed('r'.repeat(300)), portalLogin.setEnabled(false)]);
  expect(await portalLogin.status()).toMatchObject({
    enabled: false,
    auto_failed: true,
    fail_reason: 'r'.repeat(240),
  });
  expect(await portalLogin.setEnabled(true)).toMatchObject({ enabled: true, auto_failed: true });
  const retry = await portalLogin.setEnabled(true, { resetFailure: true });
  expect(retry).toMatchObject({ auto_failed: false, fail_reason: '' });
  await portalLogin.markFailed('');
  expect(row().fail_reason).toBe('LOGIN_FAILED');
  expect(await portalLogin.save(OWNER, 'new')).toMatchObject({ auto_failed: false });
});

test('an attempt that was cut off while typing counts as failed', async () => {
  await portalLogin.save(OWNER, 'secret');
  expect(await portalLogin.beginTyping()).toMatchObject({ auto_failed: false });
  await portalLogin.endTyping();
  expect(await portalLogin.beginTyping()).toMatchObject({ auto_failed: false });
  expect(await portalLogin.beginTyping()).toMatchObject({
    auto_failed: true,
    fail_reason: 'LOGIN_INTERRUPTED',
  });
});

test('an attempt says nothing of a login that was saved while it ran', async () => {
  await portalLogin.save(OWNER, 'old');
  const attempt = { savedAt: row().saved_at - 1 };
  await portalLogin.beginTyping(attempt);
  expect(await portalLogin.markFailed('x', attempt)).toMatchObject({ auto_failed: false });
  expect(row()).not.toHaveProperty('typing');
});

test('a record opens only with its own key, label and bytes', async () => {
  await portalLogin.save(OWNER, 'secret');
  const copy = structuredClone(row());
  expect(await portalLogin.decrypt({ aad: 'another' })).toEqual({ ok: false, error: 'DECRYPT_FAILED' });
  await portalLogin.clear();
  fake.storage.local.records.quorvalen_portal_cred = copy;
  expect(await portalLogin.decrypt()).toEqual({ ok: false, error: 'KEY_MISSING' });
  fake.storage.local.records.quorvalen_portal_cred = { ...copy, iv: '' };
  expect(await portalLogin.status()).toMatchObject({ saved: false, email_masked: '' });
});

test.each([
  ['', ''],
  [' ab@shop.example ', 'a***@shop.example'],
  ['owner@shop.example', 'ow***@shop.example'],
  ['us', 'u***'],
  ['@handle', '@h***'],
])('"%s" is shown as "%s"', (identity, masked) => {
  expect(maskIdentity(identity)).toBe(masked);
});

test.each([
  ['https://id.eta.gov.eg/Account/Login?x=1', [true, false, false]],
  ['http://id.eta.gov.eg/', [false, false, false]],
  ['https://id.eta.gov.eg:8443/', [false, false, false]],
  ['https://id.eta.gov.eg.evil.example/', [false, false, false]],
  ['https://id.eta.gov.eg@evil.example/', [false, false, false]],
  ['https://login.core-taxation.example:8080/auth', [false, true, false]],
  ['https://login.core-taxation.example/auth', [false, true, false]],
  ['https://core-taxation.example:44300/sap', [false, false, true]],
  ['https://core-taxation.example:8080/', [false, false, false]],
  ['not an address', [false, false, false]],
])('%s is the login page of portal, core taxation, or its application: %j', (address, expected) => {
  const tests = [isExactPortalLoginOrigin, isExactSapLoginOrigin, isExactSapAppOrigin];
  expect(tests.map((matches) => matches(address))).toEqual(expected);
});
