import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { LocalQueueItem } from '../../src/localfirst/queue/records';
import { RELEASES } from '../../src/onboarding/releases';
import { ledgerDocument } from '../fakes/ledger-document';
import { WORKING_STATE } from '../world/signing-app/state';
import { pastDocuments } from '../world/tax-portal/gateway/archived-documents';
import { accessibilityFaults } from './accessibility';
import { archive } from './books';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, openSettings, standIn, startAfresh } from './main-page';
import { invoices, NEW } from './queue-invoices';

const CODE = 'EG-123456789-1001';
/** An owner whose invoices are kept on this device. */
const LOCAL = {
  ...LINKED,
  quorvalen_account: { ...LINKED.quorvalen_account, company_id: '12', is_seller: false },
};

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  browser.world.signingApp.set(WORKING_STATE);
  await startAfresh(browser, LOCAL);
  // The account is read when the worker starts.
  await browser.killWorker();
});

const queued = async () =>
  Object.values(((await browser.stored()).quorvalen_local_queue ?? {}) as Record<string, LocalQueueItem>);
const composer = (page: Page) => page.locator('#qvn-qi-modal');
const isOpen = (page: Page, id: string) => page.locator(`#${id}[open]`).waitFor();
const isClosed = (page: Page, id: string) => page.locator(`#${id}`).waitFor({ state: 'hidden' });

async function openApp(): Promise<Page> {
  const page = await browser.openPage('app.html');
  await page.locator('#queue-card').waitFor();
  return page;
}

test('the first invoice waits for an item code, and sent twice at once it is there once', async () => {
  const page = await openApp();
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  await page.keyboard.type('شركة الدلتا');
  await page.getByLabel('الرقم الضريبي (9 أرقام للشركة)').fill('123456789');
  await page.getByLabel('الكمية').fill('1,5');
  await page.getByLabel('سعر الوحدة').fill('١٠٠');
  await page.locator('#qvn-qi-approve-only').click();
  expect(await queued()).toEqual([]);
  await page.getByLabel('الكمية').fill('3');
  expect(await page.locator('#qvn-qi-grand').textContent()).toBe('342.00 EGP');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.locator('#qvn-qi-approve-only').evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await isClosed(page, 'qvn-qi-modal');
  await page.locator('#status-line', { hasText: 'محتاج ربط كود صنف' }).waitFor();
  expect(await queued()).toMatchObject([
    {
      status: 'review',
      problems: ['ITEM_CODE_UNMAPPED'],
      document: { totalAmount: 342, invoiceLines: [{ itemCode: '' }] },
    },
  ]);
});

test('a regular customer is found by his name, and gets the same invoice at a new price', async () => {
  await browser.store({ quorvalen_item_codes: { picked: { code: CODE } } });
  const page = await openApp();
  await page.evaluate(
    (itemCode) =>
      chrome.runtime.sendMessage({
        type: 'local-quick-invoice-create',
        invoice: {
          internal_id: 'INV-0099',
          buyer_type: 'B',
          buyer_id: '987654321',
          buyer_name: 'مؤسسة النور',
          wht_rate: 1,
          lines: [{ description: 'زيت', itemCode, quantity: 3, unitPrice: 100 }],
        },
      }),
    CODE,
  );
  await page.getByText('INV-0099').first().waitFor();
  await page.keyboard.press('Control+k');
  await isOpen(page, 'qvn-cmdk-modal');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.type('النور');
  await page.locator('#qvn-cmdk-list', { hasText: 'INV-0099' }).waitFor();
  await page.keyboard.press('Enter');
  await isOpen(page, 'qvn-qi-modal');
  await page.keyboard.type('200');
  await composer(page).getByRole('button', { name: 'اعتمد وأضف للطابور' }).click();
  await isClosed(page, 'qvn-qi-modal');
  expect(await queued()).toMatchObject([
    {},
    {
      internal_id: 'INV-0100',
      status: 'approved',
      document: { totalAmount: 678, receiver: { id: '987654321' } },
    },
  ]);
});

test('an invoice of the portal is copied at the same total; its discount shows, and can be taken off', async () => {
  const booked = {
    ...{ uuid: 'U-1', internalId: 'F-41', source: 'eta_portal', direction: 'sale', kind: 'invoice' },
    ...{ status: 'valid', dateIssued: '2026-12-01', monthKey: '2026-12', counterpartyName: 'دلتا' },
    ...{ counterpartyRin: '987654321', netAmount: 250, vatAmount: 35, totalAmount: 285 },
    lines: [
      { desc: 'زيت', qty: 3, sales: 300, disc: 50, net: 250, taxType: 'T1', subType: 'V009', rate: 14 },
    ],
  };
  const withFee = { ...booked, uuid: 'U-0', internalId: 'F-40', dateIssued: '2026-11-30', totalAmount: 297 };
  await browser.store({
    quorvalen_portal_rin_verified: { rin: '123456789', verifiedAt: 1, method: 'eta_portal_oidc' },
    quorvalen_archive_123456789: { taxRin: '123456789', syncedAt: 1, count: 2, docs: [booked, withFee] },
  });
  const page = await openApp();
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  await composer(page).getByLabel('نوع المستند').selectOption('credit');
  await composer(page).getByLabel('نوع المستند').selectOption('invoice');
  await page.locator('#qvn-qi-prev-select').selectOption('F-41');
  expect(await page.getByText('ارجع لها').count()).toBe(0);
  expect(await page.locator('#qvn-qi-grand').textContent()).toBe('285.00 EGP');
  await page.getByLabel('الخصم').fill('');
  expect(await page.locator('#qvn-qi-grand').textContent()).toBe('342.00 EGP');
  expect(await page.locator('#qvn-qi-invno').inputValue()).toBe('F-42');

  // A new form begins with the list's prompt; its keys go through the invoices.
  const list = page.locator('#qvn-qi-prev-select');
  await page.getByRole('button', { name: 'ابدأ فاتورة جديدة' }).click();
  expect(await list.inputValue()).toBe('');
  for (const number of ['F-41', 'F-40']) {
    await list.press('ArrowDown');
    expect(await list.inputValue()).toBe(number);
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('qvn-qi-prev-select');
  }
  // What the copy lacks is said as long as it is in hand, and no total that a new price makes untrue.
  const lacking = 'مش داخل في النسخة: رسوم أخرى ⁨12.00 EGP⁩. الإجمالي في الأصل ⁨297.00 EGP⁩.';
  const toCheck = page.locator('#qvn-qi-clone-check');
  expect(await toCheck.textContent()).toBe(lacking);
  await page.getByLabel('سعر الوحدة').fill('900');
  await page.keyboard.press('Escape');
  await isClosed(page, 'qvn-qi-modal');
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  expect(await toCheck.textContent()).toBe(lacking);

  // Whoever chose a credit note looks there for the invoice that it takes back.
  const kind = composer(page).getByLabel('نوع المستند');
  const price = page.getByLabel('سعر الوحدة');
  await kind.selectOption('credit');
  await list.selectOption('F-41');
  // What he had written before is still there.
  await page.getByRole('button', { name: 'ارجع لها' }).click();
  expect([await kind.inputValue(), await price.inputValue()]).toEqual(['invoice', '900']);
  await page.getByRole('button', { name: 'ابدأ فاتورة جديدة' }).click();
  await kind.selectOption('credit');
  // Until the note has its invoice, nothing in it can be left behind.
  for (const [number, left] of [
    ['F-41', 0],
    ['F-40', 1],
  ] as const) {
    await page.getByLabel('سعر الوحدة').fill('5');
    await list.selectOption(number);
    expect(await kind.inputValue()).toBe('credit');
    expect(await page.getByText('ارجع لها').count()).toBe(left);
  }
  // Taken up again, the note has its invoice: what is copied next is another one.
  await page.getByLabel('سعر الوحدة').fill('10');
  await page.keyboard.press('Escape');
  await isClosed(page, 'qvn-qi-modal');
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  expect(await kind.inputValue()).toBe('credit');
  await list.selectOption('F-41');
  expect(await kind.inputValue()).toBe('invoice');
});

test('who writes an invoice waits for no long ledger, which then brings his customer and a free number', async () => {
  const booked = ledgerDocument({
    ...{ uuid: 'U-2', internalId: 'F-51', counterpartyName: 'المدى', counterpartyRin: '987654321' },
    ...{ dateIssued: '2026-12-02', receiverAddr: 'طنطا', netAmount: 250, vatAmount: 35 },
  });
  await browser.store({
    quorvalen_portal_rin_verified: { rin: '123456789', verifiedAt: 1, method: 'eta_portal_oidc' },
  });
  await archive(browser, '123456789', [booked]);
  const page = await openApp();
  const readBooks = await page.evaluateHandle(() => {
    const { postMessage } = MessagePort.prototype;
    const asked: (() => void)[] = [];
    MessagePort.prototype.postMessage = function (this: MessagePort, question: unknown) {
      asked.push(() => postMessage.call(this, question));
    };
    return () => {
      Object.assign(MessagePort.prototype, { postMessage });
      for (const ask of asked) ask();
    };
  });
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  await page.keyboard.type('المدى');
  await page.getByLabel('سعر الوحدة').fill('70');
  expect(await page.locator('#qvn-qi-invno').inputValue()).toBe('');
  await readBooks.evaluate((read) => read());
  await page.locator('#qvn-qi-prev-select option', { hasText: 'F-51' }).waitFor({ state: 'attached' });
  const shown = ['invno', 'brid', 'baddr', 'unitPrice-0'].map((id) => page.locator(`#qvn-qi-${id}`));
  expect(await Promise.all(shown.map((field) => field.inputValue()))).toEqual([
    ...['F-52', '987654321', 'طنطا', '70'],
  ]);
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('qvn-qi-unitPrice-0');
});

test("an accountant's invoice has the number and customers of its seller, whosever books are on show", async () => {
  const sale = (uuid: string, internalId: string, counterpartyName: string) =>
    ledgerDocument({ uuid, internalId, counterpartyName, dateIssued: '2026-12-02', netAmount: 250 });
  await archive(browser, '310000001', [sale('U-1', 'F-51', 'المدى')]);
  await archive(browser, '310000002', [sale('U-2', 'C-900', 'عميل الورشة')]);
  const sent = { ...NEW, internal_id: 'C-901', client: '310000002', document: {} };
  await browser.store({
    quorvalen_active_acc_rin: '310000002',
    quorvalen_tax_number_companies: { 310000001: { company_ids: ['12'], present: ['12'] } },
    quorvalen_q_items: invoices(1, [sent]),
  });
  const page = await openApp();
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  await expect.poll(() => page.locator('#qvn-qi-invno').inputValue()).toBe('F-52');
  const offered = page.locator('#qvn-qi-prev-select option:not([value=""])');
  expect(await offered.evaluateAll((all) => all.map((one) => (one as HTMLOptionElement).value))).toEqual([
    'F-51',
  ]);
  await page.keyboard.press('Escape');
  await isClosed(page, 'qvn-qi-modal');
  await page.keyboard.press('Control+k');
  await isOpen(page, 'qvn-cmdk-modal');
  await page.keyboard.type('C-901');
  await page.locator('#qvn-cmdk-list', { hasText: 'C-901' }).waitFor();
  await page.keyboard.press('Enter');
  await isOpen(page, 'qvn-qi-modal');
  await expect.poll(() => page.locator('#qvn-qi-invno').inputValue()).toBe('C-902');
});

test('a copy of an invoice that an older version read gets its quantity from the portal, where that is open', async () => {
  const { past } = browser.world.taxPortal;
  past.all = pastDocuments(1, 1, '2026-12').map((one) => ({
    ...one,
    isSent: true,
    net: 400_000,
    vat: 56_000,
  }));
  const { uuid, internalId } = past.all[0]!;
  const old = {
    ...{ uuid, internalId, source: 'eta_portal', direction: 'sale', kind: 'invoice', status: 'valid' },
    ...{ dateIssued: '2026-12-01', monthKey: '2026-12', hydrated: true, counterpartyName: 'دلتا' },
    ...{ counterpartyRin: '987654321', netAmount: 4000, vatAmount: 560, totalAmount: 4560 },
    lines: [{ desc: 'زيت', sales: 4000, net: 4000, taxType: 'T1', subType: 'V009', rate: 14, tax: 560 }],
  };
  await browser.store({
    quorvalen_portal_rin_verified: { rin: '123456789', verifiedAt: 1, method: 'eta_portal_oidc' },
    quorvalen_archive_123456789: { taxRin: '123456789', syncedAt: 1, count: 1, docs: [old] },
  });
  await browser.openPortal();
  const page = await openApp();
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  await page.locator('#qvn-qi-prev-select').selectOption(internalId);
  const quantity = page.getByLabel('الكمية');
  await expect.poll(() => quantity.inputValue()).toBe('4');
  expect(await page.getByLabel('سعر الوحدة').inputValue()).toBe('1000');
  expect(await page.locator('#qvn-qi-grand').textContent()).toBe('4,560.00 EGP');
  expect(await page.locator('#qvn-qi-clone-check').textContent()).toBe('');
});

test('keys open nothing while the owner types; what he wrote outlives an Escape, and the focus goes back', async () => {
  const page = await openApp();
  await page.locator('#qvn-chip-device').focus();
  await page.keyboard.press('Control+k');
  await isOpen(page, 'qvn-cmdk-modal');
  await page.keyboard.type('n');
  expect(await composer(page).isVisible()).toBe(false);
  await page.keyboard.press('Escape');
  await isClosed(page, 'qvn-cmdk-modal');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('qvn-chip-device');

  await page.keyboard.press('N');
  await isOpen(page, 'qvn-qi-modal');
  await page.keyboard.type('Nile');
  await page.keyboard.press('Escape');
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  const name = page.locator('#qvn-qi-bname');
  expect(await name.inputValue()).toBe('Nile');
  await page.locator('#qvn-qi-clone-chips button').first().click();
  expect(await name.inputValue()).not.toBe('Nile');
  // As an update of the extension closes its pages.
  await page.reload();
  await page.keyboard.press('n');
  await isOpen(page, 'qvn-qi-modal');
  await page.getByRole('button', { name: 'ارجع لها' }).click();
  expect(await name.inputValue()).toBe('Nile');
  await page.getByRole('button', { name: 'ابدأ فاتورة جديدة' }).click();
  expect(await page.locator('#qvn-qi-bname').inputValue()).toBe('');

  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+k');
  await isOpen(page, 'qvn-cmdk-modal');
  await page.keyboard.type('نسخ آخر فاتورة');
  await page.keyboard.press('Enter');
  await composer(page).getByText('لسه مفيش فاتورة تتنسخ، وده مثال').waitFor();

  // Elsewhere the account ends: no dialog may keep the page from the sign-in.
  await browser.store({ quorvalen_account: { linked: false } });
  await page.locator('#account-google').click({ trial: true });
});

test('an account whose invoices come from the server is led to what it can do', async () => {
  await browser.store(LINKED);
  const page = await openApp();
  await page.keyboard.press('n');
  await composer(page).getByText('فواتير حسابك بتيجي من نظامك').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await composer(page).getByRole('button', { name: 'رفع شيت Excel / CSV' }).click();
  await page.locator('#cx-drop').waitFor();
});

test('a file dropped on the empty queue is read by the upload', async () => {
  const page = await openApp();
  await page.locator('.file-drop').evaluate((zone) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(
      new File(['Invoice No,Buyer name\nF-1,Delta\n'], 'sales.csv', { type: 'text/csv' }),
    );
    zone.dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true, bubbles: true }));
  });
  await page.locator('#cx-up2').waitFor();
  expect(await page.locator('#connect-view').textContent()).toContain('sales.csv');
});

test('the drawer follows the token, and offers the application for this system while none answers', async () => {
  browser.world.signingApp.set({ plugged: false });
  const page = await openApp();
  const chip = page.locator('#qvn-chip-device');
  await chip.getByText('ركّب الفلاشة').waitFor();
  await openSettings(page);
  browser.world.signingApp.set({ plugged: true });
  await page.locator('#token-card', { hasText: WORKING_STATE.organization }).waitFor();
  await page.keyboard.press('Escape');
  await chip.getByText('الفلاشة جاهزة للتوقيع ✓').waitFor();

  await standIn(page, { 'token-status': { ok: false, error: 'HOST_NOT_INSTALLED' } });
  await openSettings(page);
  await page.locator('#token-refresh').click();
  expect(await page.locator('#qvn-os-dl-link').getAttribute('href')).toMatch(/\.deb$/);
});

test('who comes from the portal to type the PIN finds its field open', async () => {
  const page = await openApp();
  await page.locator('#token-card[data-state="ready"]').waitFor({ state: 'attached' });
  await browser.store({ quorvalen_focus_pin_at: Date.now() });
  await isOpen(page, 'qvn-device-drawer');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('token-pin-input');
});

test('an update is told once, and the notes are there for everybody', async () => {
  await browser.store({ quorvalen_last_update: { from: '0.1.11', to: '0.1.12', at: 1, seenInApp: false } });
  const page = await openApp();
  await page.getByRole('heading', { name: 'تم التحديث تلقائياً إلى كورفالين v0.1.12' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  const titlesOf = (version: string) => RELEASES.get(version)!.items.map(({ title }) => title);
  const told = page.locator('#qvn-whatsnew-banner');
  for (const title of titlesOf('0.1.12')) expect(await told.textContent()).toContain(title);
  await page.getByRole('button', { name: 'فهمت، إخفاء' }).click();
  await isClosed(page, 'qvn-whatsnew-banner');
  expect((await browser.stored()).quorvalen_last_update).toEqual({
    ...{ from: '0.1.11', to: '0.1.12', at: 1 },
    seenInApp: true,
  });
  await browser.store({ quorvalen_account: { linked: false } });
  await page.locator('#qvn-whatsnew-btn').click();
  await isOpen(page, 'qvn-wn-modal');
  const running = await page.evaluate(() => chrome.runtime.getManifest().version);
  expect(await page.locator('#qvn-wn-modal h3').allTextContents()).toEqual(titlesOf(running));
});

const LINES = Array.from({ length: 10 }, (_, index) => ({
  description: `صنف ${index + 1}`,
  itemCode: CODE,
  quantity: 2,
  netTotal: 5000,
  taxableItems: [{ taxType: 'T1', subType: 'V001', rate: 0, amount: 0 }],
  total: 5000,
}));

/** Shows an export of ten lines that was sold in dollars, and takes an action from its menu. */
async function withExport(action: string): Promise<Page> {
  const [item] = Object.values(invoices(1, [NEW]));
  const document = {
    receiver: { type: 'F', id: 'DE-1', name: 'شركة بريمن' },
    invoiceLines: LINES,
    netAmount: 50_000,
    totalAmount: 50_000,
    taxTotals: [],
  };
  // A worker that still serves the device's own queue would take the table over.
  await startAfresh(browser, LINKED);
  await browser.killWorker();
  await startAfresh(browser, {
    ...LINKED,
    quorvalen_q_items: { [item!.id]: { ...item, currency: 'USD', total: 50_000, document } },
  });
  const page = await openApp();
  // In place of the window that WhatsApp would open in.
  await page.evaluate(() => {
    Object.assign(window, { open: (address: string) => Object.assign(window, { address }) });
  });
  await page.getByLabel('إجراءات الفاتورة INV-2026-0001').click();
  await page.locator('.menu:popover-open').getByText(action, { exact: true }).click();
  return page;
}

const hasPdfTool = spawnSync('pdftotext', ['-v']).status === 0;

test.skipIf(!hasPdfTool)(
  'an invoice of ten lines prints alone, on one page that a program can read',
  async () => {
    const page = await withExport('PDF');
    await isOpen(page, 'qvn-print-modal');
    expect(await accessibilityFaults(page)).toEqual([]);
    const { text, pages } = await printed(page);
    expect(pages).toBe(1);
    for (const part of ['INV-2026-0001', 'فاتورة ضريبية', 'شركة بريمن', '50,000.00 EGP'])
      expect(text).toContain(part);
    expect(text).not.toMatch(/USD|طابور|طباعة/);
  },
);

test('the summary for WhatsApp arrives line by line', async () => {
  const page = await withExport('واتساب');
  const address = () => page.evaluate(() => (window as unknown as { address?: string }).address);
  await expect.poll(address).toBeDefined();
  expect(new URL((await address())!).searchParams.get('text')?.split('\n')).toEqual([
    'فاتورة ضريبية رقم: INV-2026-0001',
    'التاريخ: 2026-12-24',
    'السادة / شركة بريمن (ر.ض: DE-1)',
    'صافي القيمة: 50,000.00 EGP',
    'ضريبة القيمة المضافة: 0.00 EGP',
    'الإجمالي المستحق: 50,000.00 EGP',
  ]);
});

/** What a PDF tool reads of the page as the browser prints it. */
async function printed(page: Page): Promise<{ text: string; pages: number }> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvalen-pdf-'));
  try {
    const file = join(folder, 'invoice.pdf');
    const debug = await page.context().newCDPSession(page);
    const { data } = await debug.send('Page.printToPDF', { preferCSSPageSize: true });
    writeFileSync(file, Buffer.from(data, 'base64'));
    const text = execFileSync('pdftotext', [file, '-'], { encoding: 'utf8' });
    return {
      // Marks of the writing direction stand around each piece.
      text: text.replace(/[\u202A-\u202E\u2066-\u2069]/g, ''),
      pages: text.split('\f').length - 1,
    };
  } finally {
    rmSync(folder, { recursive: true });
  }
}
