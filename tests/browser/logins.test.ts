import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { manifest } from '../../scripts/manifest';
import {
  PORTAL_ID_PATTERN,
  SAP_AUTH_PATTERN,
  SAP_ORIGIN_PATTERN,
  TAX_PORTAL,
} from '../../src/shared/settings';
import { IDENTITY_LOOK } from '../world/login-page';
import { newLogin } from '../world/tax-portal/login';
import { openBrowser, type TestBrowser } from './harness';
import { callInWorker } from './in-worker';
import { LINKED, openSettings, runElsewhere, startAfresh } from './main-page';

const OWNER = 'owner@shop.example';
const PASSWORD = 'S3cret-of-the-owner';
const { identityOrigin } = TAX_PORTAL;
const LOOK_ALIKES = [
  `${identityOrigin}.look-alike.example`,
  `${identityOrigin}:8443`,
  identityOrigin.replace('https', 'http'),
];
let browser: TestBrowser;
let app: Page;

beforeAll(async () => {
  // Granted from the start: nobody can answer the browser's own question in a test.
  const granted = [
    PORTAL_ID_PATTERN,
    SAP_AUTH_PATTERN,
    SAP_ORIGIN_PATTERN,
    ...LOOK_ALIKES.map((at) => `${at}/*`),
  ];
  const host_permissions = [...(manifest().host_permissions ?? []), ...granted];
  browser = await openBrowser({ manifest: { host_permissions } });
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startAfresh(browser, { ...LINKED, ...runElsewhere() });
  const { taxPortal, coreTaxPortal } = browser.world;
  taxPortal.login = null;
  taxPortal.loginAddress = `${TAX_PORTAL.identityOrigin}/Account/Login`;
  coreTaxPortal.loggedIn = false;
  for (const loginPage of [taxPortal.identity, coreTaxPortal.loginPage]) {
    loginPage.asks = 'nothing';
    loginPage.account = { identity: OWNER, password: PASSWORD };
    loginPage.attempts.length = 0;
  }
  app = await browser.openPage('app.html');
});

/** Types a login into its card on the main page and saves it. */
async function save(card: 'pl' | 'sap-pl', password = PASSWORD): Promise<void> {
  await openSettings(app);
  await app.locator(card === 'pl' ? '#pl-email' : '#sap-pl-user').fill(OWNER);
  await app.locator(`#${card}-password`).fill(password);
  await app.locator(`#${card}-consent`).check();
  await app.locator(`#${card}-save`).click();
  await app.locator(`#${card}-pill`, { hasText: 'مفعّل تلقائياً' }).waitFor();
}

/** Logs in a new tab of the tax portal as the runner does. */
async function logInToPortal(run = {}, address = `${TAX_PORTAL.origin}/documents`) {
  const page = await browser.open(address);
  const tabId = await tabOf(page);
  await app.bringToFront();
  const login = () =>
    callInWorker(browser, 'src/logins/portal-login.ts', 'attemptPortalAutoLogin', tabId, run);
  return { page, login, outcome: await login() };
}

const tabOf = async (page: Page) =>
  (await browser.worker()).evaluate(
    async (url) => (await chrome.tabs.query({})).findLast((tab) => tab.url === url)?.id,
    page.url(),
  );

const typed = () => browser.world.taxPortal.identity.attempts;

test('a saved login signs in to the portal, and no copy of its password is left anywhere', async () => {
  await save('pl');
  const { page, outcome } = await logInToPortal({ phase: 'waiting_login' });
  expect(outcome).toMatchObject({ attempted: true, ok: true, session: { state: 'ok', taxRin: '123456789' } });
  expect(typed()).toEqual([{ identity: OWNER, password: PASSWORD }]);
  expect(new URL(page.url()).origin).toBe(TAX_PORTAL.origin);
  expect((await browser.stored()).quorvalen_run).toMatchObject({
    code: 'AUTO_LOGIN',
    portalLoginAttempted: false,
  });

  expect(JSON.stringify(await browser.stored())).not.toContain(PASSWORD);
  expect(browser.profileFilesWith(PASSWORD)).toEqual([]);
  const exported = await (await browser.worker()).evaluate(async () => {
    const open = indexedDB.open('quorvalen_portal_cred_db');
    await new Promise((opened) => Object.assign(open, { onsuccess: opened }));
    const get = open.result.transaction('keys').objectStore('keys').get('portal_kek_v1');
    await new Promise((read) => Object.assign(get, { onsuccess: read }));
    return crypto.subtle.exportKey('raw', get.result).catch((failure) => failure.name);
  });
  expect(exported).toBe('InvalidAccessError');
});

test('a portal page whose login ran out in the background is led to the login page', async () => {
  await save('pl');
  browser.world.taxPortal.login = newLogin({ expiresAt: Math.floor(Date.now() / 1000) + 30 });
  const page = await browser.open(`${TAX_PORTAL.origin}/documents`);
  browser.world.taxPortal.login = null;
  const tabId = await tabOf(page);
  await app.bringToFront();
  const login = () =>
    callInWorker(browser, 'src/logins/portal-login.ts', 'attemptPortalAutoLogin', tabId, {});
  expect(await login()).toMatchObject({ attempted: true, ok: true });
});

test('two tabs that need the login at once both get it, and it is typed once', async () => {
  await save('pl');
  const pages = await Promise.all([1, 2].map(() => browser.open(`${TAX_PORTAL.origin}/documents`)));
  await app.bringToFront();
  const tabs = await (await browser.worker()).evaluate(
    async (url) => (await chrome.tabs.query({ url: `${url}/*` })).map(({ id }) => id),
    identityOrigin,
  );
  expect(tabs).toHaveLength(2);
  const module = 'tests/browser/logins-at-once.ts';
  const outcomes = await callInWorker(browser, module, 'logInAtOnce', tabs);
  expect(outcomes).toMatchObject([{ ok: true }, { ok: true }]);
  expect(typed()).toHaveLength(1);
  for (const page of pages) expect(new URL(page.url()).origin).toBe(TAX_PORTAL.origin);
});

test('a wrong password is sent once, until the owner asks for another try', async () => {
  browser.world.taxPortal.identity.asks = 'captcha after a refusal';
  await save('pl', 'wrong');
  const { page, login, outcome } = await logInToPortal();
  expect(outcome).toEqual({ attempted: true, failed: true, reason: 'بيانات الدخول غير صحيحة' });
  expect(await login()).toMatchObject({ attempted: false, reason: 'AUTO_FAILED_LATCHED' });
  await browser.killWorker();
  expect(await login()).toMatchObject({ reason: 'AUTO_FAILED_LATCHED' });
  expect(typed()).toHaveLength(1);

  await app.bringToFront();
  await app.locator('#pl-alert', { hasText: 'بيانات الدخول غير صحيحة' }).waitFor();
  await app.locator('#pl-toggle', { hasText: 'إعادة التفعيل' }).click();
  await app.locator('#pl-pill', { hasText: 'مفعّل تلقائياً' }).waitFor();
  await page.goto(`${TAX_PORTAL.origin}/documents`);
  await login();
  expect(typed()).toHaveLength(2);
});

test('a login that succeeded while the worker ended is no failed one', async () => {
  await save('pl');
  const ensure = () =>
    callInWorker(browser, 'src/logins/logged-in-tab.ts', 'ensureLoggedInPortal', { mayOpen: true });
  const { quorvalen_portal_cred: login } = await browser.stored();
  await browser.store({ quorvalen_portal_cred: { ...(login as object), typing: true } });
  browser.world.taxPortal.login = newLogin();
  const page = await browser.open(`${TAX_PORTAL.origin}/documents`);
  expect(await ensure()).toMatchObject({ ok: true });

  browser.world.taxPortal.login = null;
  await page.close();
  expect(await ensure()).toMatchObject({ ok: true });
  expect(typed()).toHaveLength(1);
});

test('a password that is saved while the old one is refused is still tried', async () => {
  await save('pl', 'wrong');
  let refuse = () => {};
  const saved = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  await browser.context.route(`${identityOrigin}/**`, async (route) => {
    if (route.request().method() === 'POST') await saved;
    await route.fallback();
  });
  const attempt = logInToPortal();
  await browser.context.waitForEvent('request', (request) => request.method() === 'POST');
  const fields = { type: 'portal-cred-save', email: OWNER, password: PASSWORD };
  await app.evaluate((message) => chrome.runtime.sendMessage(message), fields);
  refuse();
  const { login, outcome, page } = await attempt;
  expect(outcome).toEqual({ attempted: true, reason: 'بيانات الدخول غير صحيحة' });
  await page.goto(`${TAX_PORTAL.origin}/documents`);
  expect(await login()).toMatchObject({ ok: true });
  expect(typed()).toHaveLength(2);
});

test.each([
  ['captcha', 0],
  ['second factor', 1],
] as const)('a %s is left to the owner, with the tab in front', async (asks, sent) => {
  browser.world.taxPortal.identity.asks = asks;
  await save('pl');
  const { page, login, outcome } = await logInToPortal();
  expect(outcome).toMatchObject({ attempted: true, captcha: true });
  expect(await page.evaluate(() => document.visibilityState)).toBe('visible');
  expect(await login()).toMatchObject({ captcha: true });
  expect(typed()).toHaveLength(sent);
  expect((await browser.stored()).quorvalen_portal_cred).toMatchObject({ auto_failed: false });
});

test('nothing is typed on another host, another port or without encryption', async () => {
  const body = IDENTITY_LOOK.form;
  const isLookAlike = ({ origin }: URL) => LOOK_ALIKES.includes(origin);
  await browser.context.route(isLookAlike, (route) => route.fulfill({ contentType: 'text/html', body }));
  await save('pl');
  const logins = await Promise.all(LOOK_ALIKES.map((address) => logInToPortal({}, address)));
  for (const { page, outcome } of logins) {
    expect(outcome).toEqual({ attempted: false, reason: 'WRONG_ORIGIN' });
    expect(await page.locator('#Password').inputValue()).toBe('');
  }
});

test('the core-taxation login ends in the application, past the handover', async () => {
  await save('sap-pl');
  const ensure = () => callInWorker(browser, 'src/logins/sap-tab.ts', 'ensureLoggedInSapTab');
  expect(await ensure()).toMatchObject({ ok: true, openedByUs: true, autoLoggedIn: true });
  expect(browser.world.coreTaxPortal.loginPage.attempts).toEqual([{ identity: OWNER, password: PASSWORD }]);
  expect(await ensure()).toMatchObject({ ok: true, openedByUs: false });

  await app.bringToFront();
  await app.locator('#sap-pl-toggle', { hasText: 'إيقاف مؤقت' }).click();
  await app.locator('#sap-pl-pill', { hasText: 'موقوف مؤقتاً' }).waitFor();
  const copies = await app.evaluate(() => chrome.runtime.sendMessage({ type: 'vault-cred-export' }));
  const sapCred = { username: OWNER, password: PASSWORD, enabled: false };
  expect(copies).toEqual({ ok: true, portalCred: null, sapCred });
  await app.locator('#sap-pl-clear').click();
  await app.locator('#sap-pl-user').waitFor();
  expect(await browser.stored()).not.toHaveProperty('quorvalen_sap_cred');
});
