import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { ACCOUNT_PAGES, APP_ORIGIN } from '../../src/shared/settings';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { startAfresh } from './main-page';
import { ask, link, quick } from './own-device';
import { openPhone, type Phone } from './phone';

/** A picture of one point. */
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

let browser: TestBrowser;
let phone: Phone | undefined;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(() => {
  browser.console.length = 0;
});
afterEach(() => phone?.page.close());

const linked = () => ({
  quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 },
  quorvalen_sync_token: browser.world.accountServer.token,
  quorvalen_account: {
    linked: true,
    email: 'ahmed@delta-trade.example',
    checked_at: 1,
    company_id: '12',
    local_first: true,
  },
});

const open = async (name: string, records: object = linked(), size?: { width: number; height: number }) => {
  phone = await openPhone(browser, name, records, size);
  return phone;
};

test.each([
  ['app.html', '#consent-gate', {}],
  ['app.html#queue', '#queue-card'],
  ['app.html#accounting', '#accounting-view h2'],
  ['app.html#connect/systems', '.system-card'],
  ['app.html#remote', '#remote-view h2'],
  ['app.html#backup', '#backup-view h2'],
  ['welcome.html', 'h1:visible'],
  ['how-it-works.html', 'main h2'],
  ['demo.html', 'main h2'],
  ['demo-portal.html', 'h1'],
])('%s opens in a window of either size', async (name, shown, records?: object) => {
  for (const width of [390, 820]) {
    const { page } = await open(name, records, { width, height: 844 });
    await page.locator(shown).first().waitFor();
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
    expect(await page.locator('#mobile-dock').isVisible()).toBe(false);
    expect(await accessibilityFaults(page)).toEqual([]);
    if (width === 390) await page.close();
  }
  expect(browser.console.filter((line) => !line.startsWith('[DOM]'))).toEqual([]);
});

const queued = (page: Page) =>
  page.evaluate(async () => {
    const { quorvalen_local_queue: queue } = await chrome.storage.local.get('quorvalen_local_queue');
    return Object.values(
      (queue ?? {}) as Record<string, { status: string; document: { totalAmount: number } }>,
    );
  });

test('the owner writes, corrects and approves an invoice, and learns what a computer has to do', async () => {
  const { page } = await open('app.html#queue');
  await page.getByRole('button', { name: 'إصدار فاتورة فورية' }).first().click();
  await page.locator('#qvn-qi-bname').fill('شركة الدلتا');
  await page.getByLabel('الرقم الضريبي (9 أرقام للشركة)').fill('123456789');
  await page.getByLabel('كود الصنف').first().fill('EG-123456789-1001');
  await page.getByLabel('الكمية').fill('3');
  await page.getByLabel('سعر الوحدة').fill('100');
  await page.getByRole('button', { name: 'حفظ للمراجعة' }).click();
  await page.locator('#qvn-qi-modal').waitFor({ state: 'hidden' });
  await expect.poll(() => queued(page)).toMatchObject([{ status: 'review', document: { totalAmount: 342 } }]);

  await page.getByLabel('إجراءات الفاتورة').first().click();
  await page.locator('.menu:popover-open').getByText('تعديل', { exact: true }).click();
  await page.locator('#inv-edit-quantity-0').fill('2');
  await page.getByLabel('نسبة الخصم تحت حساب الضريبة (T4)').selectOption('1');
  await page.getByText('حفظ التعديلات على الفاتورة').click();
  await page.locator('#inv-edit-modal').waitFor({ state: 'hidden' });
  await page.locator('#q-all').click();
  await page.getByRole('button', { name: 'اعتماد المختار (1)' }).click();
  // 200 and 14 percent, less 1 percent withheld.
  await expect
    .poll(() => queued(page))
    .toMatchObject([{ status: 'approved', document: { totalAmount: 226 } }]);
  await page.locator('#run-text', { hasText: 'بعد ما تسترجع عليه نسخة الموبايل' }).waitFor();
  await browser.screenshot(page, 'android-queue');

  await page.evaluate(() => chrome.runtime.sendMessage({ type: 'run-now' }));
  await page.getByText('ده بيتعمل من كورفالين على الكمبيوتر').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await page.evaluate(() => location.assign('#connect/settings'));
  await page.locator('#cx-recovery-gen').click();
  // Nor does the view give a reason of its own.
  await page.locator('#cx-recovery-code', { hasText: 'ده بيتعمل من كورفالين على الكمبيوتر' }).waitFor();
});

test('a request for support is the same in all its parts as from a computer', async () => {
  const { accountServer } = browser.world;
  accountServer.support.posts = [];
  const picture = Buffer.from(PIXEL, 'base64');
  const send = async (page: Page) => {
    await page.locator('#fb-open').click();
    await page.locator('#fb-title-input').fill('سؤال عن "الفاتورة"');
    await page.locator('#fb-details-input').fill('سطر أول\nسطر تاني');
    await page.locator('#fb-file').setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: picture });
    await page.locator('#fb-img-name').waitFor();
    await page.locator('#fb-send').click();
    await page.locator('#fb-t-note').waitFor();
    accountServer.support.threads = [];
  };
  await startAfresh(browser, linked());
  const computer = await browser.openPage('app.html');
  await send(computer);
  const loaded = await computer.evaluate(() =>
    performance.getEntriesByType('resource').map(({ name }) => name),
  );
  expect(loaded.filter((name) => name.includes('android'))).toEqual([]);
  await computer.close();
  await send((await open('app.html')).page);

  const [fromComputer, fromPhone] = await Promise.all(
    accountServer.support.posts.map(({ parts }) =>
      Promise.all(
        parts.map(async ([name, value]) =>
          typeof value === 'string'
            ? [name, value]
            : [name, value.name, value.type, Buffer.from(await value.arrayBuffer()).toString('hex')],
        ),
      ),
    ),
  );
  expect(fromPhone).toEqual(fromComputer);
  expect(fromPhone!.at(-1)![0]).toBe('image');
});

test('links and files leave the page by the app, and only its own pages open inside', async () => {
  const { page, calls } = await open('app.html', { quorvalen_consent_v2: { agreed: true, at: 1 } });
  await page.locator('#account-google').click();
  const lookalike = `${APP_ORIGIN}.evil.example/app.html`;
  await page.evaluate(async (address) => {
    const link = Object.assign(document.createElement('a'), { href: address, textContent: 'x' });
    document.body.append(link);
    link.click();
    await chrome.tabs.create({ url: address });
    await chrome.tabs.update(1, { url: address });
    const file = new Blob([new Uint8Array([0, 255, 10])], { type: 'application/zip' });
    Object.assign(link, { href: URL.createObjectURL(file), download: 'سجل.zip' }).click();
    window.print();
  }, lookalike);
  await expect.poll(() => calls.length).toBe(5);
  expect(calls).toEqual([
    ['startAccountLogin', ACCOUNT_PAGES.signIn],
    ['openExternalUrl', lookalike],
    ['openExternalUrl', lookalike],
    ['printPage', expect.any(String)],
    ['saveAndShareFile', 'سجل.zip', 'application/zip', 'AP8K'],
  ]);
  await page.evaluate((address) => chrome.tabs.create({ url: address }), `${APP_ORIGIN}/demo.html`);
  await page.waitForURL(`${APP_ORIGIN}/demo.html`);
});

test('the account that the app signs in is the one on show', async () => {
  const { accountServer } = browser.world;
  const { page } = await open('app.html', {
    quorvalen_consent_v2: { agreed: true, at: 1 },
    quorvalen_mode: 'auto',
    quorvalen_mode_companies: { company_id: '99', others: {} },
  });
  await page.locator('#account-google').waitFor();
  const kept = page.evaluate(
    () =>
      new Promise((resolve) => {
        chrome.storage.onChanged.addListener(({ quorvalen_account: account }) => {
          const { company_id, local_first } = (account?.newValue ?? {}) as Record<string, unknown>;
          if (company_id) resolve(local_first);
        });
      }),
  );
  const link = { type: 'link-account', token: accountServer.token, email: accountServer.email };
  expect(await page.evaluate((message) => chrome.runtime.sendMessage(message), link)).toMatchObject({
    ok: true,
  });
  await page.locator('#queue-card').waitFor();
  const account = () =>
    page.evaluate(async () => (await chrome.storage.local.get('quorvalen_account')).quorvalen_account);
  await expect.poll(account).toMatchObject({ company_id: '12', role: 'owner', local_first: true });
  // From the first moment, or a view would ask the account server for the invoices.
  expect(await kept).toBe(true);
  const mode = () =>
    page.evaluate(async () => (await chrome.storage.local.get('quorvalen_mode')).quorvalen_mode);
  await expect.poll(mode).toBe('review');
});

test('what was approved on the phone is entered by the computer that takes its backup', async () => {
  const { taxPortal, signingApp, accountServer } = browser.world;
  accountServer.vault.snapshots = [];
  const { page } = await open('app.html#backup');
  await page.evaluate((message) => chrome.runtime.sendMessage(message), {
    ...quick('Q-1'),
    sign_now: false,
  });
  await page.getByRole('button', { name: 'حفظ نسخة الآن' }).click();
  await page.getByText('متزامنة سحابياً').waitFor();
  const key = await page.getByLabel('مفتاح الطوارئ (على').inputValue();
  const { snapshots } = accountServer.vault;

  await page.evaluate(() => chrome.storage.local.remove(['quorvalen_local_queue', 'quorvalen_q_items']));
  await page.getByRole('button', { name: 'استرجاع هذه النسخة' }).first().click();
  await page.locator('#nav-queue').click();
  await page.locator('#queue-body').getByText('Q-1').waitFor();

  signingApp.set({ savedPin: signingApp.state.pin });
  await startAfresh(browser, {});
  accountServer.vault.snapshots = snapshots;
  await (await browser.worker()).evaluate(
    (synced) => chrome.storage.sync.set({ quorvalen_vault_auto_key: synced }),
    key,
  );
  await link(browser);
  const computer = await browser.openPage('app.html#backup');
  await computer.getByText('تم استرجاع جميع بياناتك').waitFor();
  await browser.openPortal();
  await ask(browser, { type: 'run-now' });
  await expect
    .poll(() => taxPortal.sent.all, { timeout: 40_000 })
    .toMatchObject([{ internalId: 'Q-1', issuerId: '123456789' }]);
});
