import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { KEY_RUN, type RunRecord } from '../src/runner/records';
import { TAX_PORTAL } from '../src/shared/settings';
import type { TestBrowser } from '../tests/browser/harness';
import { PortalPanel } from '../tests/browser/portal-panel';
import { isSignedBy } from '../tests/world/signing-app/verify';
import { manifest } from './manifest';

const PATIENCE_MS = 15_000;

/** A run that waits for the token's PIN: the panel on the portal then asks for it. */
const WAITING_FOR_PIN: RunRecord = { phase: 'waiting_pin', text: 'اكتب الرقم السري علشان نوقّع الفواتير.' };

const askForPin = (browser: TestBrowser) =>
  browser.store({ [KEY_RUN]: { ...WAITING_FOR_PIN, at: Date.now() } });

/** Opens the portal with documents to sign, says what to try and stays until the browser is closed. */
export async function showToOwner(browser: TestBrowser): Promise<void> {
  await askForPin(browser);
  await browser.openPage('app.html');
  const portal = browser.context.pages()[0]!;
  await portal.goto(TAX_PORTAL.origin);
  await portal.bringToFront();
  console.log(`
Chromium is open with the extension and a stand-in of the tax portal; nothing reaches the internet.

  1. Type the PIN ${browser.world.signingApp.state.pin} into the small panel at the bottom left.
  2. Choose documents and press "توقيع": the stand-in token signs them.
  3. Open the tab "كورفالين", the extension's main page, and link the stand-in account.

Close the browser to end.`);
  await browser.context.waitForEvent('close', { timeout: 0 });
}

async function panelSays(portal: Page, text: string): Promise<void> {
  const panel = new PortalPanel(portal);
  const latest = Date.now() + PATIENCE_MS;
  while (!(await panel.text()).includes(text)) {
    if (Date.now() > latest) throw new Error(`The panel says "${await panel.text()}" in place of "${text}".`);
    await sleep(100);
  }
}

/** One thing that the system does for its owner; `run` resolves what to say about it and throws when it fails. */
interface Step {
  name: string;
  run(): Promise<string>;
}

function steps(browser: TestBrowser): Step[] {
  const { taxPortal, signingApp } = browser.world;
  let page: Page;
  let portal: Page;
  return [
    {
      name: 'Account linked from the main page',
      async run() {
        page = await browser.openPage('app.html');
        await page.locator('#consent-agree').click();
        await page.locator('#account-google').click();
        return page.locator('#acct-mail').innerText();
      },
    },
    {
      name: 'Token shown on the main page',
      async run() {
        await page.locator('#token-sub').getByText(signingApp.state.organization).waitFor();
        return browser.screenshot(page, 'main-page');
      },
    },
    {
      name: 'Tax portal',
      async run() {
        await askForPin(browser);
        portal = await browser.openPortal();
        await portal.locator('tr[data-status="waiting"]').first().waitFor();
        return `${taxPortal.documents.length} documents wait for a signature`;
      },
    },
    {
      name: 'PIN typed into the panel on the portal',
      async run() {
        await panelSays(portal, 'رقم الفلاشة السري');
        await browser.screenshot(portal, 'portal-asks-for-pin');
        await portal.keyboard.type(signingApp.state.pin);
        await portal.keyboard.press('Enter');
        await panelSays(portal, '✓');
        return browser.screenshot(portal, 'portal-pin-saved');
      },
    },
    {
      name: 'Sign button of the portal pressed',
      async run() {
        await portal.locator('#choose-all').click();
        await portal.locator('#ITIDA-OPEN-CERT-STORE-BTN svg').click();
        await portal
          .locator('tr[data-status="signed"]')
          .nth(taxPortal.documents.length - 1)
          .waitFor();
        return browser.screenshot(portal, 'portal-signed');
      },
    },
    {
      name: 'Signatures checked with openssl',
      async run() {
        const { certificate } = signingApp.certificate;
        const checks = taxPortal.documents.map(async ({ id, signature, data }) => {
          if (!(await isSignedBy(certificate, signature, Buffer.from(data, 'base64'))))
            throw new Error(`The signature of ${id} is not valid.`);
          return id;
        });
        return (await Promise.all(checks)).join(', ');
      },
    },
  ];
}

/** Goes through what the system does, without anybody watching; true when every step worked. */
export async function walkAlone(browser: TestBrowser): Promise<boolean> {
  console.log(`No display: the extension ${manifest().version} shows itself. Pictures are in .artifacts/.`);
  for (const { name, run } of steps(browser)) {
    try {
      console.log(`✓ ${name}: ${await run()}`);
    } catch (error) {
      console.log(`✗ ${name}: ${error instanceof Error ? error.message : error}`);
      return false;
    }
  }
  return true;
}
