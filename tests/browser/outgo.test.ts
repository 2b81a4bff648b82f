import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { normalizeSapSnapshot } from '../../src/core-taxation/position/snapshot';
import { ledgerDocument } from '../fakes/ledger-document';
import { accessibilityFaults } from './accessibility';
import { A, archive, B, breakStorage, fileOf, openTab, startBooks } from './books';
import { openBrowser, type TestBrowser } from './harness';

let browser: TestBrowser;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startBooks(browser, {
    quorvalen_acc_period: { preset: 'custom', fromYm: '2025-07', toYm: '2026-08' },
    [`quorvalen_acc_prefs_${A}`]: { hasEmployees: true },
  });
  const invoice = ledgerDocument({
    uuid: 'T4',
    dateIssued: '2026-07-05',
    direction: 'purchase',
    counterpartyName: 'مورد الدلتا',
    counterpartyRin: '204556108',
    netAmount: 10_000,
    whtAmount: 100,
    whtRate: 1,
  });
  await archive(browser, A, [invoice]);
});

const open = (tab: string) => openTab(browser, tab);
const figures = (page: Page, id: string) => page.locator(`#${id} .acc-kpi-val bdi`).allTextContents();
const stored = async (key: string) => (await browser.stored())[`quorvalen_${key}`];

test('a rent that rises each year makes its payments, and what is withheld of it stands in Form 41', async () => {
  const income = { group: 'annual', startDate: '2020-01-01', endDate: '', isActive: true, isEnded: false };
  const position = { ...normalizeSapSnapshot({}), taxLiabilities: [income] };
  await browser.store({ [`quorvalen_sap_sync_${A}`]: position });
  const page = await open('expenses');
  await page.click('#acc-exp-toggle-btn');
  await page.fill('#acc-exp-desc', 'إيجار المقر');
  await page.fill('#acc-exp-amount', '١٠٠٠٠');
  await page.selectOption('#acc-exp-freq', 'monthly');
  await page.fill('#acc-exp-date', '2025-07-15');
  await page.selectOption('#acc-exp-end-mode', 'endDate');
  await page.fill('#acc-exp-esc', '10');
  await page.selectOption('#acc-exp-wht', '5');
  await page.fill('#acc-exp-rin', '311-905-527');
  await page.keyboard.press('Enter');
  await page.getByText('اكتب «تاريخ انتهاء العقد»').waitFor();
  await page.selectOption('#acc-exp-end-mode', 'ongoing');
  await page.click('#acc-exp-form [type="submit"]');

  // Twelve months at 10,000 and two at 11,000.
  const total = page.locator('#acc-exp-period-summary strong bdi');
  await expect.poll(() => total.textContent()).toBe('142,000.00');
  const payment = (date: string) => page.locator('#acc-exp-occurrences-wrap tr', { hasText: date });
  const august = (button: string) => payment('2025-08-15').getByRole('button', { name: button }).click();
  await august('تخطي الشهر');
  await expect.poll(() => total.textContent()).toBe('132,000.00');
  // The keyboard is still on the button, which takes it back now.
  await page.getByRole('button', { name: 'إلغاء التخطي' }).and(page.locator(':focus')).press('Enter');
  await expect.poll(() => total.textContent()).toBe('142,000.00');
  await august('تخطي الشهر');
  await expect.poll(() => total.textContent()).toBe('132,000.00');
  // A contract that ended keeps what was paid, and may go on after all.
  const lastMonth = page.getByLabel('آخر شهر في العقد: إيجار المقر');
  await lastMonth.fill('2026-06');
  await lastMonth.blur();
  await expect.poll(() => total.textContent()).toBe('110,000.00');
  await lastMonth.fill('');
  await lastMonth.blur();
  await expect.poll(() => total.textContent()).toBe('132,000.00');
  await payment('2026-08-15').getByText('إلغاء الدفع').click();
  await payment('2026-08-15').getByText('مستحق').waitFor();
  expect(await payment('2026-07-15').getByText('إلغاء الدفع').count()).toBe(1);

  await page.click('#acc-tab-wht41');
  await page.selectOption('#acc-wht-quarter', '2026-Q3');
  const all = ['43,000.00', '1,750.00', '100.00', '1,650.00'];
  await expect.poll(() => figures(page, 'acc-wht-figures')).toEqual(all);
  // It is owed, whatever the company is registered for.
  await page.locator('#acc-wht-filing-bar', { hasText: 'لم يُقدَّم بعد' }).waitFor();
  const whole = await fileOf(page, '#acc-wht-export');
  expect(whole.name).toBe('Form41_WHT_2026-Q3.csv');
  expect(whole.text.split('\r\n')[1]).toContain(
    '204556108,,,,مورد الدلتا,,05/07/2026,2,التوريدات,9900,1,10000,1,100',
  );
  expect(whole.text.match(/311905527/g)).toHaveLength(3);

  const invoice = page.locator('#acc-wht41-body tr', { hasText: 'مورد الدلتا' });
  await invoice.getByText('استبعاد').click();
  await expect
    .poll(() => figures(page, 'acc-wht-figures'))
    .toEqual(['33,000.00', '1,650.00', '0.00', '1,650.00']);
  expect((await fileOf(page, '#acc-wht-export')).text).not.toContain('مورد الدلتا');
  await invoice.getByText('إدراج').click();
  await expect.poll(() => figures(page, 'acc-wht-figures')).toEqual(all);
  expect((await fileOf(page, '#acc-wht-export')).text).toBe(whole.text);
});

test('a withholding is typed in, kept while it cannot be stored, and its fault leads to its row', async () => {
  const page = await open('wht41');
  await page.click('#acc-wht-toggle-form');
  await page.fill('#acc-wht-name', '=مكتب استشارات');
  await page.selectOption('#acc-wht-nature', '10');
  await page.fill('#acc-wht-net', '300');
  await page.getByText('الضريبة المحسوبة: 15.00').getByText('حد المادة 59').waitFor();
  await page.fill('#acc-wht-net', '1,5');
  await page.keyboard.press('Enter');
  await page.getByText('اكتب رقماً مثل').waitFor();
  await page.fill('#acc-wht-net', '1,250.50');
  await page.fill('#acc-wht-rin', '3101');
  await page.keyboard.press('Enter');
  await page.getByText('المطلوب 9 أرقام، والمكتوب 4').waitFor();
  await page.fill('#acc-wht-rin', '');
  await page.fill('#acc-wht-date', '2026-08-03');

  const mend = await breakStorage(page, 'set');
  await page.click('#acc-wht-form [type="submit"]');
  await page.getByText('تعذّر الحفظ').waitFor();
  expect(await page.inputValue('#acc-wht-net')).toBe('1,250.50');
  await mend();
  await page.click('#acc-wht-form [type="submit"]');
  await page.getByText('المعاملة محفوظة في الربع الثالث 2026').waitFor();
  await page.locator('#acc-wht-form').waitFor({ state: 'hidden' });
  expect(await stored(`wht41_${A}`)).toMatchObject([
    { name: '=مكتب استشارات', netAmount: 1250.5, grossAmount: 1250.5, rate: 5, wht: 62.53, natureCode: '10' },
  ]);

  await page.selectOption('#acc-wht-quarter', '2026-Q3');
  await page.locator('#acc-wht-audit-box').getByText('يتطلب رقم تسجيل').click();
  await page.keyboard.type('31190552');
  await page.keyboard.press('Enter');
  await page.getByText('والمكتوب 8').waitFor();
  await page.keyboard.type('7');
  await page.keyboard.press('Enter');
  await page.locator('#acc-wht-audit-box').waitFor({ state: 'detached' });
  expect((await fileOf(page, '#acc-wht-export')).text).toContain("311905527,,,,'=مكتب استشارات");
  await page.locator('#acc-wht41-body').getByText('حذف').click();
  await page.locator('#acc-wht41-body tr', { hasText: 'مكتب استشارات' }).waitFor({ state: 'detached' });
  expect(await stored(`wht41_${A}`)).toEqual([]);
});

test('what was typed for one company or return is stored for no other', async () => {
  const page = await open('wht41');
  await page.selectOption('#acc-wht-quarter', '2026-Q3');
  const receipt = page.locator('#acc-wht-filing-bar input');
  await receipt.fill('Q3-77');
  await page.selectOption('#acc-wht-quarter', '2026-Q2');
  await expect.poll(() => receipt.inputValue()).toBe('');
  await page.getByText('تأكيد التقديم').click();
  await page.getByText('تم تقديم نموذج 41').waitFor();
  expect(await stored(`filings_${A}`)).toMatchObject({ 'wht41:2026-Q2': { filed: true, receiptNo: '' } });
  await page.getByText('إلغاء علامة التقديم').click();
  // Nothing of that quarter was ever fetched.
  await page.getByText('حالة الإقرار: لم يُقدَّم بعد').waitFor();

  await page.click('#acc-wht-toggle-form');
  await page.fill('#acc-wht-name', 'من دفاتر النيل');
  await page.selectOption('#acc-company-select', B);
  await expect.poll(() => page.locator('#acc-wht-form').isVisible()).toBe(false);
  await page.click('#acc-wht-toggle-form');
  expect(await page.inputValue('#acc-wht-name')).toBe('');
});

test('an asset that shows is the one that is deleted, whatever stands before it', async () => {
  const later = { name: 'ماكينة', category: 'machinery', cost: 5000, purchaseDate: '2027-01-01' };
  const computers = { name: 'أجهزة', category: 'computers', cost: 100_000, purchaseDate: '2025-03-12' };
  const building = { name: 'مخزن', category: 'buildings', cost: 240_000, purchaseDate: '2023-01-15' };
  await browser.store({ [`quorvalen_assets_${A}`]: [later, computers, building] });
  const page = await open('expenses/assets');
  const rows = page.locator('#acc-assets-table tbody tr');
  await expect
    .poll(() => rows.last().locator('.amount').allTextContents())
    .toEqual([...['340,000.00', '0.00', '37,000.00', '217,000.00']]);
  await rows.first().getByText('حذف').click();
  await expect.poll(() => rows.count()).toBe(2);
  expect(await stored(`assets_${A}`)).toMatchObject([later, building]);
});

test('a new employee stands in the payroll and in its sheet', async () => {
  const page = await open('payroll');
  await page.click('#acc-emp-toggle-btn');
  await page.fill('#acc-emp-name', 'منى السيد');
  await page.fill('#acc-emp-salary', '12000');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => figures(page, 'acc-payroll-summary'))
    .toEqual(['12,000.00', '3,570.00', '948.50', '2,845.50']);
  expect(await page.locator('#acc-emp-list .pill bdi').allTextContents()).toEqual(['9,731.50']);
  expect(await stored(`employees_${A}`)).toEqual([
    expect.not.objectContaining({ insurableWage: expect.anything() }),
  ]);
  const { name, text } = await fileOf(page, '#acc-payroll-export');
  expect(name).toBe('Form4_Payroll_2026-08.csv');
  expect(text).toContain('EMP-1,,,منى السيد,3,12000,12000,1320,2250,948.5,2845.5,11382,9731.5');

  // Her first month can still be added.
  await page.getByLabel('أول شهر عمل: منى').fill('2099-01');
  await page.getByLabel('أول شهر عمل: منى').blur();
  await expect.poll(async () => (await figures(page, 'acc-payroll-summary')).at(-1)).toBe('0.00');
  expect(await stored(`employees_${A}`)).toMatchObject([{ name: 'منى السيد', firstMonth: '2099-01' }]);
});

test('a raise goes on from what was paid before, and whoever left is paid no more', async () => {
  await browser.store({ [`quorvalen_employees_${A}`]: [{ name: 'منى', grossMonthly: 10_000 }] });
  const page = await open('payroll');
  const months = () =>
    page
      .locator('#acc-emp-list .acc-item bdi')
      .filter({ hasText: /^\d{4}-\d{2}$/ })
      .allTextContents();
  await page.click('#acc-raise-toggle-btn');
  await page.fill('#acc-raise-salary', '20000');
  await page.fill('#acc-raise-from', '2025-07');
  await page.click('#acc-raise-form [type=submit]');
  await expect.poll(months).toEqual(['2025-06', '2025-07']);
  expect((await figures(page, 'acc-payroll-summary'))[0]).toBe('20,000.00');

  await page.getByLabel('آخر شهر عمل').fill('2025-05');
  await page.getByLabel('آخر شهر عمل').blur();
  await page.getByText('الشهر مش مظبوط').waitFor();
  await page.getByLabel('آخر شهر عمل').fill('2025-09');
  await page.getByLabel('آخر شهر عمل').blur();
  await page.getByText('بيقبضوا في أغسطس 2026: 0').waitFor();

  // Without the raise he has still left.
  await page.locator('#acc-emp-list .acc-item').last().getByText('حذف').click();
  await expect
    .poll(() => stored(`employees_${A}`))
    .toMatchObject([{ grossMonthly: 10_000, lastMonth: '2025-09' }]);
});

test('the tabs break no rule of accessibility, and nothing runs out of a narrow page', async () => {
  const page = await open('payroll');
  for (const [tab, button] of Object.entries({
    payroll: '#acc-emp-toggle-btn',
    wht41: '#acc-wht-toggle-form',
    expenses: '#acc-exp-toggle-btn',
    'expenses/assets': '#acc-asset-toggle-btn',
  })) {
    await page.setViewportSize({ width: 1440, height: 900 });
    await page.goto(`chrome-extension://${browser.extensionId}/app.html#accounting/${tab}`);
    await page.click(button);
    expect(await accessibilityFaults(page)).toEqual([]);
    await page.setViewportSize({ width: 390, height: 844 });
    expect(await accessibilityFaults(page)).toEqual([]);
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(390);
  }
});
