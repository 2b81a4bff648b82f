import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ledgerDocument } from '../fakes/ledger-document';
import { accessibilityFaults } from './accessibility';
import { A, archive, B, breakStorage, fileOf, openTab, startBooks } from './books';
import { openBrowser, type TestBrowser } from './harness';

const CUSTOMER = { counterpartyName: '=شركة النور', counterpartyRin: '400500600' };
const DOCS = [
  ledgerDocument({
    ...{ uuid: 'S1', internalId: 'S1', dateIssued: '2025-02-10', ...CUSTOMER },
    ...{ netAmount: 1_000_000, vatAmount: 140_000, whtAmount: 10_000 },
  }),
  ledgerDocument({
    ...{ uuid: 'S2', internalId: 'S2', dateIssued: '2025-03-10', ...CUSTOMER, kind: 'credit' },
    ...{ netAmount: 50_000, vatAmount: 7000 },
  }),
  ledgerDocument({
    ...{ uuid: 'P1', internalId: 'P1', dateIssued: '2025-03-12', direction: 'purchase', vatDeductible: true },
    ...{
      counterpartyName: 'مصنع الدلتا',
      counterpartyRin: '204556108',
      netAmount: 300_000,
      vatAmount: 42_000,
    },
  }),
  ledgerDocument({
    ...{ uuid: 'S0', internalId: 'S0', dateIssued: '2024-05-10', netAmount: 700 },
    ...{ counterpartyName: 'عميل قديم', counterpartyRin: '100200300' },
  }),
];
let browser: TestBrowser;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startBooks(browser, { quorvalen_acc_period: { preset: 'year:2025', fromYm: '', toYm: '' } });
  await archive(browser, A, DOCS);
});

const open = (tab: string) => openTab(browser, tab);
const stored = async (key: string) => (await browser.stored())[`quorvalen_${key}`];
const account = (page: Page, code: string) =>
  page.locator('#acc-tb-table tr', { hasText: code }).locator('.amount bdi').allTextContents();
const owed = (page: Page) => page.locator('#acc-customers-table td.sum').allTextContents();
/** The statement's last line: everything that is to be paid for the year. */
const toPay = (page: Page) => page.locator('.acc-lines tr:last-child td bdi').textContent();

test('a collection lowers what the customer owes and his account alike, until it is deleted', async () => {
  const page = await open('books');
  await expect.poll(() => owed(page)).toEqual(['1,073,000.00']);
  await page.click('#acc-pay-toggle-btn');
  await page.click('#acc-pay-form [type=submit]');
  await page.getByText('اكتب «المبلغ (ج.م)» برقم أكبر من صفر.').waitFor();
  await page.fill('#acc-pay-amount', '100000');
  await page.fill('#acc-pay-date', '2025-06-01');

  // Nobody of the customers may be taken for a supplier.
  await page.selectOption('#acc-pay-side', 'supplier');
  expect(await page.locator('#acc-pay-party').inputValue()).toBe('');
  await page.selectOption('#acc-pay-side', 'customer');
  await page.selectOption('#acc-pay-party', '400500600');
  await page.click('#acc-pay-form [type=submit]');
  await expect.poll(() => owed(page)).toEqual(['973,000.00']);
  expect(await stored(`payments_${A}`)).toMatchObject([
    { side: 'customer', partyKey: '400500600', amount: 100_000, date: '2025-06-01' },
  ]);

  await page.click('[data-bsub=trial]');
  await expect.poll(() => account(page, '1201')).toEqual(['1,130,000.00', '157,000.00', '973,000.00']);
  expect(await account(page, 'الإجمالي العام')).toEqual(['1,639,000.00', '1,639,000.00', '0.00']);
  const { name, text } = await fileOf(page, '#acc-tb-export-xlsx');
  expect(name).toBe('quorvalen-trial-balance-2025.xlsx');
  expect(text).toContain('<v>973000</v>');

  await page.click('[data-bsub=parties]');
  await page.click('#acc-payments-history-wrap button');
  await expect.poll(() => owed(page)).toEqual(['1,073,000.00']);
  expect(await stored(`payments_${A}`)).toEqual([]);
});

test('a party leads to every document that its row counted', async () => {
  const page = await open('books');
  await page.click('#acc-tab-ledger');
  await page.selectOption('#acc-ledger-status', 'cancelled');
  await page.click('#acc-tab-books');
  await page.click('[data-bscope=all]');
  await page.fill('#acc-books-search', '100200');
  await page.locator('#acc-customers-table tbody tr', { hasText: 'عميل قديم' }).focus();
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('#acc-ledger-docs td.code').allTextContents()).toEqual(['S0']);
});

test("a year's tax under each method, with the files that show the same", async () => {
  // An earlier version took it off every year.
  await browser.store({ [`quorvalen_acc_prefs_${A}`]: { priorLoss: 700 } });
  const page = await open('annual');
  await expect.poll(() => toPay(page)).toBe('138,625.00');
  await page.getByRole('button', { name: 'اخصمها من إقرار 2025' }).click();
  await expect.poll(() => toPay(page)).toBe('138,467.50');
  await page.fill('#acc-annual-prior-loss', '5o');
  await page.keyboard.press('Tab');
  await page.getByText('الحساب مستمر بآخر قيمة: 700.').waitFor();
  await page.fill('#acc-annual-prior-loss', '٥٠٠٠٠');
  // The press also leaves the field.
  const figures = await fileOf(page, '#acc-annual-export');
  expect(figures.name).toBe('quorvalen-annual-2025.csv');
  expect(figures.text).toContain('المخصوم منها تحت حساب الضريبة (T4),10000\r\n');
  expect(figures.text).toContain('الإجمالي (صافي المستحق + المساهمة),127375\r\n');
  await expect.poll(() => toPay(page)).toBe('127,375.00');

  const books = await fileOf(page, '#acc-annual-pkg-xlsx');
  expect(books.name).toBe('quorvalen-annual-tax-package-2025.xlsx');
  expect(books.text).toContain('<v>600000</v>');
  expect(books.text).toMatch(/<t[^>]*>=شركة النور<\/t>/);
  const months = await fileOf(page, '#acc-ledger-months-export');
  expect(months.name).toBe('quorvalen-months-2025.csv');
  const [, , february, march] = months.text.split('\r\n');
  expect(february).toBe('فبراير 2025,1000000,0,0,140000,0,140000,1');
  expect(march).toBe('مارس 2025,-50000,300000,50000,-7000,42000,-49000,2');

  await page.selectOption('#acc-entity-type', 'natural_101');
  await page.selectOption('#acc-annual-profit-method', 'gross_margin_307');
  await expect.poll(() => toPay(page)).toBe('30,562.50');
  await page.selectOption('#acc-annual-profit-method', 'prof_10pct_510');
  await expect.poll(() => toPay(page)).toBe('191,125.00');
  expect(await stored(`acc_prefs_${A}`)).toMatchObject({
    ...{ priorLoss: 0, carriedLosses: { 2025: 50_000 } },
    userLockedFields: { entityType: true, profitMethod: true },
  });

  await page.selectOption('#acc-annual-year', '2024');
  await expect.poll(() => page.inputValue('#acc-annual-prior-loss')).toBe('0');
  await page.locator('#acc-annual-years-table tr', { hasText: '2024' }).click();
  await page.locator('#acc-kpis', { hasText: 'صافي المبيعات · سنة 2024' }).waitFor();
});

test('what was registered and has an invoice as well counts once, until the owner thinks otherwise', async () => {
  const machine = { name: 'ماكينة', category: 'machinery', cost: 300_000, purchaseDate: '2025-03-15' };
  const rent = { id: 'r', description: 'إيجار', amount: 342_000, startDate: '2025-03-01' };
  await browser.store({ [`quorvalen_assets_${A}`]: [machine], [`quorvalen_expenses_${A}`]: [rent] });
  const page = await open('annual');
  const profit = () =>
    page.locator('.acc-lines tr', { hasText: 'صافي الربح المحاسبي' }).locator('bdi').textContent();
  await expect.poll(profit).toBe('233,000.00');
  await page.getByLabel('فاتورة شراء ماكينة').selectOption('P1');
  await expect.poll(profit).toBe('533,000.00');
  await page.getByRole('button', { name: 'احسب الفاتورة بس: إيجار' }).click();
  await expect.poll(profit).toBe('875,000.00');
  await page.getByText('راجعتها ✓').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByRole('button', { name: 'رجّع المسجل: إيجار' }).click();
  await page.getByLabel('فاتورة شراء ماكينة').selectOption('none');
  await expect.poll(profit).toBe('233,000.00');
  await page.getByText('راجعتها ✓').waitFor();
  await page.reload();
  await expect.poll(() => page.getByLabel('فاتورة شراء ماكينة').inputValue()).toBe('none');

  await page.goto(page.url().replace(/#.*/, '#accounting/expenses/assets'));
  await page.click('#acc-asset-toggle-btn');
  await page.fill('#acc-asset-name', 'ضاغط');
  await page.fill('#acc-asset-date', '2025-03-10');
  await page.fill('#acc-asset-cost', '290000');
  await page.locator('#acc-asset-invoice').focus();
  await page.locator('#acc-asset-invoice option[value=P1]').waitFor({ state: 'attached' });
  await page.selectOption('#acc-asset-invoice', 'P1');
  await page.click('#acc-asset-form [type=submit]');
  await page.locator('#acc-asset-form').waitFor({ state: 'hidden' });
  expect(await stored(`assets_${A}`)).toMatchObject([{ name: 'ضاغط', invoiceUuid: 'P1' }, machine]);
});

test('a taxpayer of whom nobody said what he is gets asked, and taxed by the answer', async () => {
  await browser.store({
    quorvalen_cpa_companies: [],
    [`quorvalen_acc_prefs_${A}`]: { entityType: 'corp_106' },
  });
  const page = await open('annual');
  await expect.poll(() => toPay(page)).toBe('138,625.00');
  await page.getByRole('button', { name: 'فرد أو منشأة فردية' }).click();
  await expect.poll(() => toPay(page)).toBe('133,625.00');
  await page.reload();
  await expect.poll(() => toPay(page)).toBe('133,625.00');
  expect(await page.locator('#acc-annual-kind').count()).toBe(0);
});

test('a return marked as filed is so after a reload, until the mark is taken back', async () => {
  const page = await open('annual');
  const february = page.locator('#acc-filings-tracker-table tr', { hasText: 'نموذج 10 ق.م.ض — 2025-02' });
  await february.getByRole('button').click();
  await february.getByText('تم التقديم ✓').waitFor();
  await page.reload();
  await february.getByText('تم التقديم ✓').waitFor();
  await february.getByRole('button').click();
  await february.getByText('متأخر').waitFor();
  expect(await stored(`filings_${A}`)).toEqual({
    'vat10:2025-02': { filed: false, receiptNo: '', filedAt: '' },
  });
});

test('a payment that cannot be stored stays in its form, and ends with its company', async () => {
  const page = await open('books');
  await page.click('#acc-pay-toggle-btn');
  await page.fill('#acc-pay-amount', '75');
  const mend = await breakStorage(page, 'set');
  await page.keyboard.press('Enter');
  await page.getByText('وما كتبته موجود كما هو').waitFor();
  expect(await page.locator('#acc-pay-amount').inputValue()).toBe('75');
  await mend();
  await page.selectOption('#acc-company-select', B);
  await page.getByText('لا توجد معاملات عملاء').waitFor();
  await page.click('#acc-pay-toggle-btn');
  expect(await page.locator('#acc-pay-amount').inputValue()).toBe('');
});

test.each(['books', 'books/trial', 'annual'])('%s breaks no rule of accessibility', async (tab) => {
  const page = await open(tab);
  await page.locator('#acc-panels table').first().waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.setViewportSize({ width: 390, height: 844 });
  expect(await accessibilityFaults(page)).toEqual([]);
});
