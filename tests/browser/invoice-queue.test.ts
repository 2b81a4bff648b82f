import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { WORKING_STATE } from '../world/signing-app/state';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, openSettings, startAfresh } from './main-page';

let browser: TestBrowser;
let page: Page;
const queue = () => browser.world.accountServer.invoices;
const statuses = () => queue().items.map(({ status }) => status);
const noticeIds = async () =>
  Object.keys(await (await browser.worker()).evaluate(() => chrome.notifications.getAll()));

beforeAll(async () => {
  browser = await openBrowser();
  browser.world.accountServer.account = { company_id: 12, is_seller: true, local_first: false };
});
afterAll(() => browser.close());
beforeEach(async () => {
  Object.assign(queue(), { items: [], calls: [], intercept: () => undefined });
  browser.world.signingApp.set({ ...WORKING_STATE });
  const worker = await browser.worker();
  await worker.evaluate(async () => {
    for (const id of Object.keys(await chrome.notifications.getAll())) await chrome.notifications.clear(id);
  });
  await startAfresh(browser, { ...LINKED, quorvalen_sync_token: browser.world.accountServer.token });
  page = await browser.openPage('app.html');
  await expect.poll(() => browser.stored()).toHaveProperty('quorvalen_q_sync');
});

async function refresh(): Promise<void> {
  await page.locator('#q-refresh').click();
  await page.locator('#q-refresh[aria-busy="false"]').waitFor();
}

test('new invoices are told of once, also by a worker that was killed before it had noted how far it read', async () => {
  const { quorvalen_q_cursor } = await browser.stored();
  for (let count = 0; count < 3; count++) queue().add();
  await refresh();
  expect(await noticeIds()).toHaveLength(3);
  await browser.store({ quorvalen_q_cursor });
  await browser.killWorker();
  queue().add();
  await refresh();
  expect(await noticeIds()).toEqual(expect.arrayContaining(queue().items.map(({ id }) => `qv-inv-${id}`)));
  expect(await noticeIds()).toHaveLength(4);
  expect(await page.locator('#queue-body > tr').count()).toBe(4);
});

test('an approval reads the table first, and names what a colleague or the source has changed since', async () => {
  const [, rejected, corrected] = ['INV-A', 'INV-B', 'INV-C'].map((internal_id) =>
    queue().add({ internal_id }),
  );
  await refresh();
  rejected!.status = 'rejected';
  corrected!.total = 50;
  await page.locator('#q-all').click();
  queue().intercept = (operation) => (operation === 'table' ? { status: 503, body: {} } : undefined);
  await page.locator('#q-approve').click();
  await page.locator('#queue-msg', { hasText: 'مقدرناش نتأكد' }).waitFor();
  expect(statuses()).toEqual(['queued_review', 'rejected', 'queued_review']);

  queue().intercept = () => undefined;
  await page.locator('#q-approve').click();
  await page.locator('#queue-msg', { hasText: /INV-B.*INV-C|INV-C.*INV-B/ }).waitFor();
  expect(statuses()).toEqual([
    expect.stringMatching(/approved|signing|submitted/),
    'rejected',
    'queued_review',
  ]);
  // The new amount is to be looked at before the next press.
  expect(await page.getByLabel('اختيار الفاتورة INV-C').isChecked()).toBe(false);
});

test('the automatic mode approves nothing without a token and says why; the owner still can', async () => {
  browser.world.signingApp.set({ plugged: false });
  queue().add({ internal_id: 'INV-A' });
  queue().add({ internal_id: 'INV-B', source: 'odoo' });
  await openSettings(page);
  await page.locator('#mode-auto').click();
  await page.keyboard.press('Escape');
  await expect.poll(() => browser.stored()).toHaveProperty('quorvalen_mode', 'auto');
  await refresh();
  await page.locator('#queue-msg', { hasText: 'الفلاشة مش متوصلة.' }).waitFor();
  expect(statuses()).toEqual(['queued_review', 'queued_review']);

  browser.world.signingApp.set({ plugged: true, savedPin: WORKING_STATE.pin });
  await refresh();
  await page.locator('#queue-msg:empty').waitFor({ state: 'attached' });
  // Nobody pressed anything, and its run has begun.
  await expect.poll(statuses, { timeout: 30_000 }).toEqual(['submitted', 'queued_review']);
  // What comes from his own system is for the owner in every mode.
  await page.getByLabel('اختيار الفاتورة INV-B').check();
  await page.locator('#q-approve').click();
  await expect.poll(statuses).toEqual(['submitted', expect.stringMatching(/approved|submitted/)]);
});

test('every answer of the queue reaches the owner', async () => {
  queue().add({ internal_id: 'INV-A' });
  const item = queue().add({ internal_id: 'INV-B' });
  await refresh();
  await page.getByLabel('اختيار الفاتورة INV-A').check();
  await page.locator('#q-reject').click();
  await page.locator('#queue-body').getByText('مرفوضة').waitFor();

  item.problems = ['BUYER_TAX_ID_INVALID'];
  await page.getByLabel('اختيار الفاتورة INV-B').check();
  await page.locator('#q-approve').click();
  await page.locator('#queue-msg', { hasText: 'الفاتورة فيها مشكلة لازم تتصلح الأول' }).waitFor();
  // Which problem, the page learns only now.
  await page.locator('#queue-body').getByText('فيها مشكلة').waitFor();

  queue().intercept = () => ({ status: 503, body: {} });
  await refresh();
  await page.locator('#queue-msg', { hasText: 'مقدرناش نحدّث الفواتير دلوقتي.' }).waitFor();
  await (await browser.worker()).evaluate(() => chrome.storage.local.remove('quorvalen_sync_token'));
  await refresh();
  await page.locator('#queue-msg', { hasText: 'اربط حسابك على كورفالين الأول' }).waitFor();
});
