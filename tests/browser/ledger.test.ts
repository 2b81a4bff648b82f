import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { ledgerDocument } from '../fakes/ledger-document';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { callInWorker } from './in-worker';
import { LINKED, standIn, startAfresh } from './main-page';

/** The company of the token. */
const A = '123456789';
const B = '310000002';
const CODE = 'EG-310000001-1001';
const TODAY = new Date().toISOString().slice(0, 10);
let browser: TestBrowser;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startAfresh(browser, {
    ...LINKED,
    // This device keeps the owner's invoices.
    quorvalen_account: { ...LINKED.quorvalen_account, company_id: '12', is_seller: false },
    quorvalen_cpa_companies: [
      { rin: A, name: 'شركة النيل', kind: 'corp_106' },
      { rin: B, name: 'Cairo Fresh', kind: 'corp_106' },
    ],
    quorvalen_active_acc_rin: A,
  });
  await browser.killWorker();
  await (await browser.worker()).evaluate(() => indexedDB.deleteDatabase('quorvalen_archive'));
});

const archive = (rin: string, docs: Partial<LedgerDocument>[]) =>
  callInWorker(browser, 'src/archive/archive.ts', 'saveArchive', rin, {
    docs: docs.map((doc) => ledgerDocument({ dateIssued: TODAY, ...doc })),
    statusSchemaVersion: 2,
  });
const SOLD = {
  ...{ uuid: 'U-41', internalId: 'F-41', counterpartyName: 'دلتا', counterpartyRin: '204118736' },
  ...{ netAmount: 300, vatAmount: 42, receiverAddr: 'طنطا' },
  lines: [
    {
      ...{ desc: 'زيت', code: CODE, qty: 3, sales: 300, disc: 0, net: 300 },
      ...{ taxType: 'T1', subType: 'V009', rate: 14, tax: 42, total: 342 },
    },
  ],
};

const record = async (key: string) => (await browser.stored())[key];
const manual = async (rin: string) =>
  ((await record(`quorvalen_manual_docs_${rin}`)) ?? []) as LedgerDocument[];
const queue = async () => Object.values(((await record('quorvalen_local_queue')) ?? {}) as object);
const isClosed = (page: Page, id: string) => page.locator(`#${id}`).waitFor({ state: 'hidden' });
const row = (page: Page, text: string) => page.locator('#acc-ledger-docs tbody tr', { hasText: text });

async function openLedger(): Promise<Page> {
  const page = await browser.openPage('app.html#accounting/ledger');
  await page.locator('#acc-panels > #acc-panel-ledger').waitFor();
  return page;
}
async function compose(page: Page, button = '#acc-open-manual-top-btn'): Promise<void> {
  await page.click(button);
  await page.locator('#acc-manual-drawer[open]').waitFor();
}
const save = (page: Page) => page.locator('#acc-manual-drawer [type="submit"]').click();

test('an empty company begins with a dollar invoice, whose totals agree wherever they stand', async () => {
  const page = await openLedger();
  await page.getByRole('button', { name: 'سحب هذه الفترة من البوابة' }).waitFor();
  await compose(page, '#acc-manual-add-btn');
  await save(page);
  await page.getByText('اكتب اسم العميل أو المورد.').waitFor();
  await page.keyboard.type('Gulf Build');
  await page.selectOption('#acc-man-currency', 'USD');
  await page.fill('#acc-man-fx', '48.5');
  for (const [index, [qty, price, tax]] of [
    ['3', '19.99', 'T1:V001:0'],
    ['1.5', '100', 'T1:V009:14'],
    ['1', '٢٥٠', 'T2:Tbl01:10'],
  ].entries()) {
    if (index) await page.click('#acc-man-add-line');
    await page.fill(`#acc-man-qty-${index}`, qty!);
    await page.fill(`#acc-man-unitPrice-${index}`, price!);
    await page.selectOption(`#acc-man-tax-${index}`, tax!);
  }
  // 59.97 + 150 + 21 + 250 + 25 dollars
  expect(await page.locator('#acc-man-totals-box .total dd').textContent()).toMatch(
    /24,539\.55 ج\.م.*505\.97 USD/s,
  );
  expect(await accessibilityFaults(page)).toEqual([]);
  await save(page);
  await isClosed(page, 'acc-manual-drawer');
  expect(await row(page, 'Gulf Build').locator('.total').textContent()).toBe('24,539.55');
  await row(page, 'Gulf Build').focus();
  await page.keyboard.press('Enter');
  await page.locator('#acc-inv-drawer[open]').waitFor();
  expect(await page.locator('#acc-inv-drawer .acc-sum .total').textContent()).toContain('24,539.55');
  expect(await accessibilityFaults(page)).toEqual([]);

  const stored = await manual(A);
  await page.getByRole('button', { name: 'تعديل المستند اليدوي' }).click();
  await page.locator('#acc-manual-drawer[open]').waitFor();
  await save(page);
  await isClosed(page, 'acc-manual-drawer');
  expect(await manual(A)).toEqual(stored);
  expect(await record(`quorvalen_acc_prefs_${A}`)).toMatchObject({ fxRates: { USD: 48.5 } });

  await row(page, 'Gulf Build').click();
  await page.getByRole('button', { name: 'حذف المستند' }).click();
  await isClosed(page, 'acc-inv-drawer');
  expect(await manual(A)).toEqual([]);
});

test('a document belongs to the company that it was written for, and stays written when it can’t be stored', async () => {
  const page = await openLedger();
  await compose(page);
  await page.fill('#acc-man-party-name', 'دلتا');
  await page.fill('#acc-man-unitPrice-0', '100');
  await browser.store({ quorvalen_active_acc_rin: B });
  await page.locator('#acc-company-select').evaluate((list: HTMLSelectElement, rin) => {
    list.value = rin;
    list.dispatchEvent(new Event('change'));
  }, B);
  await expect.poll(() => page.locator('#acc-sb-co-name').textContent()).toBe('Cairo Fresh');
  await page.evaluate(() => {
    const { local } = chrome.storage;
    const real = local.set;
    Object.assign(local, { set: () => Promise.reject(new Error('disk')) });
    Object.assign(globalThis, { mend: () => Object.assign(local, { set: real }) });
  });
  await save(page);
  await page.locator('#acc-man-err', { hasText: 'تعذّر الحفظ' }).waitFor();
  expect(await page.locator('#acc-man-party-name').inputValue()).toBe('دلتا');
  await page.evaluate(() => void (globalThis as unknown as { mend(): void }).mend());
  await page.locator('#acc-manual-drawer [type="submit"]').evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await isClosed(page, 'acc-manual-drawer');
  expect(await manual(A)).toMatchObject([{ counterpartyName: 'دلتا', totalAmount: 114 }]);
  expect(await manual(B)).toEqual([]);

  await compose(page);
  await page.fill('#acc-man-party-name', 'دلتا');
  await page.fill('#acc-man-unitPrice-0', '100');
  await page.click('#acc-man-save-and-sign');
  await page.locator('#acc-man-err', { hasText: 'لشركة تانية' }).waitFor();
  expect(await manual(B)).toEqual([]);
});

test('a copy is signed once, under a number that neither books nor queue have', async () => {
  await archive(A, [SOLD]);
  const page = await openLedger();
  await page.evaluate(
    (itemCode) =>
      chrome.runtime.sendMessage({
        type: 'local-quick-invoice-create',
        invoice: {
          ...{ internal_id: 'F-42', buyer_type: 'P', buyer_id: '', buyer_name: 'محمد' },
          lines: [{ description: 'زيت', itemCode, quantity: 1, unitPrice: 10 }],
        },
      }),
    CODE,
  );
  await expect.poll(queue).toHaveLength(1);
  await row(page, 'F-41').click();
  await page.getByRole('button', { name: 'نسخ كفاتورة جديدة' }).click();
  await page.locator('#acc-manual-drawer[open]').waitFor();
  expect(await page.locator('#acc-man-invno').inputValue()).toBe('F-43');
  await page.selectOption('#acc-man-pricemode', 'inclusive');
  await page.fill('#acc-man-unitPrice-0', '114');
  await page.locator('#acc-man-save-and-sign').evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await page.locator('#status-line', { hasText: 'F-43' }).waitFor();
  expect(await page.locator('body').getAttribute('data-view')).toBe('queue');
  expect(await queue()).toMatchObject([
    {},
    {
      internal_id: 'F-43',
      status: 'approved',
      document: { totalAmount: 342, receiver: { id: '204118736' } },
    },
  ]);
  expect(await manual(A)).toMatchObject([
    { internalId: 'F-43', totalAmount: 342, signingRequestedAt: expect.any(Number) },
  ]);
});

test('a refused signing is said, and the document stored once; a release from the customs is never signed', async () => {
  await archive(A, [SOLD]);
  const page = await openLedger();
  const sent = await standIn(page, {
    'local-quick-invoice-create': { ok: false, error: 'INVOICE_UNREADABLE' },
  });
  await compose(page);
  await page.locator('.acc-clones button').first().click();
  await page.locator('.qvn-clone-notice', { hasText: 'F-42' }).waitFor();
  for (const times of [1, 2]) {
    await page.click('#acc-man-save-and-sign');
    await expect.poll(sent).toHaveLength(times);
    await page.locator('#acc-man-err', { hasText: 'INVOICE_UNREADABLE' }).waitFor();
  }
  const [stored, ...others] = await manual(A);
  expect(others).toEqual([]);
  expect(stored!.signingRequestedAt).toBeUndefined();
  await page.click('#acc-man-cancel');

  await compose(page);
  await page.selectOption('#acc-man-kind', 'customs');
  await page.locator('#acc-man-save-and-sign').waitFor({ state: 'detached' });
  expect(await page.locator('#acc-man-dir').inputValue()).toBe('purchase');
});

test('an answer that was lost doubles nothing', async () => {
  await archive(A, [SOLD]);
  const page = await openLedger();
  const answer = (given: unknown) => standIn(page, { 'local-quick-invoice-create': given });
  await answer(null);
  await compose(page);
  await page.locator('.acc-clones button').first().click();
  await page.locator('.qvn-clone-notice', { hasText: 'F-42' }).waitFor();
  await page.click('#acc-man-save-and-sign');
  await page.locator('#acc-man-err', { hasText: 'معرفناش' }).waitFor();
  await page.fill('#acc-man-invno', 'F-50');
  await page.click('#acc-man-save-and-sign');
  await page.locator('#acc-man-err', { hasText: 'F-42' }).waitFor();
  await page.fill('#acc-man-invno', 'F-42');
  await answer({ ok: false, error: 'DUPLICATE_INVOICE_DIFFERENT_CONTENT' });
  await page.click('#acc-man-save-and-sign');
  await page.locator('#status-line', { hasText: 'موجودة في الطابور' }).waitFor();
  expect(await manual(A)).toMatchObject([{ internalId: 'F-42', signingRequestedAt: expect.any(Number) }]);
});

test('the ledger leaves as files with what its filters let pass; the search offers only tabs that are there', async () => {
  await archive(A, [
    SOLD,
    { uuid: 'U-42', internalId: 'F-42', status: 'cancelled', counterpartyName: '=1+1' },
  ]);
  const page = await openLedger();
  await page.selectOption('#acc-ledger-status', 'cancelled');
  await row(page, 'F-41').waitFor({ state: 'detached' });
  const [csv] = await Promise.all([page.waitForEvent('download'), page.click('#acc-ledger-docs-export')]);
  expect(csv.suggestedFilename()).toBe('quorvalen-ledger-this_year.csv');
  const lines = readFileSync(await csv.path(), 'utf8')
    .trim()
    .split('\r\n');
  expect(lines.slice(1)).toEqual([`${TODAY},sale,بوابة,invoice,F-42,'=1+1,,EGP,0,0,0,cancelled`]);
  const [xlsx] = await Promise.all([page.waitForEvent('download'), page.click('#acc-ledger-xlsx-export')]);
  expect(xlsx.suggestedFilename()).toBe(`quorvalen-ledger-${TODAY.slice(0, 4)}.xlsx`);

  await page.keyboard.press('Control+k');
  await page.locator('#qvn-cmdk-list', { hasText: 'دفتر الفواتير' }).waitFor();
  const isInRail = (tab: string) => page.locator(`#acc-tab-${tab}`).count();
  const commands = (await page.locator('#qvn-cmdk-list').textContent())!;
  for (const [tab, title] of Object.entries({ vat10: 'شيت ساب نموذج 10', annual: 'الإقرار السنوي' }))
    expect(commands.includes(title)).toBe((await isInRail(tab)) > 0);
});
