import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { accessibilityFaults, tabTo } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(() => startAfresh(browser, {}));

const shown = (page: Page, id: string) => page.locator(`#${id}`).waitFor();
const gone = (page: Page, id: string) => page.locator(`#${id}`).waitFor({ state: 'hidden' });

test('a fresh profile comes by keyboard through consent and account link to the app, and out again', async () => {
  const page = await browser.openPage('app.html');
  const complaints: string[] = [];
  page.on('console', (message) => complaints.push(message.text()));
  page.on('pageerror', (error) => complaints.push(String(error)));
  await shown(page, 'consent-gate');
  expect(await accessibilityFaults(page)).toEqual([]);

  await tabTo(page, '#consent-decline');
  await page.keyboard.press('Enter');
  await shown(page, 'consent-declined-box');
  await page.reload();
  await shown(page, 'consent-declined-box');
  await tabTo(page, '#consent-agree');
  await page.keyboard.press('Enter');

  await shown(page, 'account-off');
  await gone(page, 'consent-gate');
  expect(await accessibilityFaults(page)).toEqual([]);
  await tabTo(page, '#account-google');
  await page.keyboard.press('Enter');

  await shown(page, 'main-nav');
  await gone(page, 'account-off');
  await page.bringToFront();
  expect(await page.locator('#acct-mail').textContent()).toBe('a•••@delta-trade.example');

  await tabTo(page, '#acct-chip');
  await page.keyboard.press('Enter');
  await shown(page, 'account-unlink');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Escape');
  await gone(page, 'account-unlink');
  expect(await page.locator('#acct-chip').getAttribute('aria-expanded')).toBe('false');
  await page.keyboard.press('Enter');
  await tabTo(page, '#account-unlink');
  await page.keyboard.press('Enter');
  await shown(page, 'account-off');
  expect(complaints).toEqual([]);
});

test('reload, Back and Forward keep the view', async () => {
  await browser.store(LINKED);
  const page = await browser.openPage('app.html#accounting/vat10/sales');
  const place = async () => {
    await page.waitForFunction(() => document.querySelectorAll('.view:not([hidden])').length === 1);
    const view = await page.locator('.view:not([hidden])').getAttribute('id');
    return `${view} ${new URL(page.url()).hash} ${await page.locator('[aria-current="page"]').getAttribute('id')}`;
  };
  const books = 'accounting-view #accounting/vat10/sales nav-accounting';
  const api = 'connect-view #connect/api nav-settings';
  const backup = 'backup-view #backup nav-backup';

  await shown(page, 'accounting-view');
  expect(await place()).toBe(books);
  await page.goto('about:blank');
  await page.goto(`chrome-extension://${browser.extensionId}/app.html#settings/api`);
  await shown(page, 'connect-view');
  expect(await place()).toBe(api);
  await page.click('#nav-backup');
  expect(await place()).toBe(backup);
  await page.reload();
  await shown(page, 'backup-view');
  expect(await place()).toBe(backup);
  await page.goBack();
  await shown(page, 'connect-view');
  expect(await place()).toBe(api);
  await page.goForward();
  await shown(page, 'backup-view');
  expect(await place()).toBe(backup);

  // Another part's fragment is no place, and a page without one opens where the owner was.
  await page.evaluate(() => location.assign('#support/7'));
  expect(await page.locator('body').getAttribute('data-view')).toBe('backup');
  const later = await browser.openPage('app.html');
  await shown(later, 'backup-view');
  await later.waitForFunction(() => location.hash === '#backup');
});

test('a halt shows on every open page, and one press clears it everywhere', async () => {
  await browser.store(LINKED);
  const first = await browser.openPage('app.html');
  const second = await browser.openPage('app.html#backup');
  await shown(first, 'main-nav');
  await browser.store({ quorvalen_halted: { code: 'PIN_VERIFY_FAILED', tries_left: 2, at: Date.now() } });
  await shown(second, 'halt-card');
  await shown(first, 'halt-card');
  await tabTo(first, '#halt-clear');
  await first.keyboard.press('Enter');
  await gone(first, 'halt-card');
  await gone(second, 'halt-card');
});

test('no view breaks a rule of accessibility, on a wide or a narrow window', async () => {
  await browser.store({
    ...LINKED,
    quorvalen_link_verify: { strikes: 0, at: 1 },
    quorvalen_halted: { code: 'PIN_LOCKED', tries_left: 0, pin_forgotten: true, at: 1 },
    quorvalen_portal_activity: {
      running: true,
      detail: 'قرينا 120 مستند',
      percent: 42,
      steps: ['دخول', 'قراءة'],
      step: 2,
      cancellable: true,
    },
  });
  const page = await browser.openPage('app.html');
  await shown(page, 'main-nav');
  for (const width of [1280, 390]) {
    await page.setViewportSize({ width, height: 844 });
    for (const tab of await page.locator('#main-nav button').all()) {
      await tab.click();
      expect(await accessibilityFaults(page)).toEqual([]);
      const overflow = await page.evaluate(
        () => document.documentElement.scrollWidth - document.documentElement.clientWidth,
      );
      expect(overflow, 'the page scrolls sideways').toBe(0);
    }
  }
});

test('a finished portal activity leaves by itself and a failed one stays', async () => {
  await browser.store({ ...LINKED, quorvalen_portal_activity: { running: true, percent: 10 } });
  const page = await browser.openPage('app.html');
  await shown(page, 'portal-live-hud');
  await page.clock.install();
  await browser.store({
    quorvalen_portal_activity: { running: false, detail: 'وقفت', tone: 'bad', percent: 10 },
  });
  await shown(page, 'plh-dismiss');
  await page.clock.runFor(10_000);
  expect(await page.locator('#plh-dismiss').isVisible()).toBe(true);
  await browser.store({
    quorvalen_portal_activity: { running: false, detail: 'خلصت', tone: 'ok', percent: 100 },
  });
  await page.getByText('خلصت').waitFor();
  await page.clock.runFor(5000);
  await gone(page, 'portal-live-hud');
});
