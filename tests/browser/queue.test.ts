import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { QueueItem } from '../../src/queue/records';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, runElsewhere, standIn, startAfresh } from './main-page';
import { FAILED, invoices, NEW, UNMAPPED, VALID, WRONG_BUYER } from './queue-invoices';

const WAITING_FOR_PIN = { phase: 'waiting_pin', issuer: { name: 'شركة النيل', branch: '0' } };

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(() => startAfresh(browser, { ...LINKED, ...runElsewhere() }));

async function openQueue(records: Record<string, unknown>): Promise<Page> {
  await browser.store(records);
  const page = await browser.openPage('app.html');
  await page.locator('#queue-card').waitFor();
  return page;
}

async function chooseInMenu(page: Page, invoice: string, action: string): Promise<void> {
  await page.getByLabel(`إجراءات الفاتورة ${invoice}`).click();
  await page.locator('.menu:popover-open').getByText(action, { exact: true }).click();
}

/** Runs in the page: how long it takes from an empty table to all rows. */
function timeOfDrawing(): number {
  const press = (key: string) => {
    document.querySelector<HTMLElement>(`#q-filters [data-key="${key}"]`)?.click();
    return document.body.offsetHeight;
  };
  press('failed');
  const start = performance.now();
  press('all');
  return performance.now() - start;
}

test('of 250 invoices 200 are drawn at once; "all new" takes the older ones too', async () => {
  const page = await openQueue({ quorvalen_q_items: invoices(250, [NEW, VALID]) });
  expect(await page.locator('#queue-body > tr').count()).toBe(200);
  expect(await page.locator('#queue-count').textContent()).toBe('جديدة: 125 من 250');
  expect(await page.locator('#queue-newest').textContent()).toBe('أحدث 200 من 250');

  // Asked again while the machine is busy with other tests.
  await expect.poll(() => page.evaluate(timeOfDrawing)).toBeLessThan(300);

  const sent = await standIn(page, { 'q-approve': { ok: true, done: 125, results: [] } });
  await page.locator('#q-all').click();
  await page.getByRole('button', { name: 'اعتماد المختار (125)' }).click();
  expect(await sent()).toMatchObject([{ type: 'q-approve', ids: { length: 125 } }]);
});

test('a press says that all still waits only where it has nothing tried at once', async () => {
  await browser.openPortal();
  const [item] = Object.values(invoices(1, [NEW]));
  const page = await openQueue({ quorvalen_q_items: { [item!.id]: { ...item, status: 'approved' } } });
  for (const [code, told] of [
    ['SENT_ELSEWHERE', 'لسه مستنية'],
    ['NOT_PREPARED', ''],
  ]) {
    await browser.store({ quorvalen_q_skipped: { [item!.id]: { code, at: Date.now() } } });
    await page.reload();
    await standIn(page, { 'run-now': { ok: true } });
    await page.locator('#run-now').click();
    const said = page.locator('#run-pin-ok');
    if (told) await said.getByText(told).waitFor();
    else expect(await said.textContent()).toBe('');
  }
});

test('the filter is remembered; an invoice that moved on is no longer approved', async () => {
  const items = invoices(4, [NEW, FAILED]);
  const page = await openQueue({ quorvalen_q_items: items });
  const sent = await standIn(page, {
    'q-reject': { ok: false, error: 'SERVER_UNREACHABLE' },
    'q-approve': { ok: true, done: 2, results: [] },
  });
  await page.locator('#q-all').click();
  const [first, , third] = Object.values(items);
  await browser.store({ quorvalen_q_items: { ...items, [first!.id]: { ...first, status: 'signing' } } });
  await page.getByRole('button', { name: 'اعتماد المختار (1)' }).waitFor();
  // It failed: whoever ticked it as new did not ask for it to be tried again.
  const failed = { ...first, status: 'failed', error_text: 'SENT_RENUMBERED: 5' };
  await browser.store({ quorvalen_q_items: { ...items, [first!.id]: failed } });
  await page.locator('#q-filters [data-key="failed"] bdi', { hasText: '3' }).waitFor();
  await page.locator('#q-reject').click();
  await page.locator('#queue-msg', { hasText: 'مقدرناش ننفّذ الطلب دلوقتي.' }).waitFor();
  expect(await sent()).toEqual([{ type: 'q-reject', ids: [third!.id] }]);
  // One of the three may be on the portal under another number.
  await page.getByRole('button', { name: 'جرّب تاني للكل' }).click();
  await expect.poll(sent).toMatchObject([{}, { type: 'q-approve', ids: { length: 2 } }]);

  await page.locator('#q-filters [data-key="failed"]').click();
  await expect.poll(() => browser.stored()).toHaveProperty('quorvalen_q_filter', 'failed');
  await page.reload();
  await page.getByText('البوابة رفضت شكل البيانات').first().waitFor();
  expect(await page.locator('#queue-body > tr').count()).toBe(3);
});

const LINE = {
  description: 'زيتون',
  itemCode: 'EG-123456789-1001',
  unitType: 'KGM',
  quantity: 2.5,
  unitValue: { currencySold: 'EGP', amountEGP: 99.99999 },
  discount: { rate: 0, amount: 12.5 },
  taxableItems: [{ taxType: 'T1', subType: 'V009', rate: 10, amount: 23.75 }],
};
const withDocument = (line: object): Partial<QueueItem> => ({
  ...NEW,
  document: { receiver: { type: 'B', id: '123456789', name: 'دلتا' }, invoiceLines: [line as never] },
});

test('a corrected buyer name leaves discount, unit and tax of the invoice alone', async () => {
  const items = invoices(1, [withDocument(LINE)]);
  const page = await openQueue({ quorvalen_q_items: items });
  const sent = await standIn(page, {
    'local-invoice-edit': { ok: false, error: 'CANNOT_EDIT_AFTER_SUBMIT' },
  });
  await chooseInMenu(page, 'INV-2026-0001', 'تعديل');
  expect(await accessibilityFaults(page)).toEqual([]);
  await browser.screenshot(page, 'queue-edit');
  await page.getByLabel('اسم العميل').fill('الدلتا للتجارة');
  // A comma could mean 1.5 or 15: the form waits for a clear figure, in whichever digits.
  await page.getByLabel('الكمية').fill('1,5');
  await page.keyboard.press('Enter');
  expect(await sent()).toEqual([]);
  await page.getByLabel('الكمية').fill('٢٫٥');
  await page.keyboard.press('Enter');
  await page.getByText('التعديل ماتحفظش: المستند اتبعت').waitFor();
  expect(await sent()).toMatchObject([
    {
      id: Object.keys(items)[0],
      patch: {
        buyer_name: 'الدلتا للتجارة',
        buyer_id: '123456789',
        wht_rate: 0,
        lines: [
          {
            quantity: 2.5,
            unitPrice: 99.99999,
            unitType: 'KGM',
            discount: { amount: 12.5 },
            taxType: 'T1',
            subType: 'V009',
            taxRate: 10,
          },
        ],
      },
    },
  ]);
});

test('another buyer has an address of his own; a foreigner’s country is asked for, and his invoice is an export', async () => {
  const usual = { ...LINE, taxableItems: [{ taxType: 'T1', subType: 'V009', rate: 14, amount: 33.25 }] };
  const { document } = withDocument(usual);
  const receiver = { ...document?.receiver, address: { country: 'EG', regionCity: 'طنطا' } };
  const written = { ...NEW, document: { ...document, receiver }, source: 'manual' };
  const page = await openQueue({ quorvalen_q_items: invoices(1, [written]) });
  const sent = await standIn(page, { 'local-invoice-edit': { ok: false, error: 'ITEM_NOT_FOUND' } });
  await chooseInMenu(page, 'INV-2026-0001', 'تعديل');
  const address = page.getByLabel('عنوان العميل');
  // So a longer one may begin.
  for (const typed of ['القاهرة - مصر', 'طنطا']) {
    await address.fill(typed);
    expect(await address.inputValue()).toBe(typed);
  }
  await page.getByLabel('اسم العميل').fill('المدى');
  expect(await address.inputValue()).toBe('طنطا');
  await page.getByLabel('الرقم الضريبي').fill('555666777');
  expect(await address.inputValue()).toBe('القاهرة - مصر');
  const country = page.locator('#inv-edit-bcountry');
  expect(await country.isVisible()).toBe(false);
  await page.getByLabel('نوع العميل').selectOption('F');
  expect(await page.locator('#inv-edit-total').textContent()).toContain('237.50');
  await page.getByLabel('اسم العميل').press('Enter');
  await page.locator('#inv-edit-bcountry:focus').waitFor();
  expect(await sent()).toEqual([]);
  expect(await accessibilityFaults(page)).toEqual([]);
  await country.selectOption('DE');
  await page.getByLabel('اسم العميل').press('Enter');
  await page.getByText('التعديل ماتحفظش').waitFor();
  expect(await sent()).toMatchObject([
    {
      patch: {
        buyer_type: 'F',
        buyer_country: 'DE',
        buyer_address: 'خارج مصر',
        lines: [{ subType: 'V001', taxRate: 0 }],
      },
    },
  ]);
});

test('an invoice whose source changed it after it was ticked is not approved unseen', async () => {
  const items = invoices(3, [NEW]);
  const page = await openQueue({ quorvalen_q_items: items });
  await page.locator('#q-all').click();
  const [first, second] = Object.values(items);
  const changed = { [first!.id]: { ...first, total: 99_000 }, [second!.id]: { ...second, problems: [] } };
  await browser.store({ quorvalen_q_items: { ...items, ...changed } });
  await page.getByRole('button', { name: 'اعتماد المختار (2)' }).waitFor();
  expect(await page.locator('#queue-body input:checked').count()).toBe(2);
});

test('an invoice that changed behind the open dialog is not set back to what it was', async () => {
  const page = await openQueue({ quorvalen_q_items: invoices(1, [withDocument({ ...LINE, itemCode: '' })]) });
  const sent = await standIn(page, { 'local-invoice-edit': { ok: true } });
  await chooseInMenu(page, 'INV-2026-0001', 'تعديل');
  await page.getByLabel('اسم العميل').fill('الدلتا للتجارة');
  await browser.store({ quorvalen_q_items: invoices(1, [withDocument(LINE)]) });
  await page.keyboard.press('Enter');
  await page.getByText('الفاتورة اتغيرت من ساعة ما فتحتها.').waitFor();
  expect(await sent()).toEqual([]);

  await page.keyboard.press('Escape');
  await chooseInMenu(page, 'INV-2026-0001', 'تعديل');
  await page.getByText('حفظ التعديلات على الفاتورة').click();
  await page.locator('#inv-edit-modal').waitFor({ state: 'hidden' });
  expect(await sent()).toMatchObject([{ patch: { lines: [{ itemCode: LINE.itemCode }] } }]);
});

test('why the portal refused an invoice stands at its field; a saved repair says what sends it again', async () => {
  const answer = { details: [{ message: 'Unknown item code', propertyPath: 'invoiceLines[0].itemCode' }] };
  const refused = { status: 'failed', error_text: `PORTAL_VALIDATION: ${JSON.stringify(answer)}` } as const;
  const page = await openQueue({ quorvalen_q_items: invoices(1, [{ ...withDocument(LINE), ...refused }]) });
  await standIn(page, { 'local-invoice-edit': { ok: true } });
  await chooseInMenu(page, 'INV-2026-0001', 'التفاصيل');
  await page.locator('.portal-reasons').getByText('Unknown item code').waitFor();
  await page.getByRole('button', { name: 'صلّحها' }).click();
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('inv-edit-code-0');
  expect(await page.locator('#inv-edit-code-0-why').textContent()).toBe('Unknown item code');
  await page.getByText('حفظ التعديلات على الفاتورة').click();
  await page.locator('#queue-msg', { hasText: 'اضغط «جرّب تاني»' }).waitFor();
});

test('a written invoice whose number another one has is copied under a free one by one press', async () => {
  const taken = { status: 'failed', source: 'manual', error_text: 'NUMBER_TAKEN: ' } as const;
  const { quorvalen_account } = LINKED;
  const page = await openQueue({
    quorvalen_account: { ...quorvalen_account, local_first: true },
    quorvalen_q_items: invoices(1, [{ ...withDocument(LINE), ...taken }]),
  });
  await page.getByRole('button', { name: 'انسخها برقم جديد' }).click();
  await page.locator('#quick-invoice dialog[open]').waitFor();
  await expect.poll(() => page.locator('#qvn-qi-invno').inputValue()).toBe('INV-2026-0002');
});

test('a late answer leaves alone what the owner corrects by then', async () => {
  const page = await openQueue({ quorvalen_q_items: invoices(2, [withDocument(LINE)]) });
  const answered = { 'local-invoice-edit': { ok: false, error: 'ITEM_NOT_FOUND' } };
  await standIn(page, answered, 1000);
  await chooseInMenu(page, 'INV-2026-0001', 'تعديل');
  await page.getByText('حفظ التعديلات على الفاتورة').click();
  await page.keyboard.press('Escape');
  await chooseInMenu(page, 'INV-2026-0002', 'تعديل');
  await page.locator('#status-line', { hasText: 'مبقتش في الطابور' }).waitFor();
  expect(await page.locator('#inv-edit-title').textContent()).toContain('INV-2026-0002');
  expect(await page.locator('#inv-edit-modal').isVisible()).toBe(true);
  expect(await page.locator('#inv-edit-err').textContent()).toBe('');
});

test('a run that lacks the point of sale leads to its field', async () => {
  const page = await openQueue({ quorvalen_q_items: invoices(1, [{ status: 'approved' }]) });
  await browser.store({
    quorvalen_run: { phase: 'blocked', code: 'POS_NOT_CONFIGURED', text: 'سجّل السيريال' },
  });
  await page.locator('#run-card').getByRole('button', { name: 'اكتب السيريال' }).click();
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('cx-pos-serial');
});

test('a run that waits for the PIN gets the focus once; later news leave the owner where he works', async () => {
  const items = invoices(60, [VALID]);
  const page = await openQueue({ quorvalen_q_items: items });
  await browser.store({ quorvalen_run: WAITING_FOR_PIN });
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('run-pin-input');

  await chooseInMenu(page, 'INV-2026-0020', 'إلغاء على البوابة');
  const reason = page.getByPlaceholder('سبب الإلغاء (اختياري)');
  await reason.fill('مكررة');
  await reason.press('Home');
  const before = await reason.boundingBox();
  const [newest] = Object.values(invoices(61, [NEW]));
  await browser.store({
    quorvalen_q_items: { ...items, [newest!.id]: newest },
    quorvalen_run: { ...WAITING_FOR_PIN, text: 'لسه مستنيين الرقم السري.' },
  });
  await page.getByText('INV-2026-0061').waitFor();
  await page.keyboard.type('فاتورة ');
  expect(await reason.inputValue()).toBe('فاتورة مكررة');
  expect((await reason.boundingBox())?.y).toBeCloseTo(before!.y, 0);
});

test('the PIN typed in the run card reaches the worker and is confirmed', async () => {
  const page = await openQueue({ quorvalen_run: WAITING_FOR_PIN });
  await page.locator('#run-pin-input:focus').waitFor();
  await page.keyboard.type('12345678');
  await page.keyboard.press('Enter');
  await page.locator('#run-pin-ok', { hasText: 'اتحفظ الرقم السري ✓ — بنكمّل الإدخال دلوقتي' }).waitFor();
  const armed = await (await browser.worker()).evaluate(() => chrome.storage.session.get());
  expect(armed).toMatchObject({ quorvalen_armed_pin: { pin: '12345678', forRun: true } });
});

test('the portal’s call for the PIN leads back to the queue', async () => {
  const page = await openQueue({ quorvalen_q_items: invoices(1, [NEW]), quorvalen_run: WAITING_FOR_PIN });
  await page.locator('#nav-backup').click();
  await browser.store({ quorvalen_focus_pin_at: Date.now() });
  await page.locator('#run-pin-input:focus').waitFor();
});

test('cancelling on the portal takes two presses, and the portal’s word counts', async () => {
  const items = invoices(1, [VALID]);
  const page = await openQueue({ quorvalen_q_items: items });
  const sent = await standIn(page, {
    'q-cancel': { ok: false, error: 'FENCE_CANCEL_REJECTED', portalCancelled: true },
  });
  await chooseInMenu(page, 'INV-2026-0001', 'إلغاء على البوابة');
  await page.locator('form.cancel', { hasText: 'INV-2026-0001' }).waitFor();
  await page.keyboard.press('Escape');
  await page.locator('form.cancel').waitFor({ state: 'detached' });
  await chooseInMenu(page, 'INV-2026-0001', 'إلغاء على البوابة');
  expect(await sent()).toEqual([]);
  await page.keyboard.type('العميل رجّع البضاعة');
  await page.getByRole('button', { name: 'تأكيد الإلغاء' }).click();
  await page.locator('#status-line', { hasText: 'اتلغت الفاتورة على البوابة.' }).waitFor();
  const [id] = Object.keys(items);
  const reason = 'العميل رجّع البضاعة';
  expect(await sent()).toEqual([{ type: 'q-cancel', id, uuid: 'PORTAL-UUID', confirmed: true, reason }]);
});

test('new items are registered as the owner classified them, without those that he left out', async () => {
  const invoiceLines = ['كابل شبكة', 'شاي', 'سكر'].map((description) => ({ description, quantity: 1 }));
  const page = await openQueue({
    quorvalen_q_items: invoices(1, [{ ...UNMAPPED, document: { invoiceLines } as never }]),
  });
  const sent = await standIn(page, {
    'portal-code-register': { ok: true, submitted: [{}] },
    'local-item-code-op': { ok: false, error: 'LOCAL_QUEUE_UNAVAILABLE' },
  });
  await page.locator('#unmapped-auto-register').click();
  const review = page.locator('#unmapped-auto-review');
  const tick = (name: string) => review.getByRole('checkbox', { name });
  expect(await Promise.all(['كابل', 'شاي', 'سكر'].map((name) => tick(name).isChecked()))).toEqual([
    false,
    true,
    true,
  ]);
  await tick('سكر').uncheck();
  await review.getByRole('button', { name: 'غيّر تصنيف كابل شبكة' }).click();
  await page.keyboard.type('10005754');
  expect(await accessibilityFaults(page)).toEqual([]);
  await review.getByRole('button', { name: 'GPC 10005754' }).click();
  await page.locator('#unmapped-auto-send').click();
  await page.getByText('(LOCAL_QUEUE_UNAVAILABLE)').waitFor();
  expect(await sent()).toMatchObject([
    { items: [{ name_ar: 'كابل شبكة', parentCode: '10005754' }, { name_ar: 'شاي' }] },
    { op: 'hold', code: '' },
  ]);
});

test('an item code that could not be chosen says so', async () => {
  const page = await openQueue({
    quorvalen_q_items: invoices(1, [NEW]),
    quorvalen_item_codes: { state: 'no_match', choices: [{ code: 'EG-123456789-1' }] },
  });
  await standIn(page, { 'item-code-choose': { ok: false, error: 'SERVER_UNREACHABLE' } });
  await page.getByRole('button', { name: 'استخدم ده' }).click();
  await page.locator('#status-line', { hasText: 'SERVER_UNREACHABLE' }).waitFor();
});

test('whoever tries failed invoices again by keyboard stays at the same invoice', async () => {
  const items = invoices(3, [FAILED]);
  const page = await openQueue({ quorvalen_q_items: items });
  await standIn(page, { 'q-approve': { ok: true, done: 1, results: [] } }, 500);
  const [, second] = Object.values(items);
  await page.getByRole('button', { name: 'جرّب تاني', exact: true }).nth(1).focus();
  await page.keyboard.press('Enter');
  await browser.store({ quorvalen_q_items: { ...items, [second!.id]: { ...second, status: 'approved' } } });
  await page.getByLabel(`إجراءات الفاتورة ${second!.internal_id}`).and(page.locator(':focus')).waitFor();
});

test('an open menu stays at its invoice when new ones arrive above', async () => {
  const items = invoices(5, [VALID]);
  const page = await openQueue({ quorvalen_q_items: items });
  const trigger = page.getByLabel('إجراءات الفاتورة INV-2026-0003');
  const distance = async () =>
    (await page.locator('.menu:popover-open').boundingBox())!.y - (await trigger.boundingBox())!.y;
  await trigger.click();
  const before = await distance();
  await browser.store({ quorvalen_q_items: { ...invoices(7, [NEW]), ...items } });
  await page.getByText('INV-2026-0007').waitFor();
  await expect.poll(distance).toBe(before);
});

test('what others write is text, never markup', async () => {
  const buyer_name = '<img src=x onerror=alert(1)>';
  const page = await openQueue({ quorvalen_q_items: invoices(1, [{ ...NEW, buyer_name }]) });
  await page.getByText('INV-2026-0001').click();
  await page.locator('.invoice-detail').getByText(buyer_name).waitFor();
  expect(await page.locator('#queue-card img').count()).toBe(0);
});

const MIXED = [
  NEW,
  NEW,
  UNMAPPED,
  { status: 'signing' },
  { status: 'submitted' },
  WRONG_BUYER,
  VALID,
  { ...NEW, internal_id: 'EXPORT-INVOICE-2026-0000000001234/ALEXANDRIA', total: 123456789.5 },
] as const;
const FACES = {
  full: { quorvalen_q_items: invoices(42, [...MIXED]), quorvalen_run: WAITING_FOR_PIN },
  empty: {},
  failing: {
    quorvalen_q_items: invoices(9, [FAILED, WRONG_BUYER, UNMAPPED]),
    quorvalen_run: { phase: 'error' },
  },
};

test.each(Object.entries(FACES))(
  'a %s queue has no accessibility fault, wide or narrow',
  async (name, records) => {
    const page = await openQueue({ ...records, quorvalen_q_sync: { at: Date.now(), ok: true } });
    for (const [size, width] of Object.entries({ wide: 1280, narrow: 390 })) {
      await page.setViewportSize({ width, height: 844 });
      expect(await accessibilityFaults(page), size).toEqual([]);
      const hidden = await page.evaluate(() => {
        const parts = [document.documentElement, ...document.querySelectorAll('#queue-table-wrap')];
        return parts.map(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth);
      });
      expect(Math.max(...hidden), size).toBe(0);
      await browser.screenshot(page, `queue-${name}-${size}`);
    }
  },
);
