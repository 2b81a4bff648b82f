import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { TAX_PORTAL } from '../src/shared/settings';
import type { TestBrowser } from '../tests/browser/harness';
import { PortalPanel } from '../tests/browser/portal-panel';
import { isSignedBy } from '../tests/world/signing-app/verify';
import { manifest } from './manifest';

const PATIENCE_MS = 15_000;

/** Opens the portal with documents to sign, says what to try and stays until the browser is closed. */
export async function showToOwner(browser: TestBrowser): Promise<void> {
  const portal = browser.context.pages()[0]!;
  await portal.goto(TAX_PORTAL.origin);
  const page = await browser.openPage('app.html');
  await page.bringToFront();
  console.log(`
Chromium is open with the extension and a stand-in of the tax portal; nothing reaches the internet.

  1. In the tab "كورفالين", the extension's main page, agree to the terms and link the stand-in account.
  2. Type the PIN ${browser.world.signingApp.state.pin} into the card "الفلاشة". It holds for one press in the next two minutes.
  3. In the portal's tab choose documents and press "توقيع": the stand-in token signs them, and the
     panel at the bottom left tells what became of it.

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
      name: 'PIN typed on the main page',
      async run() {
        await page.locator('#token-pin-input').fill(signingApp.state.pin);
        await page.locator('#token-pin-save').click();
        await page.locator('#token-pin-ok', { hasText: '✓' }).waitFor();
        return browser.screenshot(page, 'pin-typed');
      },
    },
    {
      name: 'Tax portal',
      async run() {
        portal = await browser.openPortal();
        await portal.locator('tr[data-status="waiting"]').first().waitFor();
        return `${taxPortal.documents.length} documents wait for a signature`;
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
        await panelSays(portal, 'تم التوقيع ✓');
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
