import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import { type SentDocument, sentDocument } from '../../../tests/world/tax-portal/gateway/sent-documents';
import { KEY_TOKEN } from '../../core/account/account-record';
import { linkWithEmptyQueue } from '../../queue/new-account';
import { KEY_SIGN_BROKEN } from '../../queue/records';
import { qSync } from '../../queue/sync';
import { usePlatform } from '../../shared/platform';
import { KEY_SUBMITTED, type SubmittedRecord } from '../../submissions/records';
import { getRun } from '../../submissions/run-record';
import { runCycle } from '../cycle/cycle';
import { pollPendingSubmitted } from './status-watch';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
const signatureFault = { errorCode: '4043', error: 'Certificate is not valid' };
let world: RunWorld;
let local: Record<string, unknown>;

/** A run has entered two invoices, and the portal still looks at them. */
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  world = fakeRunWorld();
  usePlatform(world.platform);
  local = world.platform.storage.local.records;
  for (let count = 0; count < 2; count++) world.queue.add({ status: 'approved' });
  await runCycle('manual');
  return () => void vi.useRealTimers();
});

const judge = (index: number, verdict: Partial<SentDocument>) =>
  Object.assign(world.portal.sent.all[index]!, verdict);
const isWatched = async () => Boolean(await world.platform.alarms.get('quorvalen-status-watch'));
const finals = () =>
  Object.values(local[KEY_SUBMITTED] as Record<string, SubmittedRecord>).map(({ final }) => final);

test('a verdict that comes later is told everywhere, and the watch ends with the last', async () => {
  expect(await getRun()).toMatchObject({ phase: 'done', portal_state: 'submitted', portal_pending: 2 });
  judge(0, { status: 'Valid' });
  await pollPendingSubmitted();
  expect(await getRun()).toMatchObject({ portal_state: 'submitted', portal_pending: 1, portal_valid: 1 });
  expect(await isWatched()).toBe(true);
  judge(1, {
    status: 'Invalid',
    validationSteps: [
      { name: 'Core', status: 'Valid' },
      {
        name: 'Code Validator',
        status: 'Invalid',
        error: { innerError: [{ error: 'No code' }, { errorCode: '77' }] },
      },
      { step: 'Total', status: 'invalid', error: { error: 'Off by one' } },
    ],
  });
  await pollPendingSubmitted();
  expect(world.queue.items).toMatchObject([
    { status: 'valid' },
    { status: 'invalid', error_text: 'Code Validator: No code | 77 ; Total: Off by one' },
  ]);
  const run = await getRun();
  expect(run).toMatchObject({ portal_state: 'valid', portal_valid: 1, portal_invalid: 1 });
  expect(run.text).toMatch(/قبلت فاتورة واحدة ورفضت فاتورة/);
  expect(await isWatched()).toBe(false);
  expect(local).not.toHaveProperty(KEY_SIGN_BROKEN);
});

test('an invoice that its buyer refused by then is no invalid one, which could be entered again', async () => {
  judge(0, { status: 'Rejected', documentStatusReason: 'Wrong goods' });
  judge(1, { status: 'Cancelled' });
  await pollPendingSubmitted();
  expect(world.queue.items.map(({ status }) => status)).toEqual(['cancelled', 'cancelled']);
  expect(world.queue.calls.at(-2)).toMatchObject({ operation: 'cancel', fields: { reason: 'Wrong goods' } });
  expect(await getRun()).toMatchObject({ portal_state: '', portal_pending: 0, portal_invalid: 0 });
  expect(await isWatched()).toBe(false);
});

test('a refused signature keeps this version from approving anything by itself', async () => {
  judge(0, {
    status: 'Invalid',
    validationSteps: [{ name: 'Sign', status: 'Invalid', error: { innerError: [signatureFault] } }],
  });
  await pollPendingSubmitted();
  expect(local[KEY_SIGN_BROKEN]).toMatchObject({
    version: '0.1.12',
    reason: 'Sign: Certificate is not valid',
  });
});

test("a document's own page settles what the list does not know yet", async () => {
  world.portal.gateway.override(/recent$/, { status: 204 });
  judge(0, { status: 'Valid' });
  await pollPendingSubmitted();
  expect(finals()).toEqual(['valid', undefined]);
});

test("another company's login judges nothing of ours, even under the same number", async () => {
  world.portal.login!.taxRin = '204815733';
  world.portal.sent.all = [sentDocument('INV-0001', { status: 'Valid', issuerId: '204815733' })];
  await pollPendingSubmitted();
  expect(finals()).toEqual([undefined, undefined]);
});

test('a verdict that the queue refuses five times is told no more', async () => {
  judge(0, { status: 'Valid' });
  world.queue.items[0]!.status = 'approved';
  for (let reading = 0; reading < 5; reading++) {
    expect(finals()).toEqual([undefined, undefined]);
    await pollPendingSubmitted();
  }
  expect(finals()).toEqual(['unsettled', undefined]);
});

test('after half an hour only runs ask again', async () => {
  vi.setSystemTime(Date.now() + 30 * MINUTE);
  judge(0, { status: 'Valid' });
  await pollPendingSubmitted();
  expect([finals(), await isWatched()]).toEqual([[undefined, undefined], false]);
  await runCycle('feed');
  expect(finals()).toEqual(['valid', undefined]);
});

test('reasons that the account server never got are read once they can be', async () => {
  const item = world.queue.add({
    status: 'invalid',
    eta_uuid: 'OLD',
    internal_id: 'OLD-1',
    error_text: 'Invalid',
  });
  const raw = world.portal.gateway.override(/OLD\/raw$/, { status: 500 });
  for (let run = 0; run < 4; run++) {
    vi.setSystemTime(Date.now() + 2 * MINUTE);
    await runCycle('feed');
  }
  raw();
  expect(item.error_text).toBe('Invalid');
  world.portal.sent.all.push(
    sentDocument('OLD-1', { uuid: 'OLD', validationSteps: [{ name: 'Core', status: 'Invalid' }] }),
  );
  await runCycle('manual');
  expect(item.error_text).toBe('Invalid');
  world.platform.runtime.manifest.version = '0.1.13';
  await runCycle('manual');
  expect(item.error_text).toBe('Core: Invalid');
});

test('what a run finds out is told to its own account, also when another one is linked meanwhile', async () => {
  const bare = { status: 'invalid', eta_uuid: 'OLD', internal_id: 'OLD-1', error_text: 'Invalid' } as const;
  const item = world.queue.add(bare);
  const validationSteps = [{ name: 'Core', status: 'Invalid' }];
  world.portal.sent.all.push(sentDocument('OLD-1', { uuid: 'OLD', validationSteps }));
  world.portal.gateway.override(/OLD\/raw$/, async (_request, own) => {
    await linkWithEmptyQueue({ [KEY_TOKEN]: 'another account' });
    return own();
  });
  await runCycle('manual');
  expect(item.error_text).toBe('Core: Invalid');
});

test('documents without a verdict do not hold up the others', async () => {
  const names = Array.from({ length: 45 }, (_, index) => `OLD-${index}`);
  world.portal.sent.all = names.map((name, index) =>
    sentDocument(name, { uuid: name, status: index < 30 ? 'Submitted' : 'Valid' }),
  );
  const items = names.map((name) => world.queue.add({ status: 'submitted', eta_uuid: name }));
  await qSync();
  const waiting = { state: 'submitted', at: Date.now(), reported: true };
  local[KEY_SUBMITTED] = Object.fromEntries(
    names.map((name, index) => [name, { ...waiting, uuid: name, item_id: items[index]!.id }]),
  );
  for (let reading = 0; reading < 2; reading++) await pollPendingSubmitted();
  expect(finals().filter((final) => final === 'valid')).toHaveLength(15);
});
