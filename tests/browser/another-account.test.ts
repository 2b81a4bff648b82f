import { afterEach, beforeEach, expect, test } from 'vitest';
import type { World } from '../world/world';
import { openBrowser, type TestBrowser } from './harness';
import { ask, itemsOf, link, quick, upload } from './own-device';

const inTime = { timeout: 40_000, interval: 200 };
const CODE = 'EG-123456789-1001';

let browser: TestBrowser;
let world: World;

beforeEach(async () => {
  browser = await openBrowser();
  ({ world } = browser);
  world.signingApp.set({ savedPin: world.signingApp.state.pin });
  await link(browser);
});
afterEach(() => browser.close());

async function switchTo(company_id: number, email: string): Promise<void> {
  world.accountServer.account.company_id = company_id;
  world.accountServer.email = email;
  await browser.ring('quorvalen-account-refresh');
  const account = async () => (await browser.stored()).quorvalen_account;
  await expect.poll(account, inTime).toMatchObject({ company_id: String(company_id) });
}

const stateOf = async (number: string) => {
  const item = (await itemsOf(browser)).find(({ internal_id }) => internal_id === number);
  return [item?.status, item?.problems];
};

test("one account's rules and item codes do nothing for the next one's invoices", async () => {
  await browser.store({ quorvalen_mode: 'auto' });
  await ask(browser, { type: 'local-item-map-set', params: { external_code: 'TEA', egs_code: CODE } });
  const rule = { auto_approve: true };
  await ask(browser, { type: 'local-pos-rules-set', source: 'excel', rule, pos: { device_serial: 'POS-7' } });
  await upload(browser, 'A-1');
  await expect.poll(() => stateOf('A-1'), inTime).toEqual(['approved', []]);

  await switchTo(13, 'nile@nile.example');
  const mode = async () => (await browser.stored()).quorvalen_mode;
  await expect.poll(mode, inTime).toBe('review');
  await browser.store({ quorvalen_mode: 'auto' });
  await upload(browser, 'B-1');
  expect(await stateOf('B-1')).toEqual(['review', ['ITEM_CODE_UNMAPPED']]);
  const settings = () => ask(browser, { type: 'local-pos-rules-get' });
  expect(await settings()).toMatchObject({ settings: { pos: {} }, rules: {} });

  await switchTo(12, 'ahmed@delta-trade.example');
  expect(await settings()).toMatchObject({
    settings: { pos: { device_serial: 'POS-7' } },
    rules: { excel: rule },
  });
});

test("an invoice is entered under another account's tax number only when the owner says so", async () => {
  const { taxPortal } = world;
  taxPortal.sent.verdict = 'Valid';
  await browser.openPortal();
  await ask(browser, quick('A-1'));
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(1);

  await switchTo(13, 'nile@nile.example');
  await ask(browser, quick('B-1'));
  const page = await browser.openPage('app.html#queue');
  await page.locator('#run-pill', { hasText: 'شركة تانية على البوابة' }).waitFor();
  await browser.screenshot(page, 'another-account');
  expect(await page.locator('#run-text').innerText()).toContain('شركة الدلتا للتجارة والتوريدات (123456789)');
  expect(await page.locator('#run-goes-out').innerText()).toMatch(
    /فاتورة واحدة.*شركة الدلتا للتجارة والتوريدات 123456789/,
  );
  expect(taxPortal.sent.all).toHaveLength(1);

  await page.getByRole('button', { name: 'أيوه، 123456789 بتاع حسابي' }).click();
  await expect
    .poll(() => taxPortal.sent.all.map(({ internalId }) => internalId), inTime)
    .toEqual(['A-1', 'B-1']);
});
