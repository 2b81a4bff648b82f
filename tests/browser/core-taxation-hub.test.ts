/*
 * Checks the page that shows a company's position at the tax portal, with the portal played by
 * `browser.world`. Before each test a new company is put into the portal, a portal tab is opened
 * for the extension to read through, and then the page itself. A test changes `company` first,
 * calls `sync` to have the portal read, and compares the page or the stored records with figures
 * worked out from that same object. Amounts in it are whole piastres.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { SapSnapshot } from '../../src/core-taxation/position/snapshot';
import { smallPdf } from '../world/core-taxation/small-pdf';
import { TaxAccount } from '../world/core-taxation/tax-account';
import { accessibilityFaults } from './accessibility';
import { openApplication, openCoreTaxBrowser, startWithCompany } from './core-tax';
import type { TestBrowser } from './harness';

/**
 * The extension's stored records carry this number in their keys, as in
 * `quorvalen_filings_123456789`, so the tests use it to find or plant them.
 */
const TIN = '123456789';
const COMPANIES = { quorvalen_cpa_companies: [{ rin: TIN, name: 'شركة الدلتا', kind: 'corp_106' }] };
let browser: TestBrowser;
let app: Page;
let portal: Page;
let company: TaxAccount;

beforeAll(async () => {
  browser = await openCoreTaxBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  // Makes this company the active one, so that the page opens on it.
  await startWithCompany(browser, { ...COMPANIES, quorvalen_active_acc_rin: TIN });
  // Taken only now, because `startWithCompany` puts a new account into the portal. A reference
  // from before would belong to the last test, and changes to it would reach nothing.
  company = browser.world.coreTaxPortal.account;
  // Enough for every list, and soon read.
  company.returns = company.returns.filter(({ type }) => type !== 'PYM1');
  portal = await openApplication(browser);
  app = await browser.openPage('app.html#accounting/sap');
});

/**
 * Returns only after a reading that ended well. One that stops with a message never shows this
 * title, and the wait runs out.
 */
async function sync(): Promise<void> {
  await app.locator('#acc-sap-sync-now-btn').click();
  await app.locator('#acc-sap-prog-title', { hasText: 'بنجاح ✓' }).waitFor();
  await app.locator('#acc-sap-prog-dismiss').click();
}
/**
 * Writes piastres as the page does: 123,450 becomes 1,234.50.
 */
const pounds = (piastres: number) =>
  (piastres / 100).toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
const text = (selector: string) => app.locator(selector).innerText();

test('says what the portal holds, to the piastre', async () => {
  // A claim is a movement with a positive amount, and it is open as long as something remains.
  // Here all of it does, which gives the 1,234.50 in the verdict.
  company.movements.push({
    ...{ id: 'CLAIM', account: 'VAT', date: '2025-12-01', due: '2025-12-31' },
    ...{ amount: 123_450, remaining: 123_450 },
  });
  await sync();
  expect(await text('#acc-sap-verdict-title')).toContain('مطالبات مفتوحة بقيمة 1,234.50 ج.م');
  await app.locator('#acc-sap-tabbtn-returns').click();
  await app.locator('#acc-sap-cat-pills [data-group="vat10"]').click();
  const vat = company.returns.filter(({ type }) => type === 'VTF1').map(({ figures }) => figures!);
  const totals = await text('#acc-sap-returns-summary');
  // Summed in whole piastres and divided once at the end, so no rounding creeps in between the
  // returns.
  for (const figure of ['base', 'tax', 'inputTax'] as const)
    expect(totals).toContain(pounds(vat.reduce((sum, figures) => sum + figures[figure]!, 0)));
  expect(await app.locator('#acc-sap-returns-table tbody tr').count()).toBe(vat.length);

  await app.locator('#acc-sap-tabbtn-payments').click();
  // Payments are the movements below zero, so the claim added above is not among them. The sum is
  // negated, since the page shows it as a positive amount.
  const paid = company.movements.filter(({ amount }) => amount < 0);
  const figures = await text('#acc-sap-pay-kpis');
  expect(figures).toContain(pounds(-paid.reduce((sum, { amount }) => sum + amount, 0)));
  expect(figures).toContain(`عبر كل السنوات: ${paid.length}`);
  // Each part is opened before it is checked, so that the check meets it as the owner sees it.
  for (const sub of ['action', 'returns', 'payments', 'alerts']) {
    await app.locator(`#acc-sap-tabbtn-${sub}`).click();
    expect(await accessibilityFaults(app)).toEqual([]);
  }
});

test('leads from each open return to its tab on its period, also where the company filed by the month then', async () => {
  const year = new Date().getUTCFullYear();
  // Removes three returns from the portal's company, which leaves three periods open. The years
  // count back from today, as fixed ones would drift out of the company's three years.
  company.forget('VTF1', `${year - 2}-05`);
  company.forget('WH03', `${year - 1}-Q3`);
  company.forget('CTF6', `${year - 1}`);
  await sync();
  const rows = app.locator('#acc-sap-obligations-list .acc-row');
  // In the order in which the list must show them, since the rows are taken by their index. The
  // first needs the field for a month, although this company's VAT is by now filed quarterly.
  const places = [
    [`vat10`, '#acc-vat-month', `${year - 2}-05`],
    [`wht41`, '#acc-wht-quarter', `${year - 1}-Q3`],
    [`annual`, '#acc-period-select', `annyear:${year - 1}`],
  ] as const;
  for (const [index, [tab, field, period]] of places.entries()) {
    await rows.nth(index).locator('button').click();
    await app.waitForURL(`**/app.html#accounting/${tab}`);
    // The field is filled some time after the address has changed, hence the polling.
    await expect.poll(() => app.locator(field).inputValue()).toBe(period);
    await app.goBack();
    // The others still stand there.
    await expect.poll(() => rows.count()).toBe(places.length);
  }
  // This button leads to the current year, not to last year's return, which is the open one.
  await app.locator('#acc-sap-goto-annual-btn').click();
  await expect.poll(() => app.locator('#acc-period-select').inputValue()).toBe(`annyear:${year}`);
  // The new view starts at its top, wherever the list was scrolled to.
  expect(await app.evaluate(() => scrollY)).toBe(0);
});

test('a letter that was read is read everywhere, at once', async () => {
  await sync();
  // A second page on the same company, which must follow what is done in the first without a
  // reload.
  const other = await browser.openPage('app.html#accounting/sap');
  await app.locator('#acc-sap-tabbtn-alerts').click();
  for (const page of [app, other])
    expect(await page.locator('#acc-sb-sap-cnt').innerText()).toBe(String(company.letters.length));
  // One letter is marked, and both pages must come down to the one that is left, in the side bar
  // and on the tab.
  await app.locator('#acc-sap-alerts-list button', { hasText: 'تمت المراجعة' }).first().click();
  for (const page of [app, other]) {
    await page.locator('#acc-sb-sap-cnt', { hasText: '1' }).waitFor();
    await page.locator('#acc-sap-tabbtn-alerts', { hasText: '(1)' }).waitFor();
  }
  await app.locator('#acc-sap-mark-all-read').click();
  // With nothing unread the counter is taken away altogether and does not stay as a zero.
  await other.locator('#acc-sb-sap-cnt').waitFor({ state: 'detached' });
  expect(await other.locator('#acc-sap-verdict-badge').innerText()).toBe('سليم 100% ✓');
});

test('a letter and a return come as the files that the portal has', async () => {
  await sync();
  // The wait for the download begins together with the click, so a quick file is not missed. Gives
  // the name and the bytes.
  const saved = async (button: ReturnType<Page['locator']>) => {
    const [download] = await Promise.all([app.waitForEvent('download'), button.click()]);
    return [download.suggestedFilename(), readFileSync(await download.path())] as const;
  };
  await app.locator('#acc-sap-tabbtn-alerts').click();
  const letter = app.locator('#acc-sap-alerts-list button', { hasText: 'PDF' }).first();
  expect(await saved(letter)).toEqual(['SAP_Letter_LET-2.pdf', smallPdf('Letter LET-2')]);
  await app.locator('#acc-sap-tabbtn-returns').click();
  const row = app.locator('#acc-sap-returns-table tbody tr').first();
  const [name, file] = await saved(row.locator('button', { hasText: 'PDF' }));
  // The file name carries the number of the return, and the bytes must be those the portal has
  // under that same number.
  expect(file).toEqual(smallPdf(`Return ${/\d+/.exec(name)}`));

  // A portal that fails has not said that the return is empty.
  const end = browser.world.coreTaxPortal.data.override(/GetFormData/, { status: 503 });
  await row.locator('button', { hasText: 'عرض' }).click();
  await app.locator('#acc-sap-prog-detail', { hasText: 'تعذر سحب المستند من ساب: البوابة لم ترد' }).waitFor();
  end();
  await row.locator('button', { hasText: 'عرض' }).click();
  // The return is found by its number in the name of the file saved before, so the figures belong
  // to the row that was clicked.
  const { figures } = company.returns.find(({ bundleId }) => name.includes(bundleId))!;
  await app.locator('#acc-sap-detail-summary', { hasText: pounds(figures!.base) }).waitFor();
  // Closing with the keyboard puts the focus back on the button that opened the details, so the
  // owner goes on from where he was.
  await app.keyboard.press('Escape');
  expect(
    await row.locator('button', { hasText: 'عرض' }).evaluate((one) => one === document.activeElement),
  ).toBe(true);

  // Someone else's company is now logged in to the portal, while the page still shows the first.
  // Its documents may not be passed off as this company's.
  browser.world.coreTaxPortal.account = Object.assign(new TaxAccount(), {
    accountId: '2000',
    tin: '555555555',
  });
  await portal.reload();
  await row.locator('button', { hasText: 'عرض' }).click();
  await app.locator('#acc-sap-prog-detail', { hasText: 'شركة أخرى' }).waitFor();
});

test('a filed return closes its filing, a rejection opens it again, and the owner is told once', async () => {
  // Reads storage anew at each call, as the readings in between change it.
  const filing = async (id: string) =>
    ((await browser.stored())[`quorvalen_filings_${TIN}`] as Record<string, object>)[id];
  // Gives the ids of the notifications now showing, asked for in the worker.
  const notices = async () =>
    (await browser.worker()).evaluate(async () => Object.keys(await chrome.notifications.getAll()));
  const filed = company.returns.find(({ type }) => type === 'VTF1')!;
  // The owner chose `corp_102` himself and locked it, though the list of companies says
  // `corp_106`. The reading may fill in what is open, such as `vatFrequency`, but must leave his
  // choice alone.
  await browser.store({
    [`quorvalen_acc_prefs_${TIN}`]: {
      ...{ entityType: 'corp_102', userLockedFields: { entityType: true }, hasEmployees: true },
    },
    [`quorvalen_employees_${TIN}`]: [{ id: 'e1', name: 'منى', grossMonthly: 9000 }],
  });
  await sync();
  // Their wages stay in the books, though the portal knows of no employees any more.
  expect(await text('#acc-sap-cal-grid')).toMatch(/المرتبات.*انتهى في.*وبقيت في دفاترك/s);
  expect(await filing(`vat10:${filed.period}`)).toMatchObject({ filed: true, receiptNo: filed.bundleId });
  expect((await browser.stored())[`quorvalen_acc_prefs_${TIN}`]).toMatchObject({
    entityType: 'corp_102',
    vatFrequency: 'quarterly',
    hasEmployees: true,
  });
  // The first reading finds nothing that the owner would have to be told.
  expect(await notices()).toEqual([]);

  filed.status = 'مرفوض';
  // The worker remembers when it last read, so a fresh one is needed to read again at once. Its
  // timers run at full length, since they are shortened only in the worker that `hurryWorker` met.
  await browser.killWorker();
  await sync();
  expect(await filing(`vat10:${filed.period}`)).toMatchObject({ filed: false, sapState: 'overdue' });
  // The amount went with the filing that was turned down, and may not stay behind.
  expect(await filing(`vat10:${filed.period}`)).not.toHaveProperty('sapVatDue');
  expect(await text('#acc-sap-verdict-title')).toContain('لديك إقرار متأخر');
  // A single id, however many changes the reading found.
  await expect.poll(notices).toEqual(['qv-sap-alerts']);
});

test('says what is in the way of a reading, and the one thing that helps', async () => {
  // Without a tab of the portal there is nothing to read through, and the page must say how to get
  // one, in three steps.
  await portal.close();
  await app.locator('#acc-sap-verdict-cta').click();
  await app.locator('#acc-sap-prog-detail', { hasText: 'افتح بوابة ساب أولاً' }).waitFor();
  expect(await app.locator('#acc-sap-guide li').count()).toBe(3);
  expect(await accessibilityFaults(app)).toEqual([]);

  // Stands in for an owner who has not given access and refuses it when asked. It holds for this
  // page alone.
  await app.evaluate(() => {
    const refuse = async () => false;
    Object.assign(chrome.permissions, { contains: refuse, request: refuse });
  });
  await app.locator('#acc-sap-sync-now-btn').click();
  await app.locator('#acc-sap-prog-detail', { hasText: 'تحتاج الموافقة على صلاحية القراءة' }).waitFor();
});

test('what an earlier version stored, or the portal gives in part, is shown as unsure, with the button to read anew', async () => {
  const { data } = browser.world.coreTaxPortal;
  // Lists now come in pages of five, and the good verdict below shows that the later pages were
  // read too. The setting is put back by hand, because a new company replaces only the portal's
  // account and form.
  data.pageSize = 5;
  await sync();
  data.pageSize = Number.POSITIVE_INFINITY;
  await app.locator('#acc-sap-verdict-badge', { hasText: 'الالتزامات سليمة ✓' }).waitFor();
  const key = `quorvalen_sap_sync_${TIN}`;
  // Drops the field that says which parts are out of date. A position without it cannot vouch for
  // itself, and the page must call it unsure.
  const { staleParts: _, ...earlier } = (await browser.stored())[key] as SapSnapshot;
  await browser.store({ [key]: earlier });
  await app.reload();
  await app.locator('#acc-sap-verdict-title', { hasText: 'غير مؤكد' }).waitFor();
  await browser.screenshot(app, 'hub-earlier-version');

  // Two answers fail in different ways, one with a 404 and one broken off midway. The rest is
  // still read, and the verdict has to name both missing parts.
  const ends = [data.override(/ContractObjects/, { status: 404 }), data.cutOff(/Invoices/)];
  await browser.killWorker();
  await app.locator('#acc-sap-verdict-cta').click();
  await app.locator('#acc-sap-prog-detail', { hasText: 'لم ترد البوابة بهذه البيانات' }).waitFor();
  for (const end of ends) end();
  await app.locator('#acc-sap-verdict-sub', { hasText: 'الأوعية الضريبية، المطالبات والمدفوعات' }).waitFor();
  await browser.screenshot(app, 'hub-in-part');
});

test('1,500 forms are searched as fast as one types, and names are text', async () => {
  const name = '<img src=x onerror=alert(1)>';
  company.name = name;
  company.registrations = company.registrations.filter(({ id }) => id === 'CO2');
  company.returns = [];
  const lastYear = new Date().getUTCFullYear() - 1;
  // Without a word of its income tax the position would be unsure.
  company.obligations = [
    { id: '1', type: 'CTF6', period: `${lastYear}`, due: `${lastYear + 1}-04-30`, metBy: '1' },
  ];
  // One return is enough: it serves as the pattern for the 1,500 copies below.
  company.file('WH03', '2015-Q1', null);
  await portal.reload();
  await sync();
  // Reading so many would take the portal's own time, which says nothing of the search.
  const key = `quorvalen_sap_sync_${TIN}` as const;
  const position = (await browser.stored())[key] as SapSnapshot;
  // Copies that differ only in their number, B0 to B1499. No other number contains B1499, so the
  // search must end with a single row.
  const bundles = Array.from({ length: 1500 }, (_, index) => ({
    ...position.bundles[0]!,
    bundleId: `B${index}`,
  }));
  await browser.store({ [key]: { ...position, bundles } });
  expect(await text('#acc-sap-taxpayer-line')).toContain(name);
  await app.locator('#acc-sap-tabbtn-returns').click();
  await app.locator('#acc-sap-advanced-box summary').click();
  await app.locator('#acc-sap-bundles-table', { hasText: 'من 1500' }).waitFor();
  const search = app.locator('#acc-sap-bundle-search');
  await search.focus();
  const debug = await app.context().newCDPSession(app);
  // The page's own work, whatever else the machine has to do; the browser's comes to about as much again.
  await debug.send('Performance.enable', { timeDomain: 'threadTicks' });
  // A running total in seconds, so the work of typing is the difference between two readings.
  const worked = async () =>
    (await debug.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')!.value;
  const before = await worked();
  await app.keyboard.type('B1499');
  // Five keys at less than 0.05 seconds each, which allows 0.25 seconds of script for the whole
  // word.
  expect(((await worked()) - before) / 'B1499'.length).toBeLessThan(0.05);
  expect(await app.locator('#acc-sap-bundles-table tbody tr').count()).toBe(1);
  // The table is drawn anew while the owner types, and the field must keep the focus or the next
  // letter would be lost.
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(true);
});
