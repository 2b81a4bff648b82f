import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { normalizeManualDocument } from '../../src/tax-engine/manual-document';
import { ledgerDocument } from '../fakes/ledger-document';
import { pastDocuments } from '../world/tax-portal/gateway/archived-documents';
import { newLogin } from '../world/tax-portal/login';
import { accessibilityFaults, tabTo } from './accessibility';
import { A, archive, B, breakStorage, startBooks } from './books';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';

const THIS_MONTH = new Date().toISOString().slice(0, 7);
let browser: TestBrowser;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(() => startBooks(browser));

/** Stores so many documents of this month for a company, numbered by it. */
function store(rin: string, count: number): Promise<void> {
  const docs = Array.from({ length: count }, (_, index) =>
    ledgerDocument({
      uuid: `${rin}-${index}`,
      internalId: `${rin}-${index}`,
      dateIssued: `${THIS_MONTH}-01`,
    }),
  );
  return archive(browser, rin, docs);
}

const numbers = (page: Page) => page.locator('#acc-ledger-docs td.code').allTextContents();
const company = (page: Page) => page.locator('#acc-sb-co-rin bdi').textContent();
const shows = (page: Page, tab: string) => page.locator(`#acc-panels > #acc-panel-${tab}`).waitFor();

test('a tab opens by click, address, Back and Forward, and the last one without an address', async () => {
  await store(A, 2);
  const page = await browser.openPage('app.html#accounting/ledger');
  await shows(page, 'ledger');
  expect(await page.locator('#acc-period-count-pill').textContent()).toMatch(/^مستندان/);
  await page.click('#acc-tab-cpa');
  await shows(page, 'cpa');
  await page.goBack();
  await shows(page, 'ledger');
  await page.goForward();
  await shows(page, 'cpa');
  await page.reload();
  await shows(page, 'cpa');
  expect(new URL(page.url()).hash).toBe('#accounting/cpa');
  await page.click('#nav-queue');

  const later = await browser.openPage('app.html#accounting');
  await shows(later, 'cpa');
  await tabTo(later, '#acc-tab-cpa');
  const ledger = later.locator('#acc-tab-ledger');
  while (!(await ledger.evaluate((tab) => tab === document.activeElement)))
    await later.keyboard.press('ArrowUp');
  await later.keyboard.press('Enter');
  await shows(later, 'ledger');
});

test('the company on show stays, whatever is stored of others, and a burst of changes loads it once', async () => {
  await store(A, 1);
  const page = await browser.openPage('app.html#accounting/ledger');
  await shows(page, 'ledger');
  // Each load sends the company's records to the books' thread.
  await page.evaluate(() => {
    const { postMessage } = MessagePort.prototype;
    const counted = { loads: 0 };
    MessagePort.prototype.postMessage = function (this: MessagePort, message: object, ...rest: []) {
      if ('open' in message) counted.loads += 1;
      return postMessage.call(this, message, ...rest);
    };
    Object.assign(globalThis, { counted });
  });
  await store(B, 3);
  await browser.store({
    quorvalen_archive_sync_progress: { running: false, phase: 'done', taxRin: B, updatedAt: Date.now() },
  });
  await page.locator('#acc-sp-stats', { hasText: 'Cairo Fresh Markets' }).waitFor();
  const writes = Array.from({ length: 20 }, (_, amount) => ({
    [`quorvalen_expenses_${A}`]: [{ id: 'rent', amount }],
  }));
  await (await browser.worker()).evaluate(
    (given) => Promise.all(given.map((records) => chrome.storage.local.set(records))),
    writes,
  );
  await store(A, 2);
  await expect.poll(() => numbers(page)).toEqual([`${A}-0`, `${A}-1`]);
  expect(await company(page)).toBe(A);
  const loads = await page.evaluate(
    () => (globalThis as unknown as { counted: { loads: number } }).counted.loads,
  );
  expect(loads).toBeLessThan(5);
});

test('companies are changed without mixing them, and one is added under its own name', async () => {
  await store(A, 1);
  await store(B, 2);
  const page = await browser.openPage('app.html#accounting/ledger');
  await shows(page, 'ledger');
  await page.selectOption('#acc-company-select', B);
  await page.selectOption('#acc-company-select', A);
  await page.selectOption('#acc-company-select', B);
  await expect.poll(() => numbers(page)).toEqual([`${B}-0`, `${B}-1`]);

  await page.click('#acc-tab-settings');
  await page.check('#acc-has-employees');
  await expect.poll(browserRecord(`quorvalen_acc_prefs_${B}`)).toEqual({ hasEmployees: true });
  await page.selectOption('#acc-company-select', A);
  await expect.poll(() => page.locator('#acc-has-employees').isChecked()).toBe(false);

  // A has no payroll.
  await page.selectOption('#acc-company-select', B);
  await page.click('#acc-tab-payroll');
  await shows(page, 'payroll');
  await page.selectOption('#acc-company-select', A);
  await shows(page, 'overview');
  expect(new URL(page.url()).hash).toBe('#accounting/overview');

  await page.click('#acc-tab-cpa');
  await page.fill('#acc-cpa-rin', '310-000-003');
  await page.keyboard.press('Enter');
  await page.getByText('اكتب اسم الشركة.').waitFor();
  await page.fill('#acc-cpa-name', 'مكتبة المعارف');
  await page.selectOption('#acc-cpa-kind', 'natural_101');
  await page.click('#acc-cpa-form [type=submit]');
  await expect.poll(() => page.locator('#acc-sb-co-name').textContent()).toBe('مكتبة المعارف');
  await page.click('#acc-tab-annual');
  expect(await page.locator('#acc-entity-type').inputValue()).toBe('natural_101');
  await expect.poll(browserRecord('quorvalen_active_acc_rin')).toBe('310000003');
});

const browserRecord = (key: string) => async () => (await browser.stored())[key];

test('what cannot be stored or read is said, and nothing is lost', async () => {
  await browser.store({ [`quorvalen_acc_prefs_${A}`]: { showEmptyMonths: true, priorLoss: 700 } });
  const page = await browser.openPage('app.html#accounting/settings');
  await shows(page, 'settings');

  let mend = await breakStorage(page, 'set');
  await page.click('#acc-has-employees');
  await page.getByText('تعذّر الحفظ').waitFor();
  expect(await page.locator('#acc-has-employees').isChecked()).toBe(false);
  await mend();
  mend = await breakStorage(page, 'get');
  await page.selectOption('#acc-company-select', B);
  await page.getByText('تعذّرت قراءة الدفاتر').waitFor();
  expect(await company(page)).toBe(A);
  expect(await page.locator('#acc-show-empty-months').isChecked()).toBe(true);
  await mend();
  await page.check('#acc-has-employees');
  await expect
    .poll(browserRecord(`quorvalen_acc_prefs_${A}`))
    .toEqual({ showEmptyMonths: true, priorLoss: 700, hasEmployees: true });
});

test('a first sync fills the books; a lost login is said; the portal proves the tax number', async () => {
  await startAfresh(browser, LINKED);
  const { taxPortal } = browser.world;
  taxPortal.login = newLogin({ taxRin: B });
  taxPortal.past.all = pastDocuments(4, 1, THIS_MONTH);
  const page = await browser.openPage('app.html#accounting/settings');
  await shows(page, 'settings');
  expect(await page.locator('#acc-sb-co-rin').textContent()).toBe('اربط أو أضف فواتير يدوياً');
  await page.click('#acc-open-sync-btn');
  await page.click('#acc-sync-mode-quick');
  await page.locator('#acc-sync-panel').waitFor();
  await expect.poll(() => company(page)).toBe(B);
  await page.getByText('اكتمل سحب فواتير البوابة بنجاح ✓').waitFor();
  await page.locator('#acc-sync-panel').waitFor({ state: 'detached' });
  expect(await page.locator('#acc-sb-ledger-cnt').textContent()).toBe('4');

  await page.click('#acc-verify-portal-rin-btn');
  await page.getByText('تعذر القراءة').waitFor();
  const portal = await browser.openPortal('/documents');
  await page.bringToFront();
  await page.click('#acc-verify-portal-rin-btn');
  await page.getByText('تم إثبات الرقم الضريبي من البوابة').waitFor();
  await page.selectOption('#acc-autosync-interval', '240');
  await expect.poll(browserRecord('quorvalen_archive_auto_sync')).toMatchObject({ intervalMinutes: 240 });

  taxPortal.login = null;
  await portal.close();
  await page.click('#acc-open-sync-btn');
  await page.click('#acc-sync-mode-period');
  await page.getByText('توقف السحب مؤقتاً').waitFor();
  await page.click('#acc-sync-dismiss');
  await page.locator('#acc-sync-panel').waitFor({ state: 'detached' });
});

test('a portal that another company is logged in to leads to its books, and says so', async () => {
  browser.world.taxPortal.login = newLogin({ taxRin: B });
  browser.world.taxPortal.past.all = pastDocuments(4, 1, THIS_MONTH);
  await browser.openPortal('/documents');
  const page = await browser.openPage('app.html#accounting/settings');
  await shows(page, 'settings');
  await page.click('#acc-open-sync-btn');
  await page.click('#acc-sync-mode-quick');
  await page.getByText('المسجّل دخولها على البوابة «Cairo Fresh Markets»').waitFor();
  expect(await company(page)).toBe(B);
  await page.click('#acc-verify-portal-rin-btn');
  const proof = page.locator('#acc-portal-rin-status');
  await expect.poll(() => proof.textContent()).toContain(`تم إثبات الرقم الضريبي من البوابة: ${B}`);
  await page.selectOption('#acc-company-select', A);
  await expect.poll(() => proof.textContent()).toBe(`الرقم الضريبي النشط: ${A}`);
});

test("who wrote before he connected joins those books to the portal's, and each document counts once", async () => {
  const sale = { internalId: 'INV-1', dateIssued: `${THIS_MONTH}-01`, counterpartyRin: B };
  const written = [
    normalizeManualDocument({ ...sale, id: 'man-1', unitPrice: 1000 }),
    normalizeManualDocument({
      ...sale,
      id: 'man-2',
      direction: 'purchase',
      internalId: '77',
      unitPrice: 200,
    }),
  ];
  await startAfresh(browser, { ...LINKED, quorvalen_manual_docs_default: written });
  await archive(browser, A, [ledgerDocument({ ...sale, uuid: 'P-1', netAmount: 1000, vatAmount: 140 })]);
  const page = await browser.openPage('app.html#accounting/ledger');
  await expect.poll(() => numbers(page)).toEqual(['INV-1']);
  await page.getByRole('button', { name: 'ضم الدفاتر دي هنا' }).click();
  await expect.poll(async () => (await numbers(page)).sort()).toEqual(['77', 'INV-1']);
  expect(await page.locator('#acc-begun-books').count()).toBe(0);
  expect(await browser.stored()).toMatchObject({
    quorvalen_manual_docs_default: [],
    [`quorvalen_manual_docs_${A}`]: [{ id: 'man-1' }, { id: 'man-2' }],
  });
});

test('an accountant with several companies says to which one the books belong that he began without a number', async () => {
  await browser.store({
    quorvalen_manual_docs_default: [normalizeManualDocument({ id: 'man-1', internalId: 'INV-1' })],
    quorvalen_active_acc_rin: 'default',
  });
  const page = await browser.openPage('app.html#accounting/ledger');
  await page.getByRole('button', { name: 'اختار شركتها' }).click();
  const choice = page.locator('#acc-cpa-list .acc-row', { hasText: B });
  expect(await accessibilityFaults(page)).toEqual([]);
  await choice.getByRole('button', { name: 'ضم الدفاتر المفتوحة هنا' }).click();
  await expect.poll(() => company(page)).toBe(B);
  await page.click('#acc-tab-ledger');
  await expect.poll(() => numbers(page)).toEqual(['INV-1']);
  expect(await page.locator('#acc-begun-books').count()).toBe(0);
});

test('a browser without shared threads gives each page its own', async () => {
  await store(A, 2);
  const page = await browser.context.newPage();
  await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'SharedWorker'));
  await page.goto(`chrome-extension://${browser.extensionId}/app.html#accounting/ledger`);
  await expect.poll(() => numbers(page)).toEqual([`${A}-0`, `${A}-1`]);
});

test('the frame breaks no rule of accessibility, and its menu folds on a narrow page', async () => {
  const page = await browser.openPage('app.html#accounting/cpa');
  await shows(page, 'cpa');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.setViewportSize({ width: 390, height: 844 });
  await page.click('#acc-mobile-menu-btn');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Escape');
  await page.locator('#acc-sidebar').waitFor({ state: 'hidden' });
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('acc-mobile-menu-btn');
});
