/*
 * Follows two invoices from a simulated Odoo through correction in the queue, approval and signing
 * to the simulated tax portal. The first is corrected until it meets its own system's total again,
 * the second is kept at a differing total that the owner confirms. What counts in the end is the
 * amount in the signed text.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { ask, link } from './own-device';

const inTime = { timeout: 40_000, interval: 200 };

let browser: TestBrowser;
beforeAll(async () => {
  // The browser's own question cannot be answered here.
  browser = await openBrowser({
    manifest: { host_permissions: ['https://*/*'], optional_host_permissions: [] },
  });
  const { odoo, signingApp } = browser.world;
  // With the PIN saved, the approved invoices can be signed without anyone typing it.
  signingApp.set({ savedPin: signingApp.state.pin });
  await link(browser);
  const { url, db, user, apiKey: api_key } = odoo;
  const params = { kind: 'odoo', url, db, user, api_key, since: '2026-12-01' };
  expect(await ask(browser, { type: 'local-connect-save', params })).toMatchObject({ ok: true });
});
// If the browser failed to start there is nothing to close, and the first failure should stay the
// one reported.
afterAll(() => browser?.close());

test('an invoice leaves with the total of its own system, or with one that its owner was shown beside that', async () => {
  const { odoo, taxPortal } = browser.world;
  const sync = () => ask(browser, { type: 'local-connect-sync', params: {} });
  const coded = { product_id: [4, '[EG-100200300-1] زيت'] };
  odoo.post(1, '2026-12-02 10:00:00', [
    { ...coded, quantity: 5, price_unit: 100, price_subtotal: 500, price_total: 570 },
    { ...coded, name: 'كوبون', quantity: 1, price_unit: -50, price_subtotal: -50, price_total: -57 },
  ]);
  // Rounded outside its lines.
  odoo.post(2, '2026-12-02 10:00:00', coded, { amount_total: 115 });
  await sync();
  await browser.openPortal();
  const page = await browser.openPage('app.html#queue');
  const row = (id: number) => page.getByRole('row', { name: `INV/2026/${id}` });
  const save = async () => {
    await page.getByRole('button', { name: 'حفظ التعديلات' }).click();
    await page.locator('#inv-edit-modal').waitFor({ state: 'hidden' });
  };
  const total = page.locator('#inv-edit-total');

  await row(1).getByRole('button', { name: 'صلّحها' }).click();
  await page.getByLabel('سعر الوحدة').first().fill('90');
  // Five at 90 less the coupon of 50 are 400, and with 14% tax 456.
  await total.filter({ hasText: '456.00' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await browser.screenshot(page, 'correction');
  await save();
  await row(1).getByText('إجماليها هنا 456.00 جنيه، وفي نظامها 513.00 جنيه').waitFor();
  await row(1).getByRole('button', { name: 'صلّحها' }).click();
  await page.getByRole('button', { name: 'شيل البند' }).last().click();
  await page.getByLabel('سعر الوحدة').fill('100');
  await page.getByLabel('الخصم (').fill('50');
  // The coupon's line is replaced by a discount of the same amount: 500 less 50 are 450, with tax
  // 513, the total in Odoo.
  await total.filter({ hasText: '513.00' }).waitFor();
  await save();

  await row(2).getByRole('button', { name: 'صلّحها' }).click();
  const keep = page.getByLabel('114.00 جنيه هو الصح');
  await keep.check();
  // Said of another total, it doesn't hold for this one.
  await page.getByLabel('سعر الوحدة').fill('40');
  // A price of 40 gives 80 before tax and 91.20 with it. Back at 50 the total is 114 again, yet
  // the confirmation must be given anew.
  await total.filter({ hasText: '91.20' }).waitFor();
  await page.getByLabel('سعر الوحدة').fill('50');
  expect(await keep.isChecked()).toBe(false);
  await keep.check();
  await save();
  // The corrections have to outlast a further sync, as approval comes only after it.
  await sync();

  for (const id of [1, 2]) await row(id).getByRole('checkbox').check();
  await page.getByRole('button', { name: 'اعتماد المختار' }).click();
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(2);
  const sent = taxPortal.sent.all.map(({ signedText }) => signedText).join('\n');
  for (const amount of ['114', '513']) expect(sent).toContain(`"TOTALAMOUNT""${amount}"`);
});
