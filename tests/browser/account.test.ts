import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ACCOUNT_SERVER } from '../../src/shared/settings';
import { type Answer, html } from '../world/system';
import { openBrowser, type TestBrowser } from './harness';

const { origin, checkInEndpoint } = ACCOUNT_SERVER;
const SIGN_IN = `${origin}/account/login.php?google=1&next=%2Faccount%2Fextension-sync.php%3Fsuite%3D1`;
const DEAD_TOKEN = { status: 401, body: { error: 'EXPIRED_SYNC_TOKEN' } };
const consent = { quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 } };

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  browser.world.requests.length = 0;
  browser.world.accountServer.override(checkInEndpoint, null);
  // What asks for the company's devices neither proves nor refuses the token in between.
  browser.world.accountServer.override('state.php', { status: 503 });
  await (await browser.worker()).evaluate(() => chrome.storage.local.clear());
});

/** Signs in as the owner does; the extension closes the tab once the account is linked. */
async function link(): Promise<void> {
  await browser.store(consent);
  const closed = browser.context.waitForEvent('page').then((page) => page.waitForEvent('close'));
  await browser.open(SIGN_IN).catch(() => undefined);
  await closed;
}

/** Lets the alarm of the check-in ring; the server gives this answer, or its own for null. */
async function checkIn(answer: Answer | Promise<Answer> | null): Promise<void> {
  const checkIns = () => toServer().filter(({ path }) => path.endsWith(checkInEndpoint)).length;
  const before = checkIns();
  browser.world.accountServer.override(checkInEndpoint, answer);
  await browser.ring('quorvalen-account-refresh');
  await expect.poll(checkIns).toBeGreaterThan(before);
}

/** Waits until a refused token is remembered with this many strikes, then lets 61 seconds pass for it. */
async function strikeAMinuteAgo(strikes: number): Promise<void> {
  await expect.poll(() => browser.stored()).toHaveProperty('quorvalen_link_verify.strikes', strikes);
  await browser.store({ quorvalen_link_verify: { strikes, at: Date.now() - 61_000 } });
}

function toServer() {
  return browser.world.requests.filter(({ path }) => path.startsWith('/account/api/'));
}

test('without consent the sync page says what is missing, and nothing is linked', async () => {
  const page = await browser.open(SIGN_IN);
  await page.getByRole('heading', { name: 'وافق على سياسة الخصوصية داخل الإضافة أولًا' }).waitFor();
  expect(await page.locator('.badge').textContent()).toBe('⚠ خطوة أخيرة مطلوبة');
  expect(await page.locator('.card p').textContent()).toContain('«موافق وأكمّل»');
  await browser.screenshot(page, 'sync-page-refused');
  expect(await browser.stored()).not.toHaveProperty('quorvalen_sync_token');
  expect(toServer()).toEqual([]);
  await page.close();
});

test('signing in links the account and applies what the server answers', async () => {
  Object.assign(browser.world.accountServer, {
    hostPolicy: { min: '1.1.0' },
    broadcasts: [{ id: 'b1', title_ar: 'صيانة مجدولة', kind: 'maintenance' }],
  });
  await browser.context.addCookies([
    { name: 'session', value: 'secret', url: origin, secure: true, sameSite: 'None' },
  ]);
  await browser.store({
    quorvalen_host_state: {
      host: { version: '1.2.0', protocol: 2, path: '/home/mona/signer' },
      updated_at: 1,
    },
  });
  await link();
  const { token, email } = browser.world.accountServer;
  const records = await browser.stored();
  expect(records).toMatchObject({
    quorvalen_sync_token: token,
    quorvalen_account: {
      linked: true,
      email,
      company_id: '12',
      role: 'owner',
      is_seller: false,
      local_first: true,
    },
    quorvalen_host_policy: { min: '1.1.0' },
    quorvalen_broadcasts: { items: [{ id: 'b1', title_ar: 'صيانة مجدولة', kind: 'maintenance' }] },
  });
  expect(browser.world.requests.find(({ path }) => path.endsWith('extension-sync.php'))?.headers.cookie).toBe(
    'session=secret',
  );
  expect(toServer()[0]?.json).toMatchObject({ host: { version: '1.2.0' } });
  for (const { headers, json, text } of toServer()) {
    expect(json).toMatchObject({ device_id: expect.stringMatching(/^[0-9a-f]{32}$/) });
    expect(headers.cookie).toBeUndefined();
    expect(text).not.toContain('/home/mona');
  }
  expect(browser.console.join('\n')).not.toContain(token);
});

test('a check-in shows on the badge how many support threads wait, and a halt comes first', async () => {
  const { accountServer } = browser.world;
  const worker = await browser.worker();
  const badge = () => worker.evaluate(() => chrome.action.getBadgeText({}));
  const thread = 'a'.repeat(32);
  const support = {
    awaiting_user: 2,
    newest_staff_at: '2024-12-02T12:00:00Z',
    newest_thread_id: thread,
  };
  accountServer.override('support.php', { body: { ok: true, threads: [] } });
  await link();
  await checkIn({ body: { ok: true, ...accountServer.account, support } });
  await expect.poll(badge).toBe('2');
  expect(await browser.stored()).toMatchObject({
    quorvalen_support: support,
    quorvalen_support_notified: { [thread]: support.newest_staff_at },
  });
  const notices = () => worker.evaluate(() => chrome.notifications.getAll());
  await expect.poll(notices).toHaveProperty(`qvn-support-${thread}`);

  await browser.store({ quorvalen_halted: { code: 'PIN_LOCKED', tries_left: 0, at: 1 } });
  await checkIn({ body: { ok: true, ...accountServer.account, support: { ...support, awaiting_user: 3 } } });
  // The halt alone shows on the badge before the check-in is answered.
  await expect.poll(() => browser.stored()).toHaveProperty('quorvalen_support.awaiting_user', 3);
  await expect.poll(badge).toBe('!');
});

test('two dead-token answers a minute apart end the link and leave a notice', async () => {
  await link();
  await checkIn(DEAD_TOKEN);
  await strikeAMinuteAgo(1);
  await checkIn(DEAD_TOKEN);
  await expect.poll(() => browser.stored()).toMatchObject({ quorvalen_link_notice: { code: 'LINK_ENDED' } });
  const records = await browser.stored();
  expect(records).not.toHaveProperty('quorvalen_sync_token');
  expect(records).not.toHaveProperty('quorvalen_account');
});

test('a link made while the old one is being refused for good stays', async () => {
  const { accountServer } = browser.world;
  await link();
  await checkIn(DEAD_TOKEN);
  await strikeAMinuteAgo(1);
  let refuse = (_answer: Answer) => {};
  await checkIn(
    new Promise((resolve) => {
      refuse = resolve;
    }),
  );
  accountServer.override(checkInEndpoint, null);
  accountServer.token += '-new';
  await link();
  refuse(DEAD_TOKEN);
  // A check-in waits for the one before it: once this one asks, the refusal has had its whole effect.
  await checkIn({ status: 503 });
  const records = await browser.stored();
  expect(records).toHaveProperty('quorvalen_sync_token', accountServer.token);
  expect(records).not.toHaveProperty('quorvalen_link_verify');
});

test.each([
  ['an accepted answer between two dead-token answers', DEAD_TOKEN, 1],
  ['an HTML page in place of an answer, however often,', html('<h1>Login</h1>', 401), 0],
])('%s keeps the link', async (_name, refusal, strikes) => {
  await link();
  await checkIn(refusal);
  await strikeAMinuteAgo(strikes);
  if (strikes === 1) {
    await checkIn(null);
    await expect.poll(() => browser.stored()).not.toHaveProperty('quorvalen_link_verify');
  }
  await checkIn(refusal);
  await checkIn({ status: 503 });
  expect(await browser.stored()).toMatchObject({
    quorvalen_sync_token: browser.world.accountServer.token,
    quorvalen_link_verify: { strikes },
  });
});

test('a page of the extension sends diagnostics without personal data, and unlinks', async () => {
  await link();
  const page = await browser.openPage('app.html');
  const send = (message: object) => page.evaluate((given) => chrome.runtime.sendMessage(given), message);
  const event = { event_type: 'backup_failed', detail: 'HTTP 500', company: 'دلتا', tax_id: '123456789' };
  expect(await send({ type: 'diag-log', event })).toEqual({ status: 200, body: { ok: true } });
  const { text } = toServer().find(({ path }) => path.endsWith('diag-log.php'))!;
  expect(text).toContain('backup_failed');
  for (const personal of ['دلتا', '123456789', browser.world.accountServer.email])
    expect(text).not.toContain(personal);
  expect(await send({ type: 'unlink-account' })).toEqual({ ok: true });
  const records = await browser.stored();
  expect(records).not.toHaveProperty('quorvalen_sync_token');
  expect(records).not.toHaveProperty('quorvalen_link_notice');
  expect(records).toMatchObject(consent);
  await page.close();
});
