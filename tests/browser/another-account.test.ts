import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LocalQueueItem } from '../../src/localfirst/queue/records';
import { TAX_PORTAL } from '../../src/shared/settings';
import { KEY_RUN_LOCK } from '../../src/submissions/records';
import { newLogin } from '../world/tax-portal/login';
import type { World } from '../world/world';
import { accessibilityFaults } from './accessibility';
import { openTab } from './books';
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

const CLIENTS = {
  '310000002': 'شركة النيل للأغذية',
  '410000003': 'دلتا للتوريدات',
  '510000004': 'الواحة',
};

/** An accountant, whose own invoices go out under his own number, and the companies whose books he keeps. */
async function keepBooks(): Promise<void> {
  const { byRin } = world.taxPortal.taxpayers;
  for (const rin of Object.keys(CLIENTS)) byRin[rin] = { ...byRin['123456789'], registrationNumber: rin };
  world.taxPortal.sent.verdict = 'Valid';
  world.signingApp.set({ plugged: false });
  await browser.store({
    quorvalen_cpa_companies: Object.entries(CLIENTS).map(([rin, name]) => ({ rin, name, kind: 'company' })),
    quorvalen_active_acc_rin: '410000003',
    quorvalen_tax_number_companies: { '123456789': { company_ids: ['12'], present: ['12'] } },
  });
}

/** Everything that the portal has once the token and the login are this company's. */
async function enteredAs(rin: string, count: number): Promise<string[]> {
  const { taxPortal, signingApp } = world;
  signingApp.set({ plugged: true, taxId: `VATEG-${rin}` });
  taxPortal.login = newLogin({ taxRin: rin });
  // One that is under way may load its page anew, and such a page takes long to close.
  await expect.poll(async () => (await browser.stored())[KEY_RUN_LOCK], inTime).toBeUndefined();
  for (const page of browser.context.pages())
    if (page.url().startsWith(TAX_PORTAL.origin)) await page.close();
  await browser.openPortal();
  await ask(browser, { type: 'run-now' });
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(count);
  return taxPortal.sent.all.map(({ internalId, issuerId }) => `${internalId} ${issuerId}`);
}

test("a sale from a client's books says whose it is, and takes none of the accountant's item codes", async () => {
  await keepBooks();
  await ask(browser, { type: 'local-item-map-set', params: { external_code: 'شاي', egs_code: CODE } });
  const page = await openTab(browser, 'ledger');
  await page.locator('#acc-open-manual-top-btn').click();
  await page.fill('#acc-man-party-name', 'دلتا');
  await page.fill('#acc-man-party-rin', '204118736');
  await page.fill('#acc-man-desc-0', 'شاي');
  await page.fill('#acc-man-unitPrice-0', '100');
  await page.click('#acc-man-save-and-sign');
  await page.locator('#queue-body > tr', { hasText: CLIENTS['410000003'] }).waitFor();
  await browser.screenshot(page, 'client');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByRole('button', { name: 'صلّحها' }).click();
  await page.getByLabel('كود الصنف (EGS / GS1)').fill('EG-410000003-1');
  await page.getByRole('button', { name: 'حفظ' }).click();
  const [{ id, internal_id }] = (await itemsOf(browser)) as [LocalQueueItem];
  await expect.poll(async () => (await ask(browser, { type: 'q-approve', ids: [id] })).done, inTime).toBe(1);
  expect(await enteredAs('410000003', 1)).toEqual([`${internal_id} 410000003`]);
});

test("clients' sales of one number leave under each one's own login and token, and the accountant's between them", async () => {
  await keepBooks();
  for (const seller of ['310000002', '510000004']) await ask(browser, quick('1', { seller }));
  await ask(browser, quick('1'));
  await enteredAs('310000002', 1);
  await enteredAs('123456789', 2);
  expect(await enteredAs('510000004', 3)).toEqual(['1 310000002', '1 123456789', '1 510000004']);
});
