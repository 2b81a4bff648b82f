import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { TAX_PORTAL } from '../../src/shared/settings';
import { KEY_RUN, type RunRecord } from '../../src/submissions/records';
import { RUN_TEXT } from '../../src/submissions/run-text';
import { openBrowser, type TestBrowser } from './harness';
import { runElsewhere } from './main-page';
import { PortalPanel } from './portal-panel';
import { spyOnPage } from './portal-spy';

const PORTAL = `${TAX_PORTAL.origin}/`;
const inTime = { timeout: 20_000 };

let browser: TestBrowser;
let page: Page;
let panel: PortalPanel;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  await browser.store({ [KEY_RUN]: {}, ...runElsewhere() });
  page = await browser.context.newPage();
  panel = new PortalPanel(page);
  return () => page.close();
});

const waitingForPin = (): RunRecord => ({ phase: 'waiting_pin', text: 'اكتب الرقم السري.', at: Date.now() });
const pinField = () => panel.evaluate("root.querySelector('input')?.value ?? null");
const isHidden = async () => (await panel.text()).trim() === '';
const says = (text: string) => expect.poll(() => panel.text(), inTime).toContain(text);

/** The runner's write of its record, and what it tells the portal's tab after it. */
async function push(run: RunRecord): Promise<void> {
  await browser.store({ [KEY_RUN]: run });
  const message = { type: 'qv-portal-hud', state: run };
  await (await browser.worker()).evaluate(
    async ({ portal, message }) => {
      const tabs = await chrome.tabs.query({ url: `${portal}*` });
      await Promise.all(tabs.map(({ id }) => chrome.tabs.sendMessage(id!, message)));
    },
    { portal: PORTAL, message },
  );
}

async function pressKey(key: string, code: string, modifiers = 0): Promise<void> {
  const devTools = await browser.context.newCDPSession(page);
  await devTools.send('Input.dispatchKeyEvent', { type: 'keyDown', key, code, text: key, modifiers });
  await devTools.send('Input.dispatchKeyEvent', { type: 'keyUp', key, code, modifiers });
  await devTools.detach();
}

test('a PIN typed and pasted into the panel is armed, and the page learns nothing of it', async () => {
  const heard = await spyOnPage(page);
  await page.goto(PORTAL);
  await page.locator('#choose-all').focus();
  await page.keyboard.press('x');
  expect(await heard()).toContain('keydown x');

  await browser.store({ [KEY_RUN]: waitingForPin() });
  await page.evaluate(() => {
    location.hash = '#signed';
  });
  await says('الرقم السري للفلاشة');
  await panel.click('input');
  await heard();

  await pressKey('ش', 'KeyA');
  await pressKey('ِ', 'KeyA', 8);
  await pressKey('٣', 'Digit3');
  expect(await pinField()).toBe('aA3');
  await page.keyboard.insertText('۴b');
  await copyElsewhere(' 5٦ ');
  await page.keyboard.press('Control+V');
  expect(await pinField()).toBe('aA34b56');
  await says('بالحروف والأرقام الإنجليزي بس');
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Control+C');
  await page.keyboard.press('End');
  await page.keyboard.press('Backspace');
  await page.keyboard.type('7');
  await page.keyboard.press('Enter');
  await says('اتحفظ الرقم السري ✓');

  expect(await heard()).toEqual([]);
  expect(await pinField()).toBe('');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('choose-all');
  const armed = await (await browser.worker()).evaluate(() => chrome.storage.session.get());
  expect(armed).toMatchObject({ quorvalen_armed_pin: { pin: 'aA34b57' } });
});

/** Copies a text in another tab, as an owner copies the PIN from somewhere. */
async function copyElsewhere(text: string): Promise<void> {
  const notes = await browser.openPage('app.html');
  await notes.evaluate((copied) => navigator.clipboard.writeText(copied), text);
  await notes.close();
  await page.bringToFront();
}

test('whoever types a PIN stays in the panel, whatever the page and the run do, until he leaves it', async () => {
  const heard = await spyOnPage(page);
  await page.goto(PORTAL);
  await push(waitingForPin());
  await panel.click('input');
  await heard();
  await page.keyboard.type('12');
  await page.evaluate(() => document.getElementById('choose-all')?.focus());
  await page.keyboard.type('34');
  await push({ phase: 'idle' });
  await page.keyboard.type('56');
  expect((await heard()).filter((event) => /^(key|before|input|textInput|paste)/.test(event))).toEqual([]);

  await page.locator('#choose-all').click();
  await page.keyboard.press('x');
  expect(await heard()).toContain('keydown x');
});

test('what the owner types into the page stays there when a run asks for the PIN', async () => {
  await page.goto(PORTAL);
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<input id="amounts">'));
  const amounts = page.locator('#amounts');
  await amounts.pressSequentially('12');
  await push(waitingForPin());
  await says('الرقم السري للفلاشة');
  await page.keyboard.type('3456');
  await page.keyboard.press('Enter');
  expect(await amounts.inputValue()).toBe('123456');
  expect(await pinField()).toBe('');
});

test('the panel follows the run, and stays closed until the run moves on', async () => {
  const at = Date.now();
  await page.goto(PORTAL);
  await push({ phase: 'idle' });
  expect(await page.locator('#quorvalen-portal-hud-host').count()).toBe(0);

  await browser.store({ [KEY_RUN]: { phase: 'entering', text: 'INV-7', done: 3, total: 10, at } });
  await page.getByText('موقّعة', { exact: false }).first().click();
  await says('3 / 10');
  expect(await panel.text()).toContain('جاري التجهيز والتوقيع');
  await panel.click('[aria-label="إخفاء"]');
  expect(await isHidden()).toBe(true);
  await push({ phase: 'entering', done: 3, total: 10, at });
  expect(await isHidden()).toBe(true);
  await push({ phase: 'done', portal_pending: 2, at: Date.now() + 1 });
  await says('قيد المراجعة');
  await push({ phase: 'idle' });
  expect(await isHidden()).toBe(true);
});

test('a PIN that the worker refuses is gone from the field, with the reason under it', async () => {
  await browser.store({ quorvalen_token_status: { ok: true, min_pin_len: 6, max_pin_len: 16 } });
  await page.goto(PORTAL);
  await push(waitingForPin());
  await panel.click('input');
  await page.keyboard.type('12345');
  await page.keyboard.press('Enter');
  await says('الرقم السري من 6 لـ 16 خانة.');
  expect(await pinField()).toBe('');
  // The run went on in the meantime, which the panel has not heard yet.
  await browser.store({ [KEY_RUN]: { phase: 'entering' } });
  // Cut short it would be a wrong one.
  await page.keyboard.type('12345678901234567');
  expect(await pinField()).toBe('12345678901234567');
  await page.keyboard.press('Enter');
  await says('مقدرناش نحفظ الرقم السري. جرّب تاني.');
  await page.keyboard.type('9');
  expect(await pinField()).toBe('9');
  await push({ phase: 'waiting_token' });
  expect(await pinField()).toBeNull();
});

test('the panel leads to the main page while signing stands still, and no longer', async () => {
  await page.goto(PORTAL);
  const tabId = await (await browser.worker()).evaluate(
    async (url) => (await chrome.tabs.query({ url }))[0]!.id,
    `${PORTAL}*`,
  );
  await push({ phase: 'halted', text: RUN_TEXT.HALTED, at: Date.now(), tabId });
  await says('راجع السبب وأعد التفعيل من كورفالين');
  expect(await panel.text()).not.toContain(RUN_TEXT.HALTED);
  const mainPage = await browser.openPage('app.html');
  await mainPage.evaluate(() => chrome.runtime.sendMessage({ type: 'clear-halt' }));
  await mainPage.close();
  await expect.poll(isHidden).toBe(true);
});

test('the portal keeps its layout, its focus and its own keys', async () => {
  await page.goto(PORTAL);
  await page.locator('tr[data-status="waiting"]').first().waitFor();
  await page.evaluate(() => document.fonts.ready.then(() => undefined));
  await page.locator('#choose-all').focus();
  const layout = () =>
    page.evaluate(() => {
      const { scrollWidth, scrollHeight } = document.documentElement;
      const places = [...document.querySelectorAll('body *:not(#quorvalen-portal-hud-host)')];
      return JSON.stringify([
        scrollWidth,
        scrollHeight,
        places.map((place) => place.getBoundingClientRect()),
      ]);
    });
  const before = await layout();
  await push({ phase: 'entering', done: 1, total: 2, at: Date.now() });
  await says('1 / 2');
  expect(await layout()).toBe(before);
  await page.keyboard.press('Space');
  expect(await page.locator('#choose-all').isChecked()).toBe(true);
});

test('the panel works by keyboard, and its open button leads to the main page', async () => {
  await page.goto(PORTAL);
  await push(waitingForPin());
  await panel.click('input');
  const focused = () =>
    panel.evaluate('root.activeElement.innerText || root.activeElement.labels[0].innerText');
  expect(await focused()).toContain('الرقم السري للفلاشة');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('حفظ ومتابعة');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('فتح كورفالين');
  const opened = browser.context.waitForEvent('page');
  await page.keyboard.press('Enter');
  expect((await opened).url()).toContain('app.html');
});
