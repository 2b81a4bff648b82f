import { beforeEach, describe, expect, test, vi } from 'vitest';
import { fakeAccountServer } from '../../../tests/fakes/account-server';
import { EXTENSION_ID, type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN } from '../../logins/records';
import { type Sender, usePlatform } from '../../shared/platform';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { neighbours } from '../neighbours';
import { KEY_ACCOUNT, KEY_NOTICE, KEY_TOKEN, KEY_VERIFY } from './account-record';
import { KEY_CONSENT } from './consent';
import { linkAccount, wipeLink } from './link';

const { origin, tokenPrefix } = ACCOUNT_SERVER;
const TOKEN = tokenPrefix + 'x'.repeat(16);
const PAGE = `${origin}/account/extension-sync.php?suite=1`;
const FORBIDDEN = { ok: false, error: 'FORBIDDEN_SENDER' };
const LINKED = { ok: true, linked: true };

let platform: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;

beforeEach(() => {
  vi.restoreAllMocks();
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records[KEY_CONSENT] = { agreed: true, at: 1, ver: 2 };
  server = fakeAccountServer();
  server.answer = async () => ({ status: 503 });
});

function from(changes: Partial<Sender> = {}): Sender {
  return { id: EXTENSION_ID, origin, url: PAGE, frameId: 0, tab: { id: 3 } as chrome.tabs.Tab, ...changes };
}

test.each<[string, Partial<Sender>, object]>([
  ['the sync page', {}, LINKED],
  [
    'the French page with a fragment',
    { url: `${origin}/fr/account/extension-sync.php?suite=1#done` },
    LINKED,
  ],
  ['the page with a further parameter', { url: `${PAGE}&from=google` }, LINKED],
  ['another parameter first', { url: `${origin}/account/extension-sync.php?a=1&suite=1` }, FORBIDDEN],
  ['a longer value', { url: `${PAGE}0` }, FORBIDDEN],
  ['an unknown language', { url: `${origin}/xx/account/extension-sync.php?suite=1` }, FORBIDDEN],
  ['another page', { url: `${origin}/account/login.php?suite=1` }, FORBIDDEN],
  ['a frame', { frameId: 4 }, FORBIDDEN],
  ['no tab', { tab: undefined }, FORBIDDEN],
  ['another extension', { id: 'another' }, FORBIDDEN],
  ['a host that begins alike', { origin: `${origin}.evil.example` }, FORBIDDEN],
])('a link from %s', async (_name, sender, reply) => {
  expect(await linkAccount({ token: TOKEN, email: 'a@b.eg' }, from(sender))).toEqual(reply);
  expect(platform.storage.local.records[KEY_TOKEN]).toBe(reply === LINKED ? TOKEN : undefined);
});

test.each([
  ['of the longest length', tokenPrefix + '~'.repeat(2000), true],
  ['too short', tokenPrefix + 'x'.repeat(15), false],
  ['too long', tokenPrefix + 'x'.repeat(2001), false],
  ['with a space', `${TOKEN} x`, false],
  ['with a line end', `${TOKEN}\n`, false],
  ['without prefix', 'x'.repeat(40), false],
  ['that is no text', { token: TOKEN }, false],
])('a token %s', async (_name, token, taken) => {
  expect(await linkAccount({ token, email: '' }, from())).toEqual(
    taken ? LINKED : { ok: false, error: 'BAD_TOKEN' },
  );
});

test.each([[undefined], [{ agreed: false }], [{ agreed: 'true' }]])(
  'consent %j links nothing',
  async (consent) => {
    platform.storage.local.records[KEY_CONSENT] = consent;
    expect(await linkAccount({ token: TOKEN }, from())).toEqual({ ok: false, error: 'CONSENT_REQUIRED' });
    expect(platform.storage.local.records).not.toHaveProperty(KEY_TOKEN);
  },
);

test('a new link takes the place of the old one and of its notices, whatever the check-in brings', async () => {
  Object.assign(platform.storage.local.records, {
    [KEY_TOKEN]: 'old',
    [KEY_ACCOUNT]: { linked: true, email: 'old@b.eg', company_id: '7', checked_at: 1 },
    [KEY_NOTICE]: { code: 'LINK_ENDED', at: 1 },
    [KEY_VERIFY]: { strikes: 1, at: 1 },
  });
  const forget = vi.spyOn(neighbours.support, 'forget');
  expect(await linkAccount({ token: TOKEN, email: 'n'.repeat(300) }, from())).toEqual(LINKED);
  expect(forget).toHaveBeenCalledTimes(1);
  expect(platform.storage.local.records).toMatchObject({
    [KEY_TOKEN]: TOKEN,
    [KEY_ACCOUNT]: { linked: true, email: 'n'.repeat(254), checked_at: expect.any(Number) },
  });
  expect(platform.storage.local.records).not.toHaveProperty(KEY_NOTICE);
  expect(platform.storage.local.records).not.toHaveProperty(KEY_VERIFY);
});

test('a link that cannot be stored is reported', async () => {
  platform.storage.local.writeError = 'disk full';
  await expect(linkAccount({ token: TOKEN, email: '' }, from())).rejects.toThrow('disk full');
});

describe('unlinking', () => {
  beforeEach(() => {
    Object.assign(platform.storage.local.records, {
      [KEY_TOKEN]: TOKEN,
      [KEY_ACCOUNT]: { linked: true, email: '', checked_at: 1 },
      [KEY_VERIFY]: { strikes: 1, at: 1 },
      quorvalen_portal_cred: {},
      quorvalen_sap_cred: {},
      quorvalen_device_id: 'kept',
    });
  });

  test('removes the link and the saved logins, and forgets the support state though the login store fails', async () => {
    const forget = vi.spyOn(neighbours.support, 'forget');
    const clearAll = vi.fn(async () => Promise.reject(new Error('key database closed')));
    neighbours.loginStore = { keys: [KEY_PORTAL_LOGIN, KEY_SAP_LOGIN], clearAll };
    await wipeLink();
    expect(new Set(Object.keys(platform.storage.local.records))).toEqual(
      new Set([KEY_CONSENT, 'quorvalen_device_id']),
    );
    expect(clearAll).toHaveBeenCalledOnce();
    expect(forget).toHaveBeenCalledOnce();
  });

  test('is reported as failed while the link is still stored', async () => {
    platform.storage.local.writeError = 'disk error';
    await expect(wipeLink()).rejects.toThrow('disk error');
  });
});
