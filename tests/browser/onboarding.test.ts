import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WORKING_STATE } from '../world/signing-app/state';
import { accessibilityFaults, tabTo } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser({ manifest: { version: '0.1.11' } });
});
afterAll(() => browser.close());

const own = (name = '') => `chrome-extension://${browser.extensionId}/${name}`;
const openPages = () => browser.context.pages().filter((page) => page.url().startsWith(own()));
const isDone = (page: Page, step: number) =>
  page.locator(`#steps-desktop [data-step="${step}"][data-state="done"]`).waitFor({ timeout: 10_000 });

/** The browser lets nobody but its user pin the icon. */
async function pinIcon(page: Page): Promise<void> {
  await page.evaluate(() => {
    const { action } = chrome as unknown as {
      action: { getUserSettings: unknown; onUserSettingsChanged: { dispatch(change: object): void } };
    };
    action.getUserSettings = async () => ({ isOnToolbar: true });
    action.onUserSettingsChanged.dispatch({ isOnToolbar: true });
  });
}

async function expectAccessible(page: Page): Promise<void> {
  for (const width of [1280, 390]) {
    await page.setViewportSize({ width, height: 844 });
    expect(await accessibilityFaults(page)).toEqual([]);
    const overflow = await page.evaluate(() => document.documentElement.scrollWidth - innerWidth);
    expect(overflow, 'the page scrolls sideways').toBeLessThanOrEqual(0);
  }
  await page.setViewportSize({ width: 1280, height: 844 });
}

test('a new owner is led from nothing to everything ready, each step ticking itself off', async () => {
  const { signingApp } = browser.world;
  await expect.poll(openPages).toHaveLength(1);
  const page = openPages()[0]!;
  signingApp.uninstall();
  signingApp.set({ plugged: false });
  await page.reload();
  await page.locator('#steps-desktop').getByText('تطبيق التوقيع مش متثبّت').waitFor();
  expect(await page.locator('#progress-text').textContent()).toBe('0 من 4 خلصت · حوالي 6 دقايق فاضلين');
  await page.locator('#steps-desktop [data-key="recheck"]').click();
  await page.locator('#steps-desktop').getByText('تم الفحص (1)').waitFor();
  await expectAccessible(page);

  signingApp.reinstall();
  await isDone(page, 2);
  await page.locator('#steps-desktop').getByText('ركّب الفلاشة في أي منفذ').waitFor();

  signingApp.set({ plugged: true });
  await page.locator('#steps-desktop').getByText(WORKING_STATE.organization).waitFor();
  await expectAccessible(page);
  await tabTo(page, '#steps-desktop [data-key="confirm"]');
  await page.keyboard.press('Enter');
  await isDone(page, 3);
  // The pressed button is gone: the next Tab lands in the next step.
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.textContent?.trim())).toBe('تسجيل الدخول بجوجل');
  await expectAccessible(page);

  const portal = await browser.openPortal();
  await page.bringToFront();
  await page.locator('#steps-desktop').getByText('✓ البوابة متصلة').waitFor({ timeout: 10_000 });
  await portal.close();

  await page.locator('#steps-desktop').getByText('تسجيل الدخول بجوجل', { exact: true }).click();
  await isDone(page, 4);
  expect((await browser.stored()).quorvalen_consent_v2).toMatchObject({ agreed: true, version: 2 });

  expect(await page.locator('.all-done').isVisible()).toBe(false);
  await pinIcon(page);
  await page.getByRole('heading', { name: 'كل شيء جاهز، ابدأ التوقيع' }).waitFor();
  await browser.store({ quorvalen_auto_backup_meta: { lastBackupAt: 1 } });
  await page.getByText('متتفتحش على كمبيوتر جديد من غير بطاقة الطوارئ').waitFor();
  await expectAccessible(page);

  signingApp.set({ plugged: false });
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await page.locator('#steps-desktop [data-step="3"][data-state="current"]').waitFor();
  signingApp.set({ plugged: true });
});

/** Puts another version into the extension's folder and lets the extension notice, at its first alarm without other work. */
async function updateTo(version: string): Promise<void> {
  const file = join(browser.extensionFolder, 'manifest.json');
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), version }));
  const noticed = async () => {
    await browser.ring('quorvalen-account-refresh');
    return (await browser.stored()).quorvalen_dev_reload;
  };
  await expect.poll(noticed, { interval: 500 }).toMatchObject({ to: version });
}

test('an update shows its notes once, until the owner wants no more of them', async () => {
  await updateTo('0.1.12');
  await expect
    .poll(() => openPages().map((page) => page.url()))
    .toEqual([own('welcome.html?whatsnew=0.1.12')]);
  const page = openPages()[0]!;
  const notes = page.getByRole('dialog', { name: 'الجديد في الإصدار 0.1.12' });
  await notes.getByText('8 ديسمبر 2026', { exact: true }).waitFor();
  expect(await notes.locator('#wn-list > li').count()).toBe(2);
  await expectAccessible(page);
  await page.keyboard.press('Enter');
  await notes.waitFor({ state: 'hidden' });
  await expect.poll(() => page.url()).toBe(own('welcome.html'));
  await page.reload();
  await page.locator('#progress-text, #m-progress-count').first().waitFor({ state: 'attached' });
  expect(await notes.isVisible()).toBe(false);

  await pinIcon(page);
  await page.locator('#no-more').click();
  await page.getByText('تمام، مش هنفتحها لوحدها تاني').waitFor();
  await updateTo('0.1.13');
  const updated = async () => (await browser.stored()).quorvalen_last_update;
  await expect.poll(updated).toMatchObject({ to: '0.1.13' });
  await new Promise((later) => setTimeout(later, 1000));
  expect(openPages()).toEqual([]);
});

test('the film plays from the chapter that the owner chose', async () => {
  const page = await browser.openPage('welcome.html');
  await page.locator('#chapters-desktop').getByText('الفلاشة والشهادة').click();
  const second = () =>
    page.locator('#video-desktop video').evaluate((film: HTMLVideoElement) => film.currentTime);
  await expect.poll(second).toBeGreaterThan(40);
  expect(await second()).toBeLessThan(60);
  await page.close();
});

const counts = (page: Page) => page.locator('.sample-counts dd').allTextContents();

test('the sample is signed by mouse and by keyboard, and touches nothing of the owner', async () => {
  const page = await browser.context.newPage();
  const outside: string[] = [];
  page.on('request', (request) => request.url().startsWith(own()) || outside.push(request.url()));
  // Whatever reaches for the worker or for stored records says so.
  await page.addInitScript(() => {
    const reach = (what: string) => () => console.log(`REACHED ${what}`);
    Object.assign(chrome.runtime, { sendMessage: reach('the worker'), connect: reach('the worker') });
    for (const area of [chrome.storage.local, chrome.storage.sync])
      Object.assign(area, { get: reach('records'), set: reach('records'), remove: reach('records') });
  });
  await page.goto(own('demo.html'));
  await page.getByText('وضع العينة — بيانات افتراضية').waitFor();
  expect(await counts(page)).toEqual(['6', '5', '0', '0']);

  // By mouse: one document without an approval, then two that were approved.
  await page.locator('#demo-pin-input').pressSequentially('12٣');
  await page.getByText('اكتب الرقم السري بالإنجليزي').waitFor();
  await page.locator('#demo-sign-btn').click();
  await page.getByText('اكتب رقم افتراضي من 4 لـ 16').waitFor();
  expect(await counts(page)).toEqual(['6', '5', '0', '0']);
  await page.locator('#demo-pin-input').fill('1234');
  await page.locator('#demo-sign-btn').click();
  await page.locator('#demo-status-note', { hasText: 'SAMPLE-NOT-A-SIGNATURE-' }).waitFor();
  await page.getByRole('button', { name: 'موافقة على sample-wait' }).click();
  await page.getByRole('button', { name: 'موافقة على sample-credit' }).click();
  await expect.poll(() => counts(page)).toEqual(['6', '2', '2', '1']);
  await page.locator('#demo-sign-btn').click();
  await expect.poll(() => counts(page)).toEqual(['6', '2', '0', '3']);

  // By keyboard: the document without a code, on to the portal and back.
  await tabTo(page, '[data-id="sample-nocode"] form button');
  await page.keyboard.press('Enter');
  await page.getByText('تم ربط كود الصنف التجريبي للمستند sample-nocode.').waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(() => counts(page)).toEqual(['6', '1', '1', '3']);
  await tabTo(page, '#demo-pin-input');
  await page.keyboard.press('Enter');
  await expect.poll(() => counts(page)).toEqual(['6', '1', '0', '4']);
  await expectAccessible(page);
  await tabTo(page, '#demo-portal-link');
  await page.keyboard.press('Enter');
  const row = page.locator('#demo-portal-rows tr', { hasText: 'sample-nocode' });
  expect(await row.textContent()).toMatch(/EG-SAMPLE-001.*SAMPLE-NOT-A-SIGNATURE-/s);
  await expectAccessible(page);
  await tabTo(page, '#demo-back-link');
  await page.keyboard.press('Enter');
  await tabTo(page, '#demo-reset-btn');
  await page.keyboard.press('Enter');
  await expect.poll(() => counts(page)).toEqual(['6', '5', '0', '0']);
  await page.close();

  expect(outside).toEqual([]);
  expect(browser.console.filter((line) => line.startsWith('REACHED'))).toEqual([]);
});

test('every link between the pages leads somewhere, and every page is reached', async () => {
  const pages = readdirSync(browser.extensionFolder).filter((name) => name.endsWith('.html'));
  await (await browser.worker()).evaluate(() => chrome.storage.local.clear());
  const page = await browser.context.newPage();
  const found = new Set(['app.html']);
  for (const name of found) {
    // A page that doesn't exist fails here.
    await page.goto(own(name));
    await page.locator('a[href]').first().waitFor({ state: 'attached' });
    const targets = await page.locator('a[href]').evaluateAll((links) =>
      links.map((link) => {
        const { origin, pathname, hash } = new URL((link as HTMLAnchorElement).href);
        const isHere = origin === location.origin && pathname === location.pathname;
        if (isHere && hash && !document.querySelector(hash))
          throw new Error(`${hash} is nowhere on ${pathname}`);
        return origin === location.origin ? pathname.slice(1) : '';
      }),
    );
    for (const target of targets) if (target) found.add(target);
  }
  expect(found).toEqual(new Set(pages));
  await page.goto(own('how-it-works.html'));
  await expectAccessible(page);
  await page.close();
});
