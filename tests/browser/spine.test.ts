import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ACCOUNT_SERVER } from '../../src/shared/settings';
import { inContentScript } from './content-script';
import { openBrowser, type TestBrowser } from './harness';

const CHECK_IN_ALARM = 'quorvalen-account-refresh';
const inTime = { timeout: 20_000 };

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

/** The open pages of the extension, by the name of their file and what follows it. */
function openPages(): string[] {
  const own = `chrome-extension://${browser.extensionId}/`;
  const addresses = browser.context.pages().map((page) => page.url());
  return addresses.filter((address) => address.startsWith(own)).map((address) => address.slice(own.length));
}

test('an installation opens the welcome page', async () => {
  await expect.poll(openPages, inTime).toEqual(['welcome.html']);
});

test('quick presses of the toolbar button leave one tab of the main page, in front', async () => {
  const pressTwice = async () =>
    (await browser.worker()).evaluate(() => {
      // Some versions of the browser tell no tab's address, not even of the extension's own.
      chrome.tabs.query = async () => [];
      const { onClicked } = chrome.action as unknown as { onClicked: { dispatch(tab: object): void } };
      onClicked.dispatch({});
      onClicked.dispatch({});
    });
  const opened = browser.context.waitForEvent('page');
  await pressTwice();
  const mainPage = await opened;
  const isInFront = () => mainPage.evaluate(async () => (await chrome.tabs.getCurrent())?.active);
  await browser.context.pages()[0]!.bringToFront();
  expect(await isInFront()).toBe(false);
  await pressTwice();
  await expect.poll(isInFront, inTime).toBe(true);
  expect(openPages().filter((name) => name.startsWith('app.html'))).toHaveLength(1);
});

test('the script on the tax portal can neither send what pages send nor read what is stored', async () => {
  const portal = await browser.openPortal();
  const send = (message: object) =>
    inContentScript(portal, `chrome.runtime.sendMessage(${JSON.stringify(message)})`);
  expect(await send({ type: 'arm-pin', pin: '12345678' })).toEqual({ ok: false, error: 'FORBIDDEN_SENDER' });
  expect(await send({ type: 'no-such-message' })).toBeUndefined();
  for (const area of ['local', 'sync', 'session'])
    await expect(inContentScript(portal, `chrome.storage.${area}.get()`), area).rejects.toThrow(
      'not allowed',
    );
  await portal.close();
});

test('a message and an alarm each wake a worker that was ended', async () => {
  const page = await browser.openPage('welcome.html');
  await browser.killWorker();
  expect(await page.evaluate(() => chrome.runtime.sendMessage({ type: 'welcome-portal-status' }))).toEqual({
    ok: true,
    portalOpen: false,
    portalLoggedIn: false,
  });

  // The server of a linked account sees the worker at work.
  await browser.store({ quorvalen_sync_token: browser.world.accountServer.token });
  await page.evaluate(
    (name) => chrome.alarms.create(name, { when: Date.now() + 2000, periodInMinutes: 5 }),
    CHECK_IN_ALARM,
  );
  await browser.killWorker();
  const checkIns = () =>
    browser.world.requests.filter(({ path }) => path.endsWith(ACCOUNT_SERVER.checkInEndpoint));
  expect(checkIns()).toEqual([]);
  await expect.poll(checkIns, inTime).not.toEqual([]);
  await page.close();
});

test('another version in its folder reloads the extension once', async () => {
  const file = join(browser.extensionFolder, 'manifest.json');
  const manifest = JSON.parse(readFileSync(file, 'utf8'));
  writeFileSync(file, JSON.stringify({ ...manifest, version: '9.9.9' }));
  // A check-in that still downloads an update of the signing application is not cut off.
  const afterCheckIn = async () => {
    await browser.ring(CHECK_IN_ALARM);
    return openPages();
  };
  await expect.poll(afterCheckIn, inTime).toEqual(['welcome.html?whatsnew=9.9.9']);
  const { quorvalen_dev_reload: reload, quorvalen_last_update: update } = await browser.stored();
  expect(reload).toMatchObject({ to: '9.9.9' });
  expect(update).toMatchObject({ from: manifest.version, to: '9.9.9', seenInApp: false });
});
