import { beforeEach, expect, test, vi } from 'vitest';
import { fakeInvoiceQueue } from '../../../tests/fakes/invoice-queue';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import type { InvoiceQueue } from '../../../tests/world/account-server/invoice-queue';
import { KEY_TOKEN } from '../../core/account/account-record';
import { neighbours } from '../../core/neighbours';
import { KEY_HALTED } from '../../core/sign-gate/halt';
import { usePlatform } from '../../shared/platform';
import { KEY_RUN } from '../../submissions/records';
import { qDecide } from '../decide';
import {
  KEY_CONNECTOR_RULES,
  KEY_MODE,
  KEY_Q_APPROVE_WAIT,
  KEY_Q_RESIGN,
  KEY_Q_RETRIED,
  KEY_SIGN_BROKEN,
} from '../records';
import { qSync } from '../sync';

const TOKEN = { certificate: 'present', tries_left: 5, pin_state: 'ok' };

let platform: FakePlatform;
let server: InvoiceQueue;
const stored = () => platform.storage.local.records;
const store = (records: object) => void Object.assign(stored(), records);
const statuses = () => server.items.map(({ status }) => status);

/** What the signing application answers; the running version is 0.1.12. */
function signerSays(token: object, answer: object = {}) {
  platform.native.onRequest = (_request, port) =>
    port.answer({ ok: true, pin_saved: true, stdout: JSON.stringify(token), ...answer });
}

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  server = fakeInvoiceQueue();
  Object.assign(stored(), { [KEY_TOKEN]: 'token-a', [KEY_MODE]: 'auto' });
  signerSays(TOKEN);
});

test('approves what its source or the owner’s rule allows, each once', async () => {
  stored()[KEY_CONNECTOR_RULES] = { odoo: { auto_approve: true }, woo: {} };
  for (const source of ['dranto', 'Kavro', 'Odoo', 'woo', 'constructor']) server.add({ source });
  server.add({ problems: ['BUYER_TAX_ID_INVALID'] });
  const kick = vi.spyOn(neighbours.runner, 'kick');
  await qSync();
  expect(statuses()).toEqual(['approved', 'approved', 'approved', ...Array(3).fill('queued_review')]);
  expect(kick).toHaveBeenCalledOnce();

  server.items[0]!.status = 'queued_review';
  await qSync();
  expect(statuses()[0]).toBe('queued_review');
  expect(kick).toHaveBeenCalledOnce();
});

test.each([
  ['no token', () => signerSays({}), 'TOKEN_MISSING', 'الفلاشة مش متوصلة.'],
  ['no reader', () => signerSays({}, { ok: false, error: 'No USB Token reader found' }), 'TOKEN_MISSING'],
  ['no driver', () => signerSays({}, { ok: false, error: 'BRIDGE_NOT_FOUND' }), 'HOST_NOT_INSTALLED'],
  ['an answer out of order', () => signerSays({}, { stdout: 'no JSON' }), 'HOST_ERROR'],
  ['two tries left', () => signerSays({ ...TOKEN, tries_left: 2 }), 'TOKEN_PIN_LOW'],
  ['no try left', () => signerSays({ ...TOKEN, tries_left: 0 }, { pin_saved: false }), 'TOKEN_LOCKED'],
  ['the last try', () => signerSays({ ...TOKEN, pin_state: 'FINAL_TRY' }), 'TOKEN_PIN_LOW'],
  ['unknown tries', () => signerSays({ certificate: 'present' }), 'TOKEN_PIN_TRIES_UNKNOWN'],
  ['no saved PIN', () => signerSays({ certificate: 'present' }, { pin_saved: false }), 'PIN_NOT_SAVED'],
  ['a halt', () => store({ [KEY_HALTED]: { code: 'PIN_LOCKED' } }), 'HALTED'],
  ['refused signatures', () => store({ [KEY_SIGN_BROKEN]: { version: '0.1.12' } }), 'SIGNATURE_BROKEN'],
])('with %s nothing is approved, and the owner learns why', async (_what, arrange, code, text = '') => {
  server.add();
  server.add({ status: 'failed', error_text: 'VERIFY_FAILED: X', error_client_version: '0.1.11' });
  arrange();
  expect(await qSync()).toMatchObject({ ok: true, waiting: code, retried: 0 });
  expect(statuses()).toEqual(['queued_review', 'failed']);
  expect(stored()[KEY_Q_APPROVE_WAIT]).toMatchObject({ code, text_ar: expect.stringContaining(text) });
  expect(platform.native.requests.length).toBeLessThan(2);

  delete stored()[KEY_HALTED];
  delete stored()[KEY_SIGN_BROKEN];
  signerSays(TOKEN);
  expect(await qSync()).toMatchObject({ waiting: '', retried: 1 });
  expect(statuses()).toEqual(['approved', 'approved']);
  expect(stored()).not.toHaveProperty(KEY_Q_APPROVE_WAIT);
});

test('new invoices whose approval never reached the server are approved by the next refresh that reads its table', async () => {
  for (let count = 0; count < 30; count++) server.add();
  let calls = 0;
  server.intercept = (operation) =>
    operation === 'approve' && ++calls === 2 ? { status: 500, body: {} } : undefined;
  await qSync();
  expect(statuses().filter((status) => status === 'approved')).toHaveLength(25);
  const [first] = server.items;
  first!.status = 'queued_review';
  server.items.at(-1)!.status = 'rejected';
  server.intercept = (operation) => (operation === 'table' ? { status: 500, body: {} } : undefined);
  await qSync();
  expect(statuses().filter((status) => status === 'approved')).toHaveLength(24);
  server.intercept = () => undefined;
  await qSync();
  expect(statuses().filter((status) => status !== 'approved')).toEqual(['queued_review', 'rejected']);
});

test('a retry that never reached the server is not used up', async () => {
  stored()[KEY_MODE] = 'review';
  const item = server.add({
    status: 'failed',
    error_text: '"PORTAL_REFUSED: x',
    error_client_version: '0.1.9',
  });
  server.intercept = (operation) => (operation === 'approve' ? { status: 500, body: {} } : undefined);
  expect(await qSync()).toMatchObject({ retried: 0 });
  expect(stored()[KEY_Q_RETRIED]).toEqual({});
  store({ [KEY_RUN]: { phase: 'blocked', code: 'VERIFY_FAILED', done: 2 } });
  server.intercept = () => undefined;
  expect(await qSync()).toMatchObject({ retried: 1 });
  // What stopped the older version's run doesn't stop this one's.
  expect(stored()[KEY_RUN]).toMatchObject({ phase: 'idle', code: '', done: 2 });
  // It fails again under this version.
  Object.assign(item, { status: 'failed' });
  expect(await qSync()).toMatchObject({ retried: 0 });
});

test('the owner approves 60 invoices in three calls; refused ones are signed anew', async () => {
  stored()[KEY_MODE] = 'review';
  for (let count = 0; count < 59; count++) server.add();
  const refused = server.add({ status: 'invalid', internal_id: 'INV-X', error_text: 'Wrong total' });
  await qSync();
  server.calls.length = 0;
  const ids = server.items.map(({ id }) => id);
  expect(await qDecide('approve', [...ids, 'not-an-id'])).toMatchObject({ ok: true, done: 60 });
  const approvals = server.calls.filter(({ operation }) => operation === 'approve');
  expect(approvals.map(({ fields }) => (fields.ids as string[]).length)).toEqual([25, 25, 10]);
  expect(stored()[KEY_Q_RESIGN]).toEqual({ [refused.id]: true, 'INV-X': true });
  expect(await qDecide('reject', ['not-an-id'])).toEqual({ ok: false, error: 'NO_IDS' });
});
