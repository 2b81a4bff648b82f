import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { TAX_PORTAL } from '../src/shared/settings';
import type { TestBrowser } from '../tests/browser/harness';
import { openSettings } from '../tests/browser/main-page';
import { PortalPanel } from '../tests/browser/portal-panel';
import { isSignedBy } from '../tests/world/signing-app/verify';
import { ownCode } from '../tests/world/tax-portal/gateway/item-codes';

const PATIENCE_MS = 30_000;
/** How long the stand-in portal takes to judge an invoice. */
const VERDICT_MS = 4000;

/** Where the account keeps its invoices: its owner writes them here where they lie on the device. */
export type Keeper = 'server' | 'device';

/** The portal asks for a login; on the account server new invoices wait. */
function setScene({ world: { accountServer, taxPortal } }: TestBrowser, keeper: Keeper): void {
  // Exactly one of `is_seller` and `local_first` is true. On the device no invoices are added,
  // since the step `written` writes one there.
  const isServer = keeper === 'server';
  accountServer.account = { company_id: 12, is_seller: isServer, local_first: !isServer };
  for (let count = 0; isServer && count < 3; count++) accountServer.invoices.add();
  // The same code that `written` types into the quick invoice.
  taxPortal.itemCodes.codes = [ownCode('EG-123456789-1001', 'Subscription', 'اشتراك')];
  // Nobody is logged in, so the run has to wait until the login step presses the button.
  taxPortal.login = null;
  taxPortal.sent.validAfterMs = VERDICT_MS;
}

const FIRST_STEP: Record<Keeper, string> = {
  server: 'Three new invoices come into the queue: choose them and press "اعتماد المختار".',
  device: 'Press "+ إصدار وتوقيع فاتورة فورية", write an invoice and press "اعتمد ووقّع بالفلاشة الآن".',
};

/** Opens the main page with invoices to enter, says what to try and stays until the browser is closed. */
export async function showToOwner(browser: TestBrowser, keeper: Keeper): Promise<void> {
  setScene(browser, keeper);
  const portal = browser.context.pages()[0]!;
  await portal.goto(TAX_PORTAL.origin);
  const page = await browser.openPage('app.html');
  await page.bringToFront();
  console.log(`
Chromium is open with the extension and stand-ins of the tax portal and the account server; nothing
reaches the internet.

  1. In the tab "كورفالين", the extension's main page, agree to the terms and link the stand-in account.
  2. ${FIRST_STEP[keeper]} In the portal's tab press "تسجيل الدخول", and type the PIN
     ${browser.world.signingApp.state.pin} where it is asked for. The extension enters the invoices and follows them until they are valid.
  3. For documents of the portal itself type the PIN into the card "الفلاشة", then choose them in the
     portal's tab under "المستندات" and press "توقيع".

Close the browser to end.`);
  // A timeout of 0 turns off Playwright's limit, so that the owner may take as long as they like.
  await browser.context.waitForEvent('close', { timeout: 0 });
}

async function until(isSo: () => unknown, otherwise: () => unknown): Promise<void> {
  const latest = Date.now() + PATIENCE_MS;
  // Asks first and looks at the clock only after a no, so something already true passes at once.
  // Both callbacks may answer directly or with a promise, since either is awaited.
  while (!(await isSo())) {
    if (Date.now() > latest) throw new Error(String(await otherwise()));
    await sleep(100);
  }
}

function panelSays(portal: Page, text: string): Promise<void> {
  const panel = new PortalPanel(portal);
  // The panel is read again for the message, so it quotes what stood there when time ran out.
  return until(
    async () => (await panel.text()).includes(text),
    async () => `The panel says "${await panel.text()}" in place of "${text}".`,
  );
}

/** One thing that the system does for its owner; `run` resolves what to say about it and throws when it fails. */
interface Step {
  name: string;
  run(): Promise<string>;
}

function steps(browser: TestBrowser, keeper: Keeper): Step[] {
  const { taxPortal, accountServer, signingApp } = browser.world;
  // `page` is set by the first step, `portal` by `delivered` or `written`; a step that used them
  // earlier would find them undefined.
  let page: Page;
  let portal: Page;
  // Index of the last expected invoice, counted from 0: three on the server give 2, the single one
  // on the device gives 0.
  const last = keeper === 'server' ? 2 : 0;
  const delivered: Step = {
    name: 'New invoices approved in the queue',
    async run() {
      await page.locator('#q-refresh').click();
      // The third row stands for all three invoices of `setScene`; choosing all any earlier could
      // miss some.
      await page.locator('#queue-body > tr').nth(2).waitFor();
      await page.locator('#q-all').click();
      await browser.screenshot(page, `${keeper}-queue`);
      // The run that follows opens the portal.
      const opened = browser.context.waitForEvent('page');
      // Listening began before the press, so a tab that opens at once is not missed.
      await page.locator('#q-approve').click();
      portal = await opened;
      return accountServer.invoices.items.map(({ internal_id }) => internal_id).join(', ');
    },
  };
  const written: Step = {
    name: 'Invoice written and approved on the device that keeps it',
    async run() {
      await page.locator('#qvn-open-quick-inv').click();
      await page.locator('#qvn-qi-bname').fill('شركة النيل للتوريدات');
      await page.locator('#qvn-qi-brid').fill('987654321');
      await page.locator('#qvn-qi-description-0').fill('اشتراك شهري');
      await page.locator('#qvn-qi-code-0').fill('EG-123456789-1001');
      await page.locator('#qvn-qi-unitPrice-0').fill('1250.50');
      await browser.screenshot(page, `${keeper}-quick-invoice`);
      const opened = browser.context.waitForEvent('page');
      await page.locator('#qvn-qi-sign-now').click();
      portal = await opened;
      // Playwright wants exactly one match here, which holds while the queue has just this
      // invoice.
      return page.locator('#queue-body .code').innerText();
    },
  };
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
        return browser.screenshot(page, `${keeper}-main-page`);
      },
    },
    keeper === 'server' ? delivered : written,
    {
      name: 'Login on the portal, for which the run waits',
      async run() {
        await panelSays(portal, 'بانتظار تسجيل الدخول');
        await browser.screenshot(portal, `${keeper}-portal-login`);
        await portal.locator('#login').click();
        return 'done';
      },
    },
    {
      name: 'PIN typed into the panel on the portal',
      async run() {
        await panelSays(portal, 'الرقم السري للفلاشة');
        await portal.bringToFront();
        await browser.screenshot(portal, `${keeper}-portal-asks-for-pin`);
        // The click puts the focus into the panel's field, since the keyboard types into whatever
        // has it.
        await new PortalPanel(portal).click('input');
        await portal.keyboard.type(signingApp.state.pin);
        await portal.keyboard.press('Enter');
        return 'the run goes on';
      },
    },
    {
      name: 'Invoices entered and signed',
      async run() {
        const { sent } = taxPortal;
        // More than `last` means at least three invoices for the server and one for the device.
        await until(
          () => sent.all.length > last,
          () => `The portal has ${sent.all.length} invoices.`,
        );
        return sent.all.map(({ internalId }) => internalId).join(', ');
      },
    },
    {
      name: 'Invoices found valid by the portal',
      async run() {
        // Waiting for the element at index `last` needs that many before it as well, so both the
        // queue and the portal's list have to show them all.
        await page.locator('#queue-body').getByText('مقبولة').nth(last).waitFor();
        await portal.locator('[data-status="Valid"].qv-new-row').nth(last).waitFor();
        await browser.screenshot(portal, `${keeper}-portal-invoices`);
        return browser.screenshot(page, `${keeper}-run-done`);
      },
    },
    {
      name: 'PIN typed on the main page',
      async run() {
        await openSettings(page);
        await page.locator('#token-pin-input').fill(signingApp.state.pin);
        await page.locator('#token-pin-save').click();
        await page.locator('#token-pin-ok', { hasText: '✓' }).waitFor();
        return browser.screenshot(page, `${keeper}-pin-typed`);
      },
    },
    {
      name: 'Sign button of the portal pressed',
      async run() {
        // No PIN is typed in this step; the one before has entered it on the main page.
        await portal.goto(TAX_PORTAL.origin);
        await portal.locator('#choose-all').click();
        await portal.locator('#ITIDA-OPEN-CERT-STORE-BTN svg').click();
        // A signed row at the last index means that at least as many rows are signed as the portal
        // has documents.
        await portal
          .locator('tr[data-status="signed"]')
          .nth(taxPortal.documents.length - 1)
          .waitFor();
        await panelSays(portal, 'تم التوقيع ✓');
        return browser.screenshot(portal, `${keeper}-portal-signed`);
      },
    },
    {
      name: 'Signatures checked with openssl',
      async run() {
        const { certificate } = signingApp.certificate;
        // For entered invoices the signed data is text, for the portal's own documents it is
        // base64; both become buffers for the same check.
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
        // The checks run at once. The first that fails rejects the whole step, and the ids come
        // out in the order of the list, whichever check ends first.
        return (await Promise.all(checks)).join(', ');
      },
    },
  ];
}

/** Goes through what the system does, without anybody watching; throws at the first step that fails. */
export async function walkAlone(browser: TestBrowser, keeper: Keeper): Promise<void> {
  setScene(browser, keeper);
  for (const { name, run } of steps(browser, keeper)) {
    // Puts the step's name before the message, so that a failure tells where it happened, and ends
    // the loop, as later steps build on earlier ones.
    const result = await run().catch((error) => {
      throw new Error(`${name}: ${error instanceof Error ? error.message : error}`);
    });
    console.log(`✓ ${name}: ${result}`);
  }
}
