import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PortalDocument, waitingDocuments } from '../world/tax-portal/documents';
import { openBrowser, type TestBrowser } from './harness';
import { PortalPanel } from './portal-panel';

const inTime = { timeout: 20_000 };

let browser: TestBrowser;
let ownPage: Page;
let page: Page;

beforeAll(async () => {
  browser = await openBrowser();
  ownPage = await browser.openPage('app.html');
});
afterAll(() => browser.close());

beforeEach(async () => {
  browser.world.taxPortal.documents = waitingDocuments(3);
  page = await browser.openPortal();
  await page.evaluate(() => {
    const { componentCallback } = window as unknown as { componentCallback(signatures: string): void };
    const received: string[] = [];
    Object.assign(window, {
      received,
      componentCallback(signatures: string) {
        received.push(signatures);
        componentCallback(signatures);
      },
    });
  });
  return () => page.close();
});

/** Presses the portal's button where owners do: on its icon. */
const press = () => page.locator('#ITIDA-OPEN-CERT-STORE-BTN svg').click();
const received = () => page.evaluate(() => (window as unknown as { received: string[] }).received);
const signed = () => browser.world.taxPortal.documents.filter(({ status }) => status === 'signed');

async function armPin(): Promise<void> {
  const message = { type: 'arm-pin', pin: browser.world.signingApp.state.pin };
  expect(await ownPage.evaluate((given) => chrome.runtime.sendMessage(given), message)).toEqual({ ok: true });
}

const ids = (documents: readonly PortalDocument[]) => documents.map(({ id }) => id);

test('a press on the icon of the sign button signs the whole list in its order', async () => {
  await armPin();
  await page.locator('#choose-all').check();
  await press();
  await expect.poll(received, inTime).toHaveLength(1);
  // The stand-in portal takes a signature only for the document at the same place.
  await expect.poll(signed, inTime).toHaveLength(3);
  expect(browser.world.signingApp.signRequests).toHaveLength(1);
});

test('the signature of a document never goes to another that was pressed in the meantime', async () => {
  const [first, second] = ids(browser.world.taxPortal.documents);
  browser.world.signingApp.set({ delayMs: 4000 });
  const asked = browser.world.signingApp.signRequests.length;
  await armPin();
  await page.getByRole('link', { name: first }).click();
  await press();
  await expect.poll(() => browser.world.signingApp.signRequests.length, inTime).toBe(asked + 1);
  await armPin();
  await page.goBack();
  await page.getByRole('link', { name: second }).click();
  await press();
  expect(await received()).toEqual([]);
  await expect.poll(() => ids(signed()), inTime).toContain(second);
  expect(ids(signed())).not.toContain(first);
  expect(await received()).toHaveLength(1);
});

test('a worker that ended while it signed is told as that, and what to do next helps', async () => {
  const panel = new PortalPanel(page);
  const says = (text: string) => expect.poll(() => panel.text(), inTime).toContain(text);
  browser.world.signingApp.set({ delayMs: 4000 });
  const asked = browser.world.signingApp.signRequests.length;
  await armPin();
  await page.locator('#choose-all').check();
  await press();
  await expect.poll(() => browser.world.signingApp.signRequests.length, inTime).toBe(asked + 1);
  await browser.killWorker();
  await says('المتصفح وقّف كورفالين في نص التوقيع');

  // Two minutes later.
  await (await browser.worker()).evaluate(async () => {
    const { quorvalen_digests: digests } = await chrome.storage.local.get('quorvalen_digests');
    for (const entry of Object.values(digests as Record<string, { at: number }>)) entry.at -= 120_000;
    await chrome.storage.local.set({ quorvalen_digests: digests });
  });
  browser.world.signingApp.set({ delayMs: 0 });
  await press();
  await says('أعد التفعيل من كورفالين');
  await ownPage.evaluate(() => chrome.runtime.sendMessage({ type: 'clear-halt' }));
  await armPin();
  await press();
  await expect.poll(signed, inTime).toHaveLength(3);
});

test('the panel tells what became of each press, and what it needs', async () => {
  const panel = new PortalPanel(page);
  const says = (text: string) => expect.poll(() => panel.text(), inTime).toContain(text);
  const [first] = ids(browser.world.taxPortal.documents);
  await page.getByRole('link', { name: first }).click();
  await press();
  await says('محتاج الرقم السري');
  await armPin();
  // The owner comes back from the main page, where he typed it.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await says('الرقم السري جاهز');
  browser.world.signingApp.set({ delayMs: 500 });
  await press();
  await says('جاري التوقيع');
  await says('تم التوقيع ✓');
  expect(await panel.text()).toContain(first);

  await page.goBack();
  await page.locator('#choose-all').check();
  browser.world.signingApp.set({ delayMs: 0, pin: 'another' });
  await ownPage.evaluate(() => chrome.runtime.sendMessage({ type: 'arm-pin', pin: '12345678' }));
  await press();
  await says('محاولات متبقية: 2');
  await ownPage.evaluate(() => chrome.runtime.sendMessage({ type: 'clear-halt' }));
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await says('محتاج الرقم السري');
});
