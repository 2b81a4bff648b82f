import { beforeEach, expect, test } from 'vitest';
import { fakeAccountServer } from '../../../tests/fakes/account-server';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { refreshPublicBroadcasts } from './broadcasts';
import { KEY_BROADCASTS } from './broadcasts-record';

const old = { items: [{ id: 'old', title_ar: 'قديم' }], fetched_at: 1 };
const titled = (count: number) =>
  Array.from({ length: count }, (_, at) => ({ id: `b${at}`, title_ar: 'خبر' }));
const untitled = [{ id: 'x' }, { id: 5, title_ar: 'خبر' }, 'x'];

let platform: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records[KEY_BROADCASTS] = old;
  server = fakeAccountServer();
});

test.each([
  ['well-formed ones are kept', { ok: true, broadcasts: [...untitled, ...titled(9)] }, 12, titled(9)],
  ['the first ten are kept', { ok: true, broadcasts: titled(25) }, 25, titled(10)],
  ['an empty list empties', { ok: true, broadcasts: [] }, 0, []],
  ['no list changes nothing', { ok: true }, null, old.items],
  ['a refusal changes nothing', { ok: false, broadcasts: [] }, null, old.items],
  ['a page changes nothing', '<html>', null, old.items],
])('%s', async (_name, body, count, items) => {
  server.answer = async () => ({ body });
  expect(await refreshPublicBroadcasts()).toEqual(count === null ? { ok: false } : { ok: true, count });
  expect(platform.storage.local.records[KEY_BROADCASTS]).toMatchObject({ items });
  expect(server.requests[0]).toMatchObject({
    token: '',
    endpoint: expect.stringMatching(/&ext_version=0\.1\.12$/),
  });
});

test('broadcasts that could not be stored are no success', async () => {
  server.answer = async () => ({ body: { ok: true, broadcasts: titled(1) } });
  platform.storage.local.writeError = 'disk full';
  expect(await refreshPublicBroadcasts()).toEqual({ ok: false });
});
