import { beforeEach, expect, test, vi } from 'vitest';
import { fakeAccountServer } from '../../../tests/fakes/account-server';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { KEY_HOST_HWID, KEY_HOST_POLICY, KEY_HOST_STATE } from '../host-update/host-records';
import { neighbours } from '../neighbours';
import { KEY_ACCOUNT, KEY_TOKEN } from './account-record';
import { KEY_BROADCASTS } from './broadcasts-record';
import { checkIn, refreshAccount } from './check-in';
import { wipeLink } from './link';

let platform: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;

beforeEach(() => {
  vi.restoreAllMocks();
  platform = fakePlatform();
  usePlatform(platform);
  Object.assign(platform.storage.local.records, {
    [KEY_TOKEN]: 'token-a',
    [KEY_ACCOUNT]: { linked: true, email: 'known@b.eg', checked_at: 1 },
  });
  server = fakeAccountServer();
});

test('without a link the server is not asked', async () => {
  delete platform.storage.local.records[KEY_TOKEN];
  expect(await checkIn()).toEqual({ ok: false, error: 'NOT_LINKED' });
  expect(server.requests).toEqual([]);
});

test('the server learns the versions, the device and the hardware id, but no path', async () => {
  platform.storage.local.records[KEY_HOST_STATE] = {
    host: { version: '1.4.0', os: 'linux', protocol: 2, path: '/home/mona/signer', stray: ['/opt/signer'] },
  };
  platform.storage.local.records[KEY_HOST_HWID] = '0123456789abcdef';
  await checkIn();
  const [{ token, body }] = server.requests as [(typeof server.requests)[0]];
  expect(token).toBe('token-a');
  expect(body).toMatchObject({
    ext_version: '0.1.12',
    device_id: expect.stringMatching(/^[0-9a-f]{32}$/),
    hwid: '0123456789abcdef',
    host: { version: '1.4.0', stray: true },
  });
  expect(JSON.stringify(body)).not.toContain('signer');
});

test.each([
  [
    { company_id: 12, role: 'owner' },
    { email: 'known@b.eg', company_id: '12', member_email: '', role: 'owner' },
  ],
  [
    { email: 'new@b.eg', company_id: 12.5, is_seller: 'false' },
    { email: 'new@b.eg', company_id: '' },
  ],
  [
    { email: 'new@b.eg', is_seller: false, local_first: true },
    { is_seller: false, local_first: true },
  ],
  [{ company_id: ' 012 ', local_first: 1 }, { company_id: ' 012 ' }],
])('account fields %j', async (fields, stored) => {
  const syncRuntime = vi.spyOn(neighbours.localFirst, 'syncRuntime');
  server.answer = async () => ({ body: { ok: true, ...fields } });
  expect(await checkIn()).toEqual({ ok: true });
  const account = platform.storage.local.records[KEY_ACCOUNT] as object;
  expect(account).toMatchObject({ linked: true, ...stored });
  expect('is_seller' in account).toBe('is_seller' in stored);
  expect('local_first' in account).toBe('local_first' in stored);
  expect(syncRuntime).toHaveBeenCalledWith(account);
});

test.each([
  [{ status: 200, body: { ok: false, error: 'SUSPENDED', reason: 'x', email: 'a@b.eg' } }, 'SUSPENDED'],
  [{ status: 429, body: { reason: 'TOO_MANY' } }, 'TOO_MANY'],
  [{ status: 503, body: '<html>' }, 'HTTP_503'],
  [{ status: 200, body: { ok: true } }, 'HTTP_200'],
])('the answer %j leaves the account as it is', async (answer, error) => {
  const before = structuredClone(platform.storage.local.records[KEY_ACCOUNT]);
  server.answer = async () => answer;
  expect(await checkIn()).toEqual({ ok: false, error });
  expect(platform.storage.local.records[KEY_ACCOUNT]).toEqual(before);
});

test('a lost connection is told', async () => {
  server.answer = async () => {
    throw new TypeError('Failed to fetch');
  };
  expect(await checkIn()).toEqual({ ok: false, error: 'NETWORK' });
});

test('policy, broadcasts and support summary are applied even from an answer without account', async () => {
  const applySummary = vi.spyOn(neighbours.support, 'applySummary');
  server.answer = async () => ({
    status: 503,
    body: {
      host_policy: { min: '1.2.0' },
      broadcasts: [{ id: 'b1', title_ar: 'صيانة', severity: 'high' }],
      support: { awaiting_user: 2 },
    },
  });
  await checkIn();
  expect(platform.storage.local.records).toMatchObject({
    [KEY_HOST_POLICY]: { min: '1.2.0' },
    [KEY_BROADCASTS]: { items: [{ id: 'b1', title_ar: 'صيانة', severity: 'high' }] },
  });
  expect(applySummary).toHaveBeenCalledWith({ awaiting_user: 2 });
});

test.each([
  ['an unlink', () => wipeLink(), undefined],
  [
    'a link to another account',
    async () => {
      const other = { linked: true, email: 'other@b.eg', checked_at: 5 };
      Object.assign(platform.storage.local.records, { [KEY_TOKEN]: 'token-b', [KEY_ACCOUNT]: other });
    },
    { linked: true, email: 'other@b.eg', checked_at: 5 },
  ],
])('an answer that arrives after %s is dropped', async (_name, change, account) => {
  const applySummary = vi.spyOn(neighbours.support, 'applySummary');
  server.answer = async () => {
    await change();
    return { body: { ok: true, email: 'a@b.eg', company_id: 1, support: { awaiting_user: 2 } } };
  };
  expect(await checkIn()).toEqual({ ok: false, error: 'NOT_LINKED' });
  expect(platform.storage.local.records[KEY_ACCOUNT]).toEqual(account);
  expect(applySummary).not.toHaveBeenCalled();
});

test('triggers during a check-in share one that follows it', async () => {
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  server.answer = async () => {
    await held;
    return { status: 503 };
  };
  const running = refreshAccount();
  await vi.waitFor(() => expect(server.requests).toHaveLength(1));
  const followers = [refreshAccount(), refreshAccount()];
  release();
  await Promise.all([running, ...followers]);
  expect(server.requests).toHaveLength(2);
});
