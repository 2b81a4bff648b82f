import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { filedToday } from '../../src/tax-engine/filings/filing-records';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { normalizeManualDocument } from '../../src/tax-engine/manual-document';
import { ledgerDocument } from '../fakes/ledger-document';
import { accessibilityFaults } from './accessibility';
import { archive, B, breakStorage, fileOf, openTab, startBooks } from './books';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, standIn } from './main-page';

/** The company of the token. */
const OWN = '123456789';
const CODE = 'EG-310000001-1001';
const TODAY = new Date().toISOString().slice(0, 10);
let browser: TestBrowser;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  // This device keeps the owner's invoices.
  const account = { ...LINKED.quorvalen_account, company_id: '12', is_seller: false };
  await startBooks(browser, { quorvalen_account: account }, OWN);
  await browser.killWorker();
});

const store = (docs: Partial<LedgerDocument>[]) =>
  archive(
    browser,
    OWN,
    docs.map((doc) => ledgerDocument({ dateIssued: TODAY, ...doc })),
  );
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

const openLedger = () => openTab(browser, 'ledger');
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
  for (const [type, tax] of [
    ['8', 'T1:V001:0'],
    ['', 'T1:V009:14'],
  ]) {
    await page.selectOption('#acc-man-sap-doctyp', type!);
    expect(await page.locator('#acc-man-tax-0').inputValue()).toBe(tax);
  }
  await page.selectOption('#acc-man-currency', 'USD');
  await page.fill('#acc-man-fx', '48.5');
  for (const [index, [qty, price, tax]] of [
    ['3', '19.99', 'T1:V001:0'],
    ['1.5', '100', 'T1:V009:14'],
    ['1', '٢٥٠', 'T2:Tbl01:10'],
  ].entries()) {
    if (index) await page.click('#acc-man-add-line');
    // What is sold beside an export is one, until its owner says otherwise.
    if (index) expect(await page.locator(`#acc-man-tax-${index}`).inputValue()).toBe('T1:V001:0');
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

  const stored = await manual(OWN);
  await page.getByRole('button', { name: 'تعديل المستند اليدوي' }).click();
  await page.locator('#acc-manual-drawer[open]').waitFor();
  await save(page);
  await isClosed(page, 'acc-manual-drawer');
  expect(await manual(OWN)).toEqual(stored);
  expect(await record(`quorvalen_acc_prefs_${OWN}`)).toMatchObject({ fxRates: { USD: 48.5 } });

  await row(page, 'Gulf Build').click();
  await page.getByRole('button', { name: 'حذف المستند' }).click();
  await isClosed(page, 'acc-inv-drawer');
  expect(await manual(OWN)).toEqual([]);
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
  await expect.poll(() => page.locator('#acc-sb-co-name').textContent()).toBe('Cairo Fresh Markets');
  const mend = await breakStorage(page, 'set');
  await save(page);
  await page.locator('#acc-man-err', { hasText: 'تعذّر الحفظ' }).waitFor();
  expect(await page.locator('#acc-man-party-name').inputValue()).toBe('دلتا');
  await mend();
  await page.locator('#acc-manual-drawer [type="submit"]').evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await page.locator('#status-line', { hasText: 'دفاتر «شركة النيل للأغذية»' }).waitFor();
  await isClosed(page, 'acc-manual-drawer');
  expect(await manual(OWN)).toMatchObject([{ counterpartyName: 'دلتا', totalAmount: 114 }]);
  expect(await manual(B)).toEqual([]);

  await compose(page);
  await page.fill('#acc-man-party-name', 'دلتا');
  await page.fill('#acc-man-party-rin', '204118736');
  await page.fill('#acc-man-unitPrice-0', '100');
  await page.fill('#acc-man-party-rin', '204118736');
  await page.click('#acc-man-save-and-sign');
  // The token is the other company's: the sale waits in the queue for its own.
  await page.locator('#queue-body > tr', { hasText: `Cairo Fresh Markets` }).waitFor();
  expect(await queue()).toMatchObject([{ document: { issuer: { id: B } } }]);
});

test('a known customer brings his number once, also when its field is pressed to type it', async () => {
  await store([SOLD]);
  const page = await openLedger();
  await compose(page);
  await page.keyboard.type('دلتا');
  await page.click('#acc-man-party-rin');
  expect(await page.locator('#acc-man-party-rin').inputValue()).toBe('204118736');
  await page.keyboard.type('204118736');
  expect(await page.locator('#acc-man-party-rin').inputValue()).toBe('204118736');
});

test('a copy is signed once, under a number that neither books nor queue have', async () => {
  await store([SOLD]);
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
  // The portal's prices have up to five decimals.
  await page.fill('#acc-man-unitPrice-0', '114.00000');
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
  expect(await manual(OWN)).toMatchObject([
    { internalId: 'F-43', totalAmount: 342, signingRequestedAt: expect.any(Number) },
  ]);
});

test('a sale that left a moment ago is credited from the books, which have yet to read it on the portal', async () => {
  const page = await openLedger();
  await compose(page);
  await page.fill('#acc-man-party-name', 'دلتا');
  await page.fill('#acc-man-party-rin', '204118736');
  await page.fill('#acc-man-unitPrice-0', '100');
  await page.click('#acc-man-save-and-sign');
  await page.locator('#status-line', { hasText: 'مستنياك في الطابور' }).waitFor();
  const [[id, sent]] = Object.entries((await record('quorvalen_q_items')) as object) as [[string, object]];
  await browser.store({ quorvalen_q_items: { [id]: { ...sent, status: 'valid', eta_uuid: 'U-9' } } });

  await page.click('#nav-accounting');
  const list = page.locator('#acc-man-prev');
  for (const kind of ['invoice', 'credit']) {
    await compose(page);
    // Whoever finds his invoice chosen already can't choose it.
    expect(await list.inputValue()).toBe('');
    if (kind === 'credit') await page.fill('#acc-man-party-name', 'نور');
    await page.selectOption('#acc-man-kind', kind);
    await list.selectOption({ index: 1 });
    await page.locator('.qvn-clone-notice').waitFor();
    if (kind === 'invoice') await page.click('#acc-man-cancel');
  }
  await page.click('#acc-man-save-and-sign');
  await expect.poll(queue).toMatchObject([{}, { document: { documentType: 'c', references: ['U-9'] } }]);
  // What was half written before the form was made a note is still there.
  await page.click('#nav-accounting');
  await compose(page);
  await page.getByRole('button', { name: 'ارجع له' }).click();
  const written = () =>
    Promise.all(['party-name', 'notes'].map((field) => page.locator(`#acc-man-${field}`).inputValue()));
  expect(await written()).toEqual(['نور', '']);
  // Once a note has its invoice, it is left like any other document.
  await page.selectOption('#acc-man-kind', 'credit');
  for (const index of [1, 2]) {
    await list.selectOption({ index });
    await expect.poll(written).toEqual(['دلتا', '']);
    await page.fill('#acc-man-notes', String(index));
  }
  await page.getByRole('button', { name: 'ارجع له' }).click();
  expect(await written()).toEqual(['دلتا', '1']);
});

test('a cancelled sale of a shop that is copied from the books is offered no second copy in the queue', async () => {
  await store([{ ...SOLD, status: 'cancelled' }]);
  const sale = {
    ...{ id: 'woo:41', internal_id: 'F-41', company_id: '12', source: 'woo', uuid: 'U-41' },
    ...{ status: 'cancelled', awaits_copy: true, problems: [], warnings: [], document: {} },
  };
  const items = { [sale.id]: sale };
  await browser.store({ quorvalen_local_queue: items, quorvalen_q_items: items });
  await browser.killWorker();
  const page = await openLedger();
  await row(page, 'F-41').click();
  await page.getByRole('button', { name: 'نسخ كفاتورة جديدة' }).click();
  await page.locator('#acc-manual-drawer[open]').waitFor();
  await page.click('#acc-man-save-and-sign');
  const question = page.getByLabel('بدل الفاتورة الأصلية؟');
  await expect.poll(() => question.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(await accessibilityFaults(page)).toEqual([]);
  await browser.screenshot(page, 'books-copy-question');
  expect(await queue()).toHaveLength(1);
  await question.selectOption('yes');
  await page.click('#acc-man-save-and-sign');
  const sold = async () => ((await record('quorvalen_local_queue')) as typeof items)[sale.id];
  await expect.poll(sold).toHaveProperty('followed_by');
  expect(await sold()).not.toHaveProperty('awaits_copy');
});

test('a sale that was refused in the queue is asked about where it stands in the books', async () => {
  const page = await openLedger();
  for (const number of ['F-1', 'F-2']) {
    await page.click('#nav-accounting');
    await compose(page);
    await page.fill('#acc-man-party-name', 'محمد');
    await page.fill('#acc-man-invno', number);
    await page.fill('#acc-man-unitPrice-0', '100');
    await page.click('#acc-man-save-and-sign');
    if (number === 'F-1') {
      // Whoever is new and has no number may be a company.
      await page.getByText('«محمد» من غير رقم ضريبي').waitFor();
      await page.click('#acc-man-save-and-sign');
    }
    await page.locator('#status-line', { hasText: number }).waitFor();
  }
  await page.click('#nav-accounting');
  await row(page, 'F-1').getByText('صالح').waitFor();
  const ids = (await manual(OWN)).map(({ queueItem }) => queueItem);
  await page.evaluate((refused) => chrome.runtime.sendMessage({ type: 'q-reject', ids: refused }), ids);
  await page.click('#acc-tab-overview');
  await page.locator('#acc-recon-list button', { hasText: 'رفضتها في طابور الفواتير' }).click();

  await row(page, 'F-1').getByText('مرفوضة في الطابور').waitFor();
  await row(page, 'F-1').click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByRole('button', { name: 'أيوه، يفضل في الدفاتر' }).click();
  await row(page, 'F-1').waitFor({ state: 'detached' });
  await row(page, 'F-2').click();
  await page.getByRole('button', { name: 'لأ، احذفه' }).click();
  await row(page, 'F-2').waitFor({ state: 'detached' });
  await page.selectOption('#acc-ledger-status', 'all');
  await row(page, 'F-1').getByText('صالح').waitFor();
  const [kept, ...others] = await manual(OWN);
  expect([kept!.internalId, others.length]).toEqual(['F-1', 0]);
  // Another buyer's invoice may get its number.
  expect(kept).not.toHaveProperty('signingRequestedAt');
});

test('a refused signing is said, and the document stored once; a release from the customs is never signed', async () => {
  await store([SOLD]);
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
  const [stored, ...others] = await manual(OWN);
  expect(others).toEqual([]);
  expect(stored!.signingRequestedAt).toBeUndefined();
  await page.click('#acc-man-cancel');

  await compose(page);
  await page.selectOption('#acc-man-kind', 'customs');
  await page.locator('#acc-man-save-and-sign').waitFor({ state: 'detached' });
  expect(await page.locator('#acc-man-dir').inputValue()).toBe('purchase');
  await page.click('#acc-man-cancel');

  // The account server's queue takes no invoice from here.
  await browser.store({ quorvalen_account: LINKED.quorvalen_account });
  await compose(page);
  expect(await page.locator('#acc-man-save-and-sign').count()).toBe(0);
});

test('whoever writes a document into a month that he has declared is told', async () => {
  await browser.store({ [`quorvalen_filings_${OWN}`]: { 'vat10:2026-03': filedToday() } });
  const page = await openLedger();
  for (const [number, date, isTold] of [
    ['F-3', '2026-03-30', true],
    ['F-4', '2026-04-01', false],
  ] as const) {
    await compose(page);
    await page.fill('#acc-man-party-name', 'محمد');
    await page.fill('#acc-man-invno', number);
    await page.fill('#acc-man-date', date);
    await page.fill('#acc-man-unitPrice-0', '100');
    await save(page);
    await page.locator('#status-line', { hasText: number }).waitFor();
    expect((await page.locator('#status-line').textContent())!.includes('اتقدّم')).toBe(isTold);
  }
});

test('a sale that was kept in the books goes to signing later, under its own number and once', async () => {
  const draft = { id: 'man-1', internalId: 'F-1', counterpartyName: 'محمد', dateIssued: '2026-03-30' };
  const doc = normalizeManualDocument({ ...draft, lines: [{ unitPrice: 1000 }] });
  await browser.store({
    [`quorvalen_manual_docs_${OWN}`]: [doc],
    [`quorvalen_filings_${OWN}`]: { 'vat10:2026-03': filedToday() },
  });
  const page = await openLedger();
  const edit = async () => {
    await row(page, 'F-1').click();
    await page.getByRole('button', { name: 'تعديل المستند اليدوي' }).click();
    await page.locator('#acc-manual-drawer[open]').waitFor();
  };
  await edit();
  await page.fill('#acc-man-date', TODAY);
  await page.click('#acc-man-save-and-sign');
  await page.locator('#acc-man-err', { hasText: 'اللي اتقدّم' }).waitFor();
  expect(await manual(OWN)).toMatchObject([{ monthKey: '2026-03' }]);
  await page.click('#acc-man-save-and-sign');
  await page.getByText('«محمد» من غير رقم ضريبي').waitFor();
  await page.click('#acc-man-save-and-sign');
  await page.locator('#status-line', { hasText: 'F-1' }).waitFor();
  expect(await queue()).toMatchObject([{ internal_id: 'F-1' }]);
  expect(await manual(OWN)).toMatchObject([{ id: 'man-1', signingRequestedAt: expect.any(Number) }]);
  await page.click('#nav-accounting');
  await edit();
  expect(await page.locator('#acc-man-save-and-sign').count()).toBe(0);
});

test('a written sale that the portal may have is not signed before its owner says that they are two', async () => {
  const sale = { counterpartyName: 'محمد', dateIssued: TODAY };
  const doc = normalizeManualDocument({ ...sale, id: 'man-1', internalId: 'F-1', unitPrice: 1000 });
  await browser.store({ [`quorvalen_manual_docs_${OWN}`]: [doc] });
  await archive(browser, OWN, [
    ledgerDocument({ ...sale, uuid: 'P-1', internalId: 'S-1', netAmount: 1000, vatAmount: 140 }),
  ]);
  const page = await openLedger();
  const sign = async () => {
    await row(page, 'F-1').click();
    await page.getByRole('button', { name: 'تعديل المستند اليدوي' }).click();
    await page.locator('#acc-manual-drawer[open]').waitFor();
    await page.click('#acc-man-save-and-sign');
  };
  await sign();
  await page.locator('#acc-man-err', { hasText: 'شبه المستند ده موجود على البوابة' }).waitFor();
  expect(await queue()).toEqual([]);
  await page.click('#acc-man-cancel');
  await page.getByRole('button', { name: 'دول مستندين' }).click();
  await page.getByRole('button', { name: 'هما نفس المستند' }).waitFor();
  await sign();
  await page.locator('#status-line', { hasText: 'F-1' }).waitFor();
  expect(await queue()).toMatchObject([{ internal_id: 'F-1' }]);
});

test('of two pages with one document, the later says what the other has changed before it writes over it', async () => {
  const draft = { id: 'man-1', internalId: 'INV-1', counterpartyName: 'دلتا', dateIssued: TODAY };
  const doc = normalizeManualDocument({ ...draft, lines: [{ unitPrice: 100 }] });
  await browser.store({ [`quorvalen_manual_docs_${OWN}`]: [doc] });
  const pages = [await openLedger(), await openLedger()] as const;
  for (const [index, page] of pages.entries()) {
    await page.bringToFront();
    await row(page, 'INV-1').click();
    await page.getByRole('button', { name: 'تعديل المستند اليدوي' }).click();
    await page.fill('#acc-man-unitPrice-0', String(index + 2));
  }
  const [first, second] = pages;
  await save(second);
  await isClosed(second, 'acc-manual-drawer');
  await first.bringToFront();
  await save(first);
  await first.locator('#acc-man-err', { hasText: 'من صفحة تانية' }).waitFor();
  expect(await manual(OWN)).toMatchObject([{ netAmount: 3 }]);
  await save(first);
  await isClosed(first, 'acc-manual-drawer');
  expect(await manual(OWN)).toMatchObject([{ netAmount: 2 }]);
});

test('an answer that was lost doubles nothing', async () => {
  await store([SOLD]);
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
  expect(await manual(OWN)).toMatchObject([{ internalId: 'F-42', signingRequestedAt: expect.any(Number) }]);
});

test('the ledger leaves as files with what its filters let pass; the search offers only tabs that are there', async () => {
  await store([SOLD, { uuid: 'U-42', internalId: 'F-42', status: 'cancelled', counterpartyName: '=1+1' }]);
  const page = await openLedger();
  await page.selectOption('#acc-ledger-status', 'cancelled');
  await row(page, 'F-41').waitFor({ state: 'detached' });
  const csv = await fileOf(page, '#acc-ledger-docs-export');
  expect(csv.name).toBe('quorvalen-ledger-this_year.csv');
  expect(csv.text.trim().split('\r\n').slice(1)).toEqual([
    `${TODAY},sale,بوابة,invoice,F-42,'=1+1,,EGP,0,0,0,cancelled`,
  ]);
  const xlsx = await fileOf(page, '#acc-ledger-xlsx-export');
  expect(xlsx.name).toBe(`quorvalen-ledger-${TODAY.slice(0, 4)}.xlsx`);

  await page.keyboard.press('Control+k');
  await page.locator('#qvn-cmdk-list', { hasText: 'دفتر الفواتير' }).waitFor();
  const isInRail = (tab: string) => page.locator(`#acc-tab-${tab}`).count();
  const commands = (await page.locator('#qvn-cmdk-list').textContent())!;
  for (const [tab, title] of Object.entries({ vat10: 'شيت ساب نموذج 10', annual: 'الإقرار السنوي' }))
    expect(commands.includes(title)).toBe((await isInRail(tab)) > 0);

  // An invoice that isn't in the queue is looked for in the books.
  await page.locator('#qvn-cmdk-input').fill('F-41');
  await page.keyboard.press('Enter');
  await row(page, 'F-41').waitFor();
  expect(await page.locator('#acc-ledger-q').inputValue()).toBe('F-41');
});

test('a list that is cut says so', async () => {
  await store(Array.from({ length: 201 }, (_, index) => ({ uuid: `U-${index}` })));
  const page = await openLedger();
  await page.getByText('المعروض أول 200 من 201').waitFor();
});
