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

test('an approval pressed during a slow refresh stands', async () => {
  queue().add({ internal_id: 'INV-A' });
  await refresh();
  let answer = () => {};
  const held = new Promise<void>((release) => {
    answer = release;
  });
  // The server read its table before the approval reached it.
  const old = structuredClone(queue().items);
  queue().intercept = async (operation) => {
    if (operation !== 'table') return undefined;
    await held;
    return { body: { ok: true, items: old } };
  };
  await page.locator('#q-refresh').click();
  await expect.poll(() => queue().calls.at(-1)?.operation).toBe('table');
  await page.getByLabel('اختيار الفاتورة INV-A').check();
  await page.locator('#q-approve').click();
  await page.locator('#queue-body').getByText('معتمدة').waitFor();
  answer();
  await page.locator('#q-refresh[aria-busy="false"]').waitFor();
  expect(statuses()).toEqual(['approved']);
  expect(await page.locator('#queue-body .pill').textContent()).toContain('معتمدة');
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
