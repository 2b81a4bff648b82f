import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { TAX_PORTAL } from '../src/shared/settings';
import type { TestBrowser } from '../tests/browser/harness';
import { openSettings } from '../tests/browser/main-page';
import { PortalPanel } from '../tests/browser/portal-panel';
import { isSignedBy } from '../tests/world/signing-app/verify';
import { ownCode } from '../tests/world/tax-portal/gateway/item-codes';
import { manifest } from './manifest';

const PATIENCE_MS = 30_000;
/** How long the stand-in portal takes to judge an invoice. */
const VERDICT_MS = 4000;

/** New invoices wait on the account server, and the portal asks for a login. */
function setScene({ world: { accountServer, taxPortal } }: TestBrowser): void {
  accountServer.account = { company_id: 12, is_seller: true, local_first: false };
  for (let count = 0; count < 3; count++) accountServer.invoices.add();
  taxPortal.itemCodes.codes = [ownCode('EG-123456789-1001', 'Subscription', 'اشتراك')];
  taxPortal.login = null;
  taxPortal.sent.validAfterMs = VERDICT_MS;
}

/** Opens the main page with invoices to enter, says what to try and stays until the browser is closed. */
export async function showToOwner(browser: TestBrowser): Promise<void> {
  setScene(browser);
  const portal = browser.context.pages()[0]!;
  await portal.goto(TAX_PORTAL.origin);
  const page = await browser.openPage('app.html');
  await page.bringToFront();
  console.log(`
Chromium is open with the extension and stand-ins of the tax portal and the account server; nothing
reaches the internet.

  1. In the tab "كورفالين", the extension's main page, agree to the terms and link the stand-in account:
     three new invoices come into the queue.
  2. Choose them and press "اعتماد المختار". In the portal's tab press "تسجيل الدخول", and type the PIN
     ${browser.world.signingApp.state.pin} where it is asked for. The extension enters the invoices and follows them until they are valid.
  3. For documents of the portal itself type the PIN into the card "الفلاشة", then choose them in the
     portal's tab under "المستندات" and press "توقيع".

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
  const { taxPortal, accountServer, signingApp } = browser.world;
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
        await page.locator('#ready-step-token').getByText(signingApp.state.organization).waitFor();
        return browser.screenshot(page, 'main-page');
      },
    },
    {
      name: 'New invoices approved in the queue',
      async run() {
        await page.locator('#q-refresh').click();
        await page.locator('#queue-body > tr').nth(2).waitFor();
        await page.locator('#q-all').click();
        await browser.screenshot(page, 'queue');
        // The run that follows opens the portal.
        const opened = browser.context.waitForEvent('page');
        await page.locator('#q-approve').click();
        portal = await opened;
        return accountServer.invoices.items.map(({ internal_id }) => internal_id).join(', ');
      },
    },
    {
      name: 'Login on the portal, for which the run waits',
      async run() {
        await panelSays(portal, 'بانتظار تسجيل الدخول');
        await browser.screenshot(portal, 'portal-login');
        await portal.locator('#login').click();
        return 'done';
      },
    },
    {
      name: 'PIN typed into the panel on the portal',
      async run() {
        await panelSays(portal, 'رقم الفلاشة السري');
        await portal.bringToFront();
        await browser.screenshot(portal, 'portal-asks-for-pin');
        await portal.keyboard.type(signingApp.state.pin);
        await portal.keyboard.press('Enter');
        return 'the run goes on';
      },
    },
    {
      name: 'Invoices entered, signed and found valid by the portal',
      async run() {
        await portal.locator('[data-status="Valid"].qv-new-row').nth(2).waitFor();
        await browser.screenshot(portal, 'portal-invoices');
        await page.locator('#queue-body').getByText('سليمة').nth(2).waitFor();
        return browser.screenshot(page, 'run-done');
      },
    },
    {
      name: 'PIN typed on the main page',
      async run() {
        await openSettings(page);
        await page.locator('#token-pin-input').fill(signingApp.state.pin);
        await page.locator('#token-pin-save').click();
        await page.locator('#token-pin-ok', { hasText: '✓' }).waitFor();
        return browser.screenshot(page, 'pin-typed');
      },
    },
    {
      name: 'Sign button of the portal pressed',
      async run() {
        await portal.goto(TAX_PORTAL.origin);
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
        const entered = taxPortal.sent.all.map(({ internalId, signature, signedText }) => ({
          id: internalId,
          signature,
          data: Buffer.from(signedText),
        }));
        const signed = taxPortal.documents.map(({ id, signature, data }) => ({
          id,
          signature,
          data: Buffer.from(data, 'base64'),
        }));
        const checks = [...entered, ...signed].map(async ({ id, signature, data }) => {
          if (!(await isSignedBy(certificate, signature, data)))
            throw new Error(`The signature of ${id} is not valid.`);
          return id;
        });
        return (await Promise.all(checks)).join(', ');
      },
    },
  ];
}

/** Goes through what the system does, without anybody watching; throws at the first step that fails. */
export async function walkAlone(browser: TestBrowser): Promise<void> {
  console.log(`No display: the extension ${manifest().version} shows itself. Pictures are in .artifacts/.`);
  setScene(browser);
  for (const { name, run } of steps(browser)) {
    const result = await run().catch((error) => {
      throw new Error(`${name}: ${error instanceof Error ? error.message : error}`);
    });
    console.log(`✓ ${name}: ${result}`);
  }
}
