import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { normalizeSapSnapshot } from '../../src/core-taxation/position/snapshot';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { normalizeManualDocument } from '../../src/tax-engine/manual-document';
import { ledgerDocument } from '../fakes/ledger-document';
import { OWN_RIN, VAT_MONTH } from '../fakes/vat-month';
import { readSheet, refusals } from '../world/core-taxation/sheet-checker';
import { newLogin } from '../world/tax-portal/login';
import { accessibilityFaults } from './accessibility';
import { archive, B, fileOf, openTab, startBooks } from './books';
import { openBrowser, type TestBrowser } from './harness';
import { callInWorker } from './in-worker';
import { standIn } from './main-page';

const MARCH = { preset: 'custom', fromYm: '2026-03', toYm: '2026-03' };
const LATE = { uuid: 'S-20', internalId: 'S-20', dateIssued: '2026-03-30', netAmount: 100, vatAmount: 14 };
let browser: TestBrowser;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  const records = {
    quorvalen_acc_period: MARCH,
    [`quorvalen_manual_docs_${OWN_RIN}`]: VAT_MONTH.filter(({ isManual }) => isManual),
  };
  await startBooks(browser, records, OWN_RIN);
  await store(VAT_MONTH.filter(({ isManual }) => !isManual));
});

const store = (docs: readonly LedgerDocument[]) => archive(browser, OWN_RIN, docs);
const open = (tab: string) => openTab(browser, tab);

const rowOf = (page: Page, number: string) =>
  page.locator('.acc-sheet tbody tr', { has: page.getByText(number, { exact: true }) });

test('a return that was filed tells of what came since, and leads to it', async () => {
  const filed = { filed: true, filedAt: '2026-04-10', receiptNo: '' };
  await browser.store({ [`quorvalen_filings_${OWN_RIN}`]: { 'vat10:2026-03': filed } });
  await store([
    ...VAT_MONTH.filter(({ isManual }) => !isManual),
    ledgerDocument({ ...LATE, lateAt: Date.parse('2026-04-20') }),
  ]);
  const page = await open('vat10');
  const since = page.getByText('مستندات وصلت أو اتلغت بعد تقديم الإقرار: 1');
  await since.getByRole('button').click();
  await expect.poll(() => page.locator('#acc-ledger-docs td.code').allTextContents()).toEqual(['S-20']);
});

test('what is corrected in the preview stands in the sheet, also after a reload, and no repaint takes what is typed', async () => {
  const page = await open('vat10');
  const row = rowOf(page, 'S-2');
  await row.getByRole('combobox').first().selectOption('1');
  await page.getByText('أخطاء تمنع الرفع: 1').waitFor();
  // The error leads to its row.
  await page.locator('#acc-sap-audit-box button').click();
  await expect
    .poll(() =>
      row
        .getByRole('combobox')
        .first()
        .evaluate((it) => it === document.activeElement),
    )
    .toBe(true);

  const address = row.getByRole('textbox');
  await address.fill('12 شارع');
  await store([...VAT_MONTH.filter(({ isManual }) => !isManual), ledgerDocument(LATE)]);
  await page.locator('#acc-vat-class-chips', { hasText: 'إجمالي الصالح: 18' }).waitFor();
  expect(await address.inputValue()).toBe('12 شارع');
  expect(await address.evaluate((it) => it === document.activeElement)).toBe(true);
  await address.press('End');
  await address.pressSequentially(' النيل');
  await address.press('Enter');
  await expect
    .poll(async () => (await browser.stored())[`quorvalen_addr_overrides_${OWN_RIN}`])
    .toEqual({ 'S-2': '12 شارع النيل' });
  await row.getByRole('combobox').first().selectOption('5');
  await row.getByText('✓ 12 شارع النيل').waitFor();

  await page.click('[data-saptab="purchases"]');
  await page.click('.acc-left-out summary');
  const supplier = page.locator('.acc-left-out .acc-row', { hasText: 'بدون رقم تسجيل' }).getByRole('textbox');
  await supplier.fill('٣١٠-٠٠٠-٠٠٩');
  await supplier.press('Enter');
  await page.locator('.acc-sheet').getByText('310000009').waitFor();

  await page.reload();
  await page.locator('.acc-sheet').getByText('310000009').waitFor();
  const sales = await fileOf(page, '#acc-sap-dl-sales-xlsx');
  const purchases = await fileOf(page, '#acc-sap-dl-purch-xlsx');
  expect([sales.name, purchases.name]).toEqual(['SAP_Sales_2026-03.xlsx', 'SAP_Purchases_2026-03.xlsx']);
  expect([...refusals('sales', sales.bytes), ...refusals('purchases', purchases.bytes)]).toEqual([]);
  const cells = readSheet(sales.bytes).find((found) => found[3] === 'S-2')!;
  expect([cells[0], cells[7]]).toEqual(['5', '12 شارع النيل']);
  expect(readSheet(purchases.bytes).map((found) => found[5])).toContain('310000009');
});

test('a month that was never fetched is not ready; an empty one that was, is', async () => {
  browser.world.taxPortal.login = newLogin({ taxRin: OWN_RIN });
  await browser.store({ quorvalen_acc_period: { preset: 'custom', fromYm: '2026-02', toYm: '2026-02' } });
  const page = await open('vat10');
  const verdict = page.locator('#acc-sap-audit-pill');
  await verdict.getByText('المستندات لم تُسحب كاملة').waitFor();
  const file = page.locator('#acc-vat-filing-bar button');
  expect(await file.getAttribute('class')).toBeNull();
  expect(await file.isEnabled()).toBe(true);
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByText('سحب هذه الفترة من البوابة').click();
  await expect
    .poll(async () => (await browser.stored()).quorvalen_archive_sync_progress)
    .toMatchObject({
      fromDate: '2026-02',
      toDate: '2026-02',
    });
  await verdict.getByText('جاهز للرفع ✓').waitFor();
  expect(await page.locator('#acc-unread').count()).toBe(0);
  expect(await file.getAttribute('class')).toBe('primary');

  const receipt = { uuid: 'R-1', source: 'eta_receipt', dateIssued: '2026-02-09', netAmount: 114 } as const;
  await store([ledgerDocument({ ...receipt, hydrated: false, needsHydrate: true })]);
  await page.getByText('مستندات لم تصل تفاصيل ضريبتها من البوابة بعد: 1، بإجمالي 114.00').waitFor();
  await verdict.getByText('المستندات لم تُسحب كاملة').waitFor();
});

test('each tab says which months were never read whole, and none does for books that are written by hand', async () => {
  const sold = normalizeManualDocument({ id: 'man-1', dateIssued: '2025-11-09', unitPrice: 1000 });
  const records = {
    quorvalen_acc_period: { preset: 'year:2025', fromYm: '', toYm: '' },
    [`quorvalen_manual_docs_${OWN_RIN}`]: [sold],
  };
  await browser.store(records);
  const page = await open('overview');
  for (const tab of ['overview', 'ledger', 'wht41', 'books', 'annual', 'vat10']) {
    await page.click(`#acc-tab-${tab}`);
    await page.locator(`#acc-panel-${tab} #acc-unread`, { hasText: 'لم تُسحب كاملة من البوابة' }).waitFor();
  }
  expect(await accessibilityFaults(page)).toEqual([]);
  await startBooks(browser, records, OWN_RIN);
  const written = await open('vat10');
  await written.locator('#acc-sap-audit-pill', { hasText: 'من المستندات المكتوبة يدوياً وحدها' }).waitFor();
  expect(await written.locator('#acc-unread').count()).toBe(0);
});

test('what the portal gives no more of a shop’s receipts is asked for until it is written down, or the return filed', async () => {
  const sold = { uuid: 'R-1', source: 'eta_receipt', dateIssued: '2026-02-20', netAmount: 100 } as const;
  await callInWorker(browser, 'src/archive/archive.ts', 'saveArchive', OWN_RIN, {
    ...{ docs: [ledgerDocument(sold)], statusSchemaVersion: 3, receiptsSince: '2026-02-20' },
    ...{ readings: { '2026-02': 0 }, attempts: { '2026-02': Date.now() } },
  });
  await browser.store({ quorvalen_acc_period: { preset: 'custom', fromYm: '2026-02', toYm: '2026-02' } });
  const page = await open('vat10');
  const notice = page.locator('#acc-unread', { hasText: 'آخر 1,000 إيصال' });
  await notice.waitFor();
  const file = page.locator('#acc-vat-filing-bar button');
  await file.click();
  await notice.waitFor({ state: 'detached' });
  await file.click();
  await notice.getByRole('button').click();
  await page.fill('#acc-man-party-name', 'باقي الإيصالات');
  await page.fill('#acc-man-unitPrice-0', '90000');
  await page.locator('#acc-manual-drawer [type="submit"]').click();
  await notice.waitFor({ state: 'detached' });
});

test('a purchase that was written down and came under another number counts once when its owner says so', async () => {
  const bought = { direction: 'purchase', dateIssued: '2026-02-09', counterpartyRin: '310000009' } as const;
  const written = normalizeManualDocument({ ...bought, id: 'man-1', internalId: '77', unitPrice: 1000 });
  await browser.store({
    quorvalen_acc_period: { preset: 'custom', fromYm: '2026-02', toYm: '2026-02' },
    [`quorvalen_manual_docs_${OWN_RIN}`]: [written],
  });
  const read = { uuid: 'P-77', internalId: 'S/77', netAmount: 1000, vatAmount: 140, vatDeductible: true };
  await store([ledgerDocument({ ...bought, ...read })]);
  const page = await open('vat10');
  const returnSays = async (amount: string) => {
    await page.click('#acc-tab-vat10');
    await page.locator('#acc-vat10-body tr', { hasText: 'ضريبة المدخلات' }).getByText(amount).waitFor();
  };
  await returnSays('280.00');
  await page.getByRole('button', { name: 'مراجعتها في الدفتر' }).click();
  const card = page.locator('#acc-written-twice');
  await card.locator('summary', { hasText: 'محتاج إجابتك: 1' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await card.getByRole('button', { name: 'هما نفس المستند' }).click();
  await card.locator('summary', { hasText: 'راجعتها ✓' }).waitFor();
  await returnSays('140.00');
  await page.click('#acc-tab-ledger');
  await card.getByRole('button', { name: 'دول مستندين' }).click();
  await card.getByRole('button', { name: 'هما نفس المستند' }).waitFor();
  await returnSays('280.00');
  expect(await page.locator('#acc-doubts').count()).toBe(0);
});

test('who is not registered for VAT reads that no return is asked for, and may mark one all the same', async () => {
  const income = { group: 'annual', startDate: '2020-01-01', endDate: '', isActive: true, isEnded: false };
  const position = { ...normalizeSapSnapshot({}), taxLiabilities: [income] };
  await browser.store({ [`quorvalen_sap_sync_${OWN_RIN}`]: position });
  const page = await open('vat10');
  await page.locator('#acc-vat-filing-bar', { hasText: 'لا إقرار مطلوب' }).waitFor();
  await page.locator('#acc-sap-audit-pill', { hasText: 'لا إقرار مطلوب' }).waitFor();
  await page.click('#acc-vat-filing-bar button');
  await page.locator('#acc-vat-filing-bar', { hasText: 'تم تقديم' }).waitFor();
});

test('a typed credit counts for its return alone, and a return is marked as filed', async () => {
  const page = await open('vat10');
  const credit = page.locator('#acc-vat-prev-credit');
  const total = page.locator('#acc-vat10-body .acc-total-row');
  const automatic = await total.textContent();
  const type = async (text: string) => {
    await credit.fill(text);
    await credit.press('Tab');
  };
  await type('٥٠٠٠٫٥');
  await page.locator('#acc-vat10-body', { hasText: '− 5,000.50' }).waitFor();
  const summary = await fileOf(page, '#acc-vat-export');
  expect(summary.name).toBe('quorvalen-vat10-summary-2026-03.csv');
  expect(summary.text).toContain('رصيد دائن سابق,5000.5\r\n');
  await type('');
  await page.locator('#acc-vat10-body', { hasText: '− 0.00' }).waitFor();
  await type('5,000');
  await page.getByText('اكتب الرصيد رقماً بدون فواصل').waitFor();
  await expect.poll(() => total.textContent()).toBe(automatic);

  await type('700');
  await expect.poll(() => total.textContent()).not.toBe(automatic);
  // Large books take a while to answer: the month before comes while he types the next one, digit by digit.
  await page.evaluate(() => {
    const { postMessage } = MessagePort.prototype;
    MessagePort.prototype.postMessage = function (...given: unknown[]) {
      setTimeout(() => Reflect.apply(postMessage, this, given), 500);
    };
  });
  await page.selectOption('#acc-period-select', 'vatm:2026-02');
  const month = page.locator('#acc-vat-month');
  await month.focus();
  await page.keyboard.type('032');
  await page.locator('#acc-vat10-body', { hasText: '− 0.00' }).waitFor();
  await page.keyboard.type('026');
  await expect.poll(() => total.textContent()).toBe(automatic);
  expect(await credit.inputValue()).toBe('0');
  await type('700');
  // She files by the quarter: the month that is on show is no return of hers.
  await browser.store({ [`quorvalen_acc_prefs_${B}`]: { vatFrequency: 'quarterly' } });
  await page.selectOption('#acc-company-select', B);
  await expect.poll(() => credit.inputValue()).toBe('0');
  await page.selectOption('#acc-vat-quarter', '2026-Q1');
  await page.locator('#acc-period-count-pill', { hasText: '2026-Q1' }).waitFor();
  await page.selectOption('#acc-company-select', OWN_RIN);
  await page.locator('#acc-period-count-pill', { hasText: '2026-03' }).waitFor();

  const receipt = page.getByPlaceholder('رقم إيصال التقديم');
  await receipt.fill('R-1');
  await page.getByText('تأكيد التقديم').click();
  await page.locator('#acc-vat-filing-bar', { hasText: '✓ تم تقديم' }).waitFor();
  await receipt.fill('R-17');
  await receipt.press('Enter');
  await page.locator('#acc-vat-filing-bar', { hasText: 'R-17' }).waitFor();
  await page.reload();
  await page.locator('#acc-vat-filing-bar', { hasText: 'R-17' }).waitFor();
  await page.getByText('إلغاء علامة التقديم').click();
  await page.getByText('حالة الإقرار: مسودة جاهزة للتصدير والرفع').waitFor();

  // Filed with its quarter, before the company went over to monthly returns.
  const quarter = { filed: true, receiptNo: 'R-Q1', filedAt: '2026-04-20' };
  await browser.store({ [`quorvalen_filings_${OWN_RIN}`]: { 'vat10:2026-Q1': quarter } });
  await page.locator('#acc-vat-filing-bar', { hasText: 'R-Q1' }).waitFor();
  expect(await page.locator('#acc-vat-filing-bar button').isVisible()).toBe(false);
});

test('every file carries its period in its name, and one that could not be made is not told as saved', async () => {
  const page = await open('vat10');
  await page.getByText('تصديرات إضافية').click();
  const files = {
    'acc-sap-dl-bundle-zip': 'SAP_Model10_2026-03.zip',
    'acc-sap-dl-sales-csv': 'SAP_Sales_2026-03.csv',
    'acc-sap-dl-purch-csv': 'SAP_Purchases_2026-03.csv',
    'acc-vat-export-xlsx': 'quorvalen-model10-analysis-2026-03.xlsx',
    'acc-vat-export-pdf': 'quorvalen-invoices-2026-03.zip',
  };
  for (const [button, name] of Object.entries(files))
    expect((await fileOf(page, `#${button}`)).name).toBe(name);
  await page.getByText('✓ تم تنزيل أرشيف الفواتير المضغوط').waitFor();

  await page.evaluate(() => {
    URL.createObjectURL = () => {
      throw new Error('no room');
    };
  });
  await page.click('#acc-sap-dl-sales-csv');
  await page.getByText('تعذّر إنشاء الملف').waitFor();
  expect(await page.locator('#acc-export-status').textContent()).not.toContain('شيت المبيعات');
});

test("the portal is asked whether a month is complete; its answer is the company's own", async () => {
  const page = await open('vat10');
  const gates = () =>
    page
      .locator('#acc-vat-gates > *')
      .evaluateAll((all) => all.map((it) => (it as HTMLElement).dataset.pass));
  await standIn(page, { 'portal-month-completeness': { ok: false, error: 'PORTAL_LOGIN_REQUIRED' } });
  await page.click('#acc-vat-check-gates');
  await page.getByText('تعذر إتمام فحص البوابة').waitFor();
  expect(await gates()).toEqual(['1', '1', undefined, undefined]);
  const answer = {
    ok: true,
    monthKey: '2026-03',
    gates: { sent: true, received: false, submissionDate: true, cairoWindow: false },
  };
  await browser.store({ quorvalen_month_completeness: { ...answer, taxRin: B } });
  await browser.store({ quorvalen_month_completeness: { ...answer, taxRin: OWN_RIN } });
  await expect.poll(gates).toEqual(['1', '0', '1', '0']);
  await page.selectOption('#acc-company-select', B);
  await expect.poll(gates).toEqual([undefined, undefined, undefined, undefined]);
});

test('the overview says what the tabs say that it leads to', async () => {
  const ofDocuments = new Date().getFullYear() === 2026 ? 'this_year' : 'year:2026';
  await store([
    ...VAT_MONTH.filter(({ isManual }) => !isManual),
    ledgerDocument({ uuid: 'q', dateIssued: '2026-05-10', netAmount: 1000, vatAmount: 140 }),
    ledgerDocument({ uuid: 'w', dateIssued: '2026-05-11', status: 'submitted' }),
    ledgerDocument({ uuid: 'y', dateIssued: '2025-11-11', netAmount: 200, vatAmount: 28 }),
  ]);
  const page = await open('overview');
  const text = async (selector: string) =>
    (await page.locator(selector).first().textContent())!.replace(/\s+/g, ' ');
  for (const [period, month, documents, counted] of [
    [ofDocuments, '2026-05', 2, 'فاتورتان'],
    ['year:2025', '2025-11', 1, 'فاتورة واحدة'],
    ['all', '2026-03', 18, '18 فاتورة'],
  ] as const) {
    await page.click('#acc-tab-overview');
    await page.selectOption('#acc-period-select', period);
    const owed = page.locator('#acc-overview-filings button', { hasText: `ق.م.ض — ${month}` });
    const [, due] = /المستحق: ([\d,.]+)/.exec((await owed.textContent())!)!;
    await owed.click();
    await page.locator('#acc-panels > #acc-panel-vat10').waitFor();
    expect(await page.inputValue('#acc-vat-month')).toBe(month);
    const last = await text('#acc-vat10-body .acc-total-row');
    expect(last.includes('واجبة السداد') ? last : 'nothing is due 0.00').toContain(due);

    await page.click('#acc-tab-overview');
    expect(await page.inputValue('#acc-period-select')).toBe(period);
    const row = page.locator('.acc-months tbody tr', { hasText: counted });
    await row.first().click();
    await page.locator('#acc-panels > #acc-panel-ledger').waitFor();
    await expect.poll(() => page.locator('#acc-ledger-docs tbody tr').count()).toBe(documents);
  }
  await page.click('#acc-tab-overview');
  await page.selectOption('#acc-period-select', ofDocuments);
  await page.locator('#acc-recon-list button', { hasText: 'قيد المراجعة1' }).click();
  await expect.poll(() => page.locator('#acc-ledger-docs tbody tr').count()).toBe(1);
});

test.each(['overview', 'vat10', 'vat10/purchases'])('%s breaks no rule of accessibility', async (tab) => {
  const page = await open(tab);
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.setViewportSize({ width: 390, height: 844 });
  expect(await accessibilityFaults(page)).toEqual([]);
  expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBe(0);
});
