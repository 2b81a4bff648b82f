import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ACTIVITY_CHAINS } from '../../src/documents/catalog/activity-chains';
import { type ItemCodes, ownCode } from '../world/tax-portal/gateway/item-codes';
import { newLogin } from '../world/tax-portal/login';
import { accessibilityFaults, tabTo } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';

let browser: TestBrowser;
let page: Page;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  const { taxPortal, accountServer } = browser.world;
  await startAfresh(browser, { ...LINKED, quorvalen_sync_token: accountServer.token });
  // The worker takes up an account as it starts.
  await browser.killWorker();
  accountServer.invoices.items = [];
  Object.assign(accountServer.account, { is_seller: false, local_first: true });
  Object.assign(accountServer.itemCodes, { unmapped: [], mapped: [] });
  taxPortal.login = newLogin();
  const { itemCodes } = taxPortal;
  Object.assign(itemCodes, { codes: [], requests: [] });
  page = await browser.openPage('app.html');
});

const ask = (message: object) => page.evaluate((given) => chrome.runtime.sendMessage(given), message);
const portalCodes = (): ItemCodes => browser.world.taxPortal.itemCodes;
const [chain] = ACTIVITY_CHAINS;
const [first, second, third] = chain.items;
const portalTabs = () => browser.context.pages().filter((one) => one.url().includes('/documents')).length;

test('new items are numbered after the highest code, each sent once, and followed to the decision', async () => {
  const line = { description: first!.name_ar, quantity: 1 };
  await browser.store({
    quorvalen_account: { ...LINKED.quorvalen_account, is_seller: false },
    quorvalen_local_queue: {
      L1: { id: 'L1', internal_id: 'L-1', status: 'review', document: { invoiceLines: [line] } },
    },
  });
  const waitingLine = async () => {
    const { quorvalen_local_queue } = await browser.stored();
    return (quorvalen_local_queue as { L1: { document: { invoiceLines: object[] } } }).L1.document
      .invoiceLines[0];
  };
  portalCodes().codes = [ownCode('EG-123456789-1004', 'Oil', 'زيت')];
  const items = [first, second, third];
  // Two presses: the second meets the first still at work.
  const [sent, again] = await Promise.all([
    ask({ type: 'portal-code-register', items }),
    ask({ type: 'portal-code-register', items }),
  ]);
  expect(again).toEqual({ ok: true, alreadyRunning: true });
  expect(sent).toMatchObject({ ok: true, skipped: [], failed: [], closedTempTab: true });
  const codes = ['EG-123456789-1005', 'EG-123456789-1006', 'EG-123456789-1007'];
  expect(portalCodes().requests.map(({ itemCode }) => itemCode)).toEqual(codes);
  expect(portalTabs()).toBe(0);

  const once = await ask({ type: 'portal-code-register', items });
  expect(once).toMatchObject({ ok: true, submitted: [], skipped: codes.map((itemCode) => ({ itemCode })) });

  // The portal refuses an invoice whose code is not approved yet.
  expect(await waitingLine()).not.toHaveProperty('itemCode');
  portalCodes().decide(codes[0]!, 'Approved');
  portalCodes().decide(codes[1]!, 'Rejected', 'الاسم غير واضح');
  for (const decisions of [2, 0]) {
    const read = await ask({ type: 'portal-code-list', openIfNeeded: true });
    expect((read as { decisions: unknown[] }).decisions).toHaveLength(decisions);
  }
  expect(await waitingLine()).toMatchObject({ itemCode: codes[0] });
  const stored = await browser.stored();
  expect(stored.quorvalen_code_events).toHaveLength(2);
  expect(stored.quorvalen_local_item_map).toMatchObject({
    [first!.name_ar]: { egs_code: codes[0], portal_status: 'approved' },
    [second!.name_ar]: { portal_status: 'rejected', reject_reason: 'الاسم غير واضح' },
    [third!.name_ar]: { portal_status: 'submitted' },
  });
});

test('an owner ticks what he sells, follows it to its approval, and his waiting invoice goes on', async () => {
  const { account, invoices } = browser.world.accountServer;
  // The account may be asked for at any time, and would move to the device.
  Object.assign(account, { is_seller: true, local_first: false });
  const invoice = invoices.add({ problems: ['ITEM_CODE_MISSING'] });
  await page.click('#nav-codes');
  await page.click('[data-chain="restaurants"]');
  const items = page.locator('#cx-preset-items li');
  await items.nth(0).getByRole('checkbox').check();
  await items.nth(1).getByRole('checkbox').check();
  await page.click('#cx-preset-register');
  await page.locator('#cx-preset-status', { hasText: 'تم إرسال كودين' }).waitFor();
  expect(portalCodes().requests).toHaveLength(2);

  await page.click('#cx-csub-btn-status');
  const listed = page.locator('#cx-portal-codes-list li');
  expect(await listed.allTextContents()).toEqual([
    expect.stringContaining('بانتظار موافقة الضرائب'),
    expect.stringContaining('بانتظار موافقة الضرائب'),
  ]);
  expect(invoice.problems).toEqual(['ITEM_CODE_MISSING']);

  portalCodes().decide('EG-123456789-1001', 'Approved');
  await page.click('#cx-portal-codes-sync2');
  await page.locator('#cx-code-events li', { hasText: 'الضرائب وافقت ✓' }).waitFor();
  await listed.filter({ hasText: 'معتمد ✓' }).waitFor();
  await expect.poll(() => invoice.problems).toEqual([]);
  const notices = await (await browser.worker()).evaluate(() => chrome.notifications.getAll());
  expect(Object.keys(notices)).toContain('qv-code-ok-EG-123456789-1001');
  expect(Object.keys(notices)).not.toContain('qv-code-ok-EG-123456789-1002');
  for (const subtab of ['quick', 'manual', 'status']) {
    await page.click(`#cx-csub-btn-${subtab}`);
    expect(await accessibilityFaults(page)).toEqual([]);
  }
  await page.click('#cx-code-events-dismiss');
  await page.locator('#cx-code-events').waitFor({ state: 'detached' });
});

test('a product without a code gets one from its own row, and its invoice goes on once that is approved', async () => {
  const line = { externalCode: 'OIL-1', description: 'زيت عباد الشمس', quantity: 1 };
  await browser.store({
    quorvalen_account: { ...LINKED.quorvalen_account, is_seller: false, local_first: true },
    quorvalen_local_queue: {
      L1: { id: 'L1', internal_id: 'L-1', status: 'review', document: { invoiceLines: [line] } },
    },
  });
  await browser.killWorker();
  await page.reload();
  await page.click('#nav-codes');
  await page.click('#cx-codes-alert-open');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.click('[data-code="OIL-1"] [data-action=register]');
  await page.locator('#cx-man-product', { hasText: 'OIL-1' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.fill('#cx-gpc-search', 'oils edible');
  await page.locator('#cx-gpc-results button').first().click();
  await page.fill('#cx-man-name-en', 'Sunflower oil');
  await page.click('#cx-man-register-portal');
  await page.locator('#cx-man-status', { hasText: 'تم إرسال كود واحد' }).waitFor();
  expect(portalCodes().requests).toMatchObject([{ codeNameSecondaryLang: 'زيت عباد الشمس' }]);
  await page.click('#cx-csub-btn-status');
  await page.click('#cx-codes-filters [data-key=mapped]');
  const row = page.locator('[data-code="OIL-1"]');
  await row.getByText('بانتظار موافقة الضرائب').waitFor();

  portalCodes().decide('EG-123456789-1001', 'Approved');
  await page.click('#cx-portal-codes-sync2');
  const queued = async () => JSON.stringify((await browser.stored()).quorvalen_local_queue);
  await expect.poll(queued).toContain('"itemCode":"EG-123456789-1001"');
  await row.getByText('مربوط', { exact: true }).waitFor();
});

test('a portal that fails to answer empties nothing, and names from it are text', async () => {
  const name = '<img src=x onerror="document.title=1">';
  portalCodes().codes = [ownCode('EG-123456789-1001', 'Oil', name)];
  await page.click('#nav-codes');
  await page.click('#cx-portal-codes-sync-top');
  const listed = page.locator('#cx-portal-codes-list li');
  await listed.getByText(name).waitFor();
  const restore = browser.world.taxPortal.gateway.override(/codetypes/, { status: 500 });
  await page.click('#cx-portal-codes-sync2');
  await page.locator('#cx-portal-read-msg', { hasText: 'تم سحب كود واحد' }).waitFor();
  await page.reload();
  await page.click('#cx-csub-btn-status');
  await listed.getByText(name).waitFor();
  restore();
});

test('without a login the portal tab stays open for the owner', async () => {
  browser.world.taxPortal.login = null;
  await page.click('#nav-codes');
  await page.click('#cx-portal-codes-sync-top');
  await page.locator('#cx-portal-read-msg', { hasText: 'PORTAL_LOGIN_REQUIRED' }).waitFor();
  expect(browser.context.pages().filter((one) => one.url().endsWith('/login'))).toHaveLength(1);
});

test('product codes are linked by keyboard alone, 50 rows at a time', async () => {
  const { itemCodes } = browser.world.accountServer;
  itemCodes.unmapped = Array.from({ length: 120 }, (_, index) => ({
    external_code: `SKU-${index}`,
    name: index === 70 ? 'طباعة ملوّنة' : `صنف ${index}`,
    invoices: 1,
    channels: ['odoo'],
  }));
  await page.click('#nav-codes');
  await page.click('#cx-csub-btn-status');
  const rows = page.locator('#cx-codes-list > li');
  for (const count of [50, 100, 120]) {
    await expect.poll(() => rows.count()).toBe(count);
    if (count < 120) await page.click('#cx-codes-more');
  }
  await tabTo(page, '#cx-codes-q');
  await page.keyboard.type('طباعه ملونه');
  await expect.poll(() => rows.count()).toBe(1);
  await tabTo(page, '#cx-codes-list input');
  await page.keyboard.type('E');
  await page.keyboard.press('Enter');
  await page.getByText('كود EGS غلط').waitFor();
  await page.keyboard.type('G-123456789-1001');
  await page.keyboard.press('Enter');
  await page.locator('#cx-codes-saved', { hasText: 'اتربط SKU-70 · اتحدّثت فاتورة واحدة مستنية' }).waitFor();
  expect(itemCodes.mapped).toMatchObject([{ external_code: 'SKU-70', egs_code: 'EG-123456789-1001' }]);
  await page.locator('#cx-codes-alert', { hasText: '119 صنف من غير كود EGS' }).waitFor();

  // From an invoice's own link the codes that it waits for come first, ready to be typed.
  await page.evaluate(() =>
    (
      globalThis as unknown as { QuorvalenConnect: { openCodes(codes: string[]): void } }
    ).QuorvalenConnect.openCodes(['SKU-110']),
  );
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('li')?.dataset.code))
    .toBe('SKU-110');
  expect(await rows.first().getAttribute('data-code')).toBe('SKU-110');
});
