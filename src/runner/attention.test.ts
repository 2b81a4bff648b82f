import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { newLogin } from '../../tests/world/tax-portal/login';
import { usePlatform } from '../shared/platform';
import { KEY_SUBMITTED, type SubmittedRecord } from '../submissions/records';
import { settleAttention } from './attention';
import { isRunBusy, runCycle } from './cycle/cycle';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
const ALWAYS = Number.POSITIVE_INFINITY;

let world: RunWorld;
let id: string;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  world = fakeRunWorld();
  world.portal.sent.verdict = 'Valid';
  usePlatform(world.platform);
  ({ id } = world.queue.add({ status: 'approved' }));
  return () => vi.useRealTimers();
});

/** Sends an invoice whose answer is lost, and lets the portal's list be silent for half an hour. */
async function loseInvoice({ arrives }: { arrives: boolean }): Promise<void> {
  const restore = world.portal.gateway.override(/documentsubmissions\/ui$/, (_request, own) => {
    if (arrives) own();
    return { status: 504 };
  });
  world.portal.sent.lagMs = ALWAYS;
  await runCycle('manual');
  restore();
  vi.setSystemTime(Date.now() + 31 * MINUTE);
  await runCycle('manual');
  const [record] = Object.values(world.platform.storage.local.records[KEY_SUBMITTED] as object);
  expect((record as SubmittedRecord).problem).toBe('NEEDS_ATTENTION');
  // He looks when the list can't lag any more.
  vi.setSystemTime(Date.now() + 120 * MINUTE);
  world.portal.login = newLogin();
}

const status = () => world.queue.items[0]!.status;

test('an invoice that the owner does not find on the portal is entered again', async () => {
  await loseInvoice({ arrives: false });
  expect(await settleAttention({ id, found: false })).toEqual({ ok: true });
  world.portal.sent.lagMs = 0;
  await vi.waitFor(() => expect(status()).toBe('valid'));
  expect(world.portal.sent.all).toHaveLength(1);
});

test('each of several lost invoices goes again once its owner has said so, though a run is under way', async () => {
  for (let count = 0; count < 7; count++) world.queue.add({ status: 'approved' });
  await loseInvoice({ arrives: false });
  for (const item of world.queue.items)
    expect(await settleAttention({ id: item.id, found: false })).toEqual({ ok: true });
  world.portal.sent.lagMs = 0;
  while (isRunBusy()) await new Promise((look) => setTimeout(look, 1));
  // Another run may have renewed a claim meanwhile, which then has to run out.
  vi.setSystemTime(Date.now() + 11 * MINUTE);
  world.portal.login = newLogin();
  await runCycle('manual');
  expect(world.queue.items.map((item) => item.status)).toEqual(Array(8).fill('valid'));
  expect(world.portal.sent.all).toHaveLength(8);
});

test.each([
  ['by its number, once the list has caught up', 0, false],
  ['by its id, out of the address of its page', ALWAYS, true],
])('an invoice that he finds goes on as submitted: %s', async (_name, lagMs, needsId) => {
  await loseInvoice({ arrives: true });
  world.portal.sent.lagMs = lagMs;
  const found = { id, found: true };
  if (needsId) {
    expect(await settleAttention(found)).toEqual({ ok: false, error: 'NOT_LISTED' });
    const [sent] = world.portal.sent.all;
    Object.assign(found, { uuid: `https://portal.example/documents/${sent!.uuid}/share/x` });
  }
  expect(await settleAttention(found)).toEqual({ ok: true });
  await vi.waitFor(() => expect(['submitted', 'valid']).toContain(status()));
  expect(world.portal.sent.all).toHaveLength(1);
});

test('an invoice that its page knows to be on the portal is not sent again, whatever the owner found', async () => {
  const { sent } = world.portal;
  sent.lagMs = ALWAYS;
  world.step = async (name, effect) => {
    const { length } = sent.all;
    const result = await effect();
    if (name.startsWith('script fetch') && sent.all.length > length)
      throw new Error('The page stands still.');
    return result;
  };
  await runCycle('manual');
  world.step = (_name, effect) => effect();
  const { page } = world;
  world.page = 'the next one';
  vi.setSystemTime(Date.now() + 31 * MINUTE);
  await runCycle('manual');
  world.page = page;
  expect(await settleAttention({ id, found: false })).toEqual({ ok: true });
  await vi.waitFor(() => expect(status()).toBe('submitted'));
  expect(sent.all).toHaveLength(1);
});

test('a second "not found" that comes late leaves the new attempt alone', async () => {
  await loseInvoice({ arrives: false });
  const { portal } = world;
  let recalls = 0;
  let answerLate = () => undefined as unknown;
  world.step = async (name, effect) => {
    if (name === 'script recall' && ++recalls === 2)
      await new Promise((resolve) => (answerLate = () => resolve(0)));
    return effect();
  };
  const presses = [1, 2].map(() => settleAttention({ id, found: false }));
  await vi.waitFor(() => expect(status()).toBe('submitted'));
  answerLate();
  expect(await Promise.all(presses)).toEqual([{ ok: true }, { ok: true }]);
  portal.sent.lagMs = 0;
  await runCycle('manual');
  await vi.waitFor(() => expect(status()).toBe('valid'));
  expect(portal.sent.all).toHaveLength(1);
});

test('an older invalid copy that the owner points to is not taken for the lost document', async () => {
  const { sent } = world.portal;
  sent.verdict = 'Invalid';
  await runCycle('manual');
  world.queue.items[0]!.status = 'approved';
  await loseInvoice({ arrives: true });
  const found = { id, found: true, uuid: sent.all[0]!.uuid };
  expect(await settleAttention(found)).toEqual({ ok: false, error: 'OTHER_DOCUMENT' });
});
