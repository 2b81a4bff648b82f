import { afterAll, beforeAll, expect, test } from 'vitest';
import { openBrowser, type TestBrowser } from './harness';

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

const askStatus = async () =>
  (await browser.worker()).evaluate(
    () =>
      new Promise((resolve) => {
        const port = chrome.runtime.connectNative('com.kavro.eta_signer');
        port.onMessage.addListener(resolve);
        port.onDisconnect.addListener(() => resolve(chrome.runtime.lastError?.message));
        port.postMessage({ cmd: 'status' });
      }),
  );

test('the worker reaches the signing application, also after it was ended', async () => {
  expect(await askStatus()).toMatchObject({ ok: true, host: { protocol: 2 } });
  await browser.killWorker();
  expect(await askStatus()).toMatchObject({ ok: true });
  expect(browser.world.signingApp.requests.map(({ cmd }) => cmd)).toContain('status');
});

test('the tax portal opens under its real address', async () => {
  const portal = await browser.openPortal();
  expect(portal.url()).toBe('https://invoicing.eta.gov.eg/');
  expect(await portal.title()).toBe('بوابة الفاتورة الإلكترونية');
});
