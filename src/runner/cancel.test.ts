import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { sentDocument } from '../../tests/world/tax-portal/gateway/sent-documents';
import { KEY_Q_ITEMS } from '../queue/records';
import { qSync } from '../queue/sync';
import { usePlatform } from '../shared/platform';
import { cancelQueueItem } from './cancel';

const page = vi.hoisted(() => ({ isLoading: false }));
vi.mock('../shared/pause', () => ({ pause: async () => Object.assign(page, { isLoading: false }) }));

let world: RunWorld;
let id: string;

beforeEach(async () => {
  world = fakeRunWorld();
  usePlatform(world.platform);
  world.portal.sent.all = [sentDocument('INV-1', { uuid: 'U1', status: 'Valid' })];
  ({ id } = world.queue.add({ status: 'valid', eta_uuid: 'U1' }));
  await qSync();
});

const cancel = (changes: object = {}) =>
  cancelQueueItem({ id, uuid: ' U1 ', confirmed: true, reason: ' ', ...changes });
const shownStatus = () =>
  (world.platform.storage.local.records[KEY_Q_ITEMS] as Record<string, { status: string }>)[id]?.status;

test('a document is withdrawn on the portal, and then in the queue', async () => {
  expect(await cancel()).toEqual({ ok: true, uuid: 'U1', status: 'cancelled' });
  expect(world.portal.sent.all[0]).toMatchObject({
    status: 'Cancelled',
    documentStatusReason: 'إلغاء بطلب المستخدم',
  });
  expect([world.queue.items[0]!.status, shownStatus()]).toEqual(['cancelled', 'cancelled']);
});

test('a queue that does not follow is told apart from a portal that did not cancel', async () => {
  world.queue.intercept = (operation) =>
    operation === 'cancel' ? { status: 409, body: { ok: false, error: 'LOCKED' } } : undefined;
  expect(await cancel()).toEqual({ ok: false, error: 'LOCKED', portalCancelled: true });
  expect(shownStatus()).toBe('cancelled');
});

test.each([
  [{ confirmed: 'true' }, { error: 'CONFIRM_REQUIRED' }],
  [{ uuid: ' ' }, { error: 'UUID_REQUIRED' }],
  [{ uuid: 'U2' }, { error: 'PORTAL_CANCEL_FAILED', status: 400 }],
])('with %j nothing is cancelled: %j', async (changes, refusal) => {
  expect(await cancel(changes)).toMatchObject({ ok: false, ...refusal });
  expect([world.portal.sent.all[0]!.status, shownStatus()]).toEqual(['Valid', 'valid']);
});

test.each([
  ["the queue's", /^POST .*invoices/],
  ["the portal's", /^PUT .*state$/],
])(
  'a cancellation reaches the queue when the owner asks again after %s answer was lost',
  async (_whose, lost) => {
    world.step = async (name, effect) => {
      const answer = name.startsWith('POST') ? undefined : await effect();
      if (lost.test(name)) throw new Error('Lost');
      return answer;
    };
    await cancel();
    world.step = (_name, effect) => effect();
    expect(await cancel()).toMatchObject({ ok: true });
    expect([world.queue.items[0]!.status, shownStatus()]).toEqual(['cancelled', 'cancelled']);
  },
);

test('a call that the loading page took with it is made again once the new page is there', async () => {
  page.isLoading = true;
  world.step = (name, effect) => {
    if (name.startsWith('PUT') && page.isLoading) throw new Error('Failed to fetch');
    return effect();
  };
  expect(await cancel()).toMatchObject({ ok: true, status: 'cancelled' });
});
