import { afterEach, beforeEach, expect, test } from 'vitest';
import type { World } from '../world/world';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { ask, itemsOf, link, statuses } from './own-device';

const inTime = { timeout: 40_000, interval: 200 };

let browser: TestBrowser;
let world: World;

beforeEach(async () => {
  browser = await openBrowser({
    manifest: { host_permissions: ['https://*/*'], optional_host_permissions: [] },
  });
  ({ world } = browser);
  world.signingApp.set({ savedPin: world.signingApp.state.pin });
  await link(browser);
  const { url, consumerKey, consumerSecret } = world.wooShop;
  await ask(browser, {
    type: 'local-connect-save',
    params: {
      ...{ kind: 'woo', store_url: url, since: '2026-12-01' },
      ...{ consumer_key: consumerKey, consumer_secret: consumerSecret },
    },
  });
  await browser.openPortal();
});
afterEach(() => browser.close());

const sync = () => ask(browser, { type: 'local-connect-sync' });

/** An order of one product, as it is from a time on. */
function priced(net: number) {
  const [subtotal_tax, total] = [net * 0.14, net * 1.14].map((amount) => amount.toFixed(2));
  const taxes = [{ id: 1, total: subtotal_tax }];
  const amounts = { subtotal: net, total: net, subtotal_tax, total_tax: subtotal_tax, taxes };
  return {
    total,
    line_items: [{ name: 'زيت', eta_item_code: 'EG-123456789-1001', quantity: 1, ...amounts }],
  };
}

/** Opens the table with the accepted invoice of an order over 114 pounds. */
async function openWithInvoice() {
  const { wooShop, taxPortal } = world;
  taxPortal.sent.verdict = 'Valid';
  wooShop.sell(7, '2026-12-02T10:00:00', priced(100));
  await sync();
  const page = await browser.openPage('app.html#queue');
  await page.getByRole('checkbox', { name: '7' }).check();
  await page.getByRole('button', { name: 'اعتماد المختار' }).click();
  await expect.poll(() => statuses(browser), inTime).toEqual(['valid']);
  return page;
}

test('an order that is changed after its invoice left says so in the table, and leads to what helps', async () => {
  const { wooShop, taxPortal } = world;
  const page = await openWithInvoice();
  wooShop.change(7, '2026-12-03T10:00:00', priced(300));
  await sync();
  const note = page.locator('tr.under', { hasText: 'كان 114.00 وبقى 342.00 EGP' });
  await note.waitFor();
  await browser.screenshot(page, 'changed-source');
  expect(await accessibilityFaults(page)).toEqual([]);
  await note.getByRole('button', { name: 'إشعار دائن' }).click();
  const reference = page.getByLabel('رقم الفاتورة الأصلية على البوابة (UUID)');
  expect(await reference.inputValue()).toBe(taxPortal.sent.all[0]?.uuid);
  await page.keyboard.press('Escape');

  await note.getByRole('button', { name: 'تمام، شفتها' }).click();
  await note.waitFor({ state: 'hidden' });
  expect(taxPortal.sent.all).toHaveLength(1);
});

test('a cancelled invoice is copied as its order is now, and what becomes of that is told of the copy', async () => {
  const { wooShop } = world;
  const page = await openWithInvoice();
  const [{ id, uuid } = { id: '', uuid: '' }] = await itemsOf(browser);
  expect(await ask(browser, { type: 'q-cancel', id, uuid, confirmed: true })).toEqual({
    ...{ ok: true, status: 'cancelled', uuid },
  });
  const billing = { first_name: 'هدى', country: 'EG' };
  wooShop.change(7, '2026-12-04T10:00:00', { ...priced(300), billing });
  await sync();
  const corrected = page.locator('tr.under', { hasText: 'باسم هدى وإجماليها 342.00 EGP' });
  await corrected.waitFor();
  await browser.screenshot(page, 'changed-cancelled');
  expect(await accessibilityFaults(page)).toEqual([]);
  await corrected.getByRole('button', { name: 'انسخها كجديدة' }).click();
  await page.getByText('ببياناتها الجديدة من نظامها').waitFor();
  expect(await page.locator('#qvn-qi-bname').inputValue()).toBe('هدى');
  expect(await page.locator('[name="unitPrice"]').inputValue()).toBe('300');
  await browser.screenshot(page, 'changed-cancelled-copy');

  // The copy stands for the order from then on.
  await page.getByRole('button', { name: 'اعتمد ووقّع بالفلاشة الآن' }).click();
  await corrected.waitFor({ state: 'hidden' });
  await expect.poll(() => statuses(browser), inTime).toContain('valid');
  wooShop.change(7, '2026-12-05T10:00:00', { status: 'cancelled' });
  await sync();
  const over = page.locator('tr.under', { hasText: 'البيعة اتلغت في نظامها' });
  await over.getByRole('button', { name: 'إلغاء على البوابة' }).waitFor();
  await browser.screenshot(page, 'changed-over');
  expect(await corrected.count()).toBe(0);
});

test('whoever copies a cancelled invoice unasked says whether that is for the same sale', async () => {
  const page = await openWithInvoice();
  const [{ id, uuid } = { id: '', uuid: '' }] = await itemsOf(browser);
  await ask(browser, { type: 'q-cancel', id, uuid, confirmed: true });
  await page.getByRole('button', { name: 'إجراءات الفاتورة 7' }).click();
  await page.getByRole('button', { name: 'نسخ كجديدة' }).click();
  const question = page.getByLabel('بدل الفاتورة الأصلية؟');
  await page.getByRole('button', { name: 'اعتمد ووقّع بالفلاشة الآن' }).click();
  await expect.poll(() => question.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(await accessibilityFaults(page)).toEqual([]);
  await browser.screenshot(page, 'copy-question');
});

test('an order that was raised is credited and copied as its row says, and then asks for no more', async () => {
  const { wooShop, taxPortal } = world;
  const page = await openWithInvoice();
  wooShop.change(7, '2026-12-03T10:00:00', priced(300));
  await sync();
  const news = page.locator('tr.under', { hasText: '342.00 EGP' });
  const send = () => page.getByRole('button', { name: 'اعتمد ووقّع بالفلاشة الآن' }).click();
  await news.getByRole('button', { name: 'إشعار دائن' }).click();
  await send();
  await expect.poll(() => statuses(browser), inTime).toEqual(['valid', 'valid']);
  await browser.screenshot(page, 'changed-credited');
  await news.getByRole('button', { name: 'انسخها كجديدة' }).click();
  await page.getByText('ببياناتها الجديدة من نظامها').waitFor();
  expect(await page.locator('[name="unitPrice"]').inputValue()).toBe('300');
  await send();
  await expect.poll(() => statuses(browser), inTime).toEqual(['valid', 'valid', 'valid']);
  await news.waitFor({ state: 'hidden' });
  wooShop.giveBack(7, 57, '2026-12-04T10:00:00');
  await sync();
  await expect.poll(() => statuses(browser), inTime).toHaveLength(4);
  expect(await news.count()).toBe(0);
  await browser.screenshot(page, 'changed-refunded');
  expect(taxPortal.sent.all.map(({ typeName, total }) => [typeName, total])).toEqual([
    ['i', 114],
    ['c', 114],
    ['i', 342],
  ]);
});

test('an order that the portal refused is entered as its shop has corrected it', async () => {
  const { wooShop, taxPortal } = world;
  taxPortal.sent.verdict = 'Invalid';
  wooShop.sell(7, '2026-12-02T10:00:00', priced(100));
  await sync();
  const page = await browser.openPage('app.html#queue');
  const approve = async () => {
    await page.getByRole('checkbox', { name: '7' }).check();
    await page.getByRole('button', { name: 'اعتماد المختار' }).click();
  };
  await approve();
  await page.getByRole('button', { name: 'جرّب تاني', exact: true }).waitFor({ timeout: inTime.timeout });
  taxPortal.sent.verdict = 'Valid';
  wooShop.change(7, '2026-12-03T10:00:00', priced(150));
  await sync();
  await page.getByText('اتغيرت في نظامها بعد قرارك').waitFor();
  await approve();
  await expect.poll(() => statuses(browser), inTime).toEqual(['valid']);
  expect(taxPortal.sent.all.map(({ status, total }) => [status, total])).toEqual([
    ['Invalid', 114],
    ['Valid', 171],
  ]);
});
