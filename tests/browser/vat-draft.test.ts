import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { SAP_FORM_URL, SAP_HOME_URL } from '../../src/shared/settings';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { ledgerDocument } from '../fakes/ledger-document';
import type { ReturnForm } from '../world/core-taxation/return-form';
import type { ReturnRow, ReturnRows } from '../world/core-taxation/return-screen';
import { accessibilityFaults } from './accessibility';
import { openCoreTaxBrowser, startWithCompany } from './core-tax';
import type { TestBrowser } from './harness';
import { callInWorker } from './in-worker';

const TIN = '123456789';
let browser: TestBrowser;
let form: ReturnForm;
let portal: Page;

beforeAll(async () => {
  browser = await openCoreTaxBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startWithCompany(browser, {
    quorvalen_cpa_companies: [{ rin: TIN, name: 'شركة الدلتا', kind: 'corp_106' }],
    quorvalen_active_acc_rin: TIN,
    quorvalen_acc_period: { preset: 'custom', fromYm: '2026-03', toYm: '2026-03' },
  });
  await (await browser.worker()).evaluate(() => indexedDB.deleteDatabase('quorvalen_archive'));
  form = browser.world.coreTaxPortal.form;
});

const sale = (number: number, changes: Partial<LedgerDocument> = {}) =>
  invoice(`INV-${number}`, 'sale', 1000 + number, changes);
const purchase = (number: number, changes: Partial<LedgerDocument> = {}) =>
  invoice(`P-${number}`, 'purchase', 500 + number, {
    counterpartyRin: String(200_000_000 + number),
    vatDeductible: true,
    ...changes,
  });

function invoice(
  internalId: string,
  direction: 'sale' | 'purchase',
  net: number,
  changes: Partial<LedgerDocument>,
) {
  const vatAmount = Math.round(net * 14) / 100;
  return ledgerDocument({
    ...{ uuid: internalId, internalId, direction, dateIssued: '2026-03-12' },
    ...{ netAmount: net, totalSales: net, vatAmount, totalAmount: net + vatAmount },
    ...changes,
  });
}

/** The books hold these documents, and the return is open at the portal. */
async function given(docs: readonly LedgerDocument[]): Promise<Page> {
  await callInWorker(browser, 'src/archive/archive.ts', 'saveArchive', TIN, { docs, statusSchemaVersion: 3 });
  portal = await browser.context.newPage();
  await portal.clock.install();
  await portal.goto(SAP_FORM_URL);
  const page = await browser.openPage('app.html#accounting/vat10');
  await page.getByText('أتمتة تعبئة مسودة ساب').click();
  return page;
}

/** What the owner reads in the end. */
async function press(page: Page): Promise<string> {
  await page.locator('#acc-sap-run-draft').click();
  await page.locator('#acc-sap-run-draft:enabled').waitFor();
  return page.locator('#acc-sap-status').innerText();
}

/** Lets time pass at the portal, some milliseconds at once, until something is so. */
async function passTime(step: number, isSo: () => boolean | Promise<boolean>): Promise<void> {
  while (!(await isSo())) await portal.clock.fastForward(step);
}

/** No time passes at the portal until its clock is resumed: what it does there isn't over, however long a worker takes. */
async function standStill(): Promise<void> {
  await portal.clock.pauseAt((await portal.evaluate(() => Date.now())) + 10_000);
}

/** As `press`, where the portal takes long or never answers: nobody waits for that. */
async function pressAndSkip(page: Page, step = 5000): Promise<string> {
  let isOver = false;
  const told = press(page).finally(() => {
    isOver = true;
  });
  await expect.poll(() => portal.evaluate(() => '__quorvaSapDraftRunning' in window)).toBe(true);
  await passTime(step, () => isOver);
  return told;
}

const numbers = (side: 'sales' | 'purchases') => form.saved[side].map(({ INVNUM }) => INVNUM);
const range = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

test('a whole month stands in the draft after one save, and is not submitted', async () => {
  const sales = range(40).map((number) => sale(number));
  const purchases = range(25).map((number) => purchase(number));
  const page = await given([...sales, ...purchases]);
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  expect(form.saves).toBe(1);
  expect(form.submissions).toBe(0);
  expect(form.saved.sales).toHaveLength(40);
  for (const [side, docs] of [
    ['sales', sales],
    ['purchases', purchases],
  ] as const) {
    const entered = form.saved[side].map(({ NET_AMM, TAX_VAL }) => `${NET_AMM} ${TAX_VAL}`).sort();
    expect(entered).toEqual(
      docs.map((doc) => `${doc.netAmount.toFixed(2)} ${doc.vatAmount.toFixed(2)}`).sort(),
    );
  }
  expect(await accessibilityFaults(page)).toEqual([]);
  await browser.screenshot(page, 'draft');
});

test.each([
  ['sends several requests as one, and is in English', { savesBy: 'batch', submitText: 'Submit' }],
  ['sends by the newer way', { savesBy: 'fetch' }],
] as const)('a screen that %s is filled in as well', async (_name, changes) => {
  Object.assign(form.screen, changes);
  const page = await given([sale(1), sale(2), sale(3), purchase(1), purchase(2)]);
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  expect([numbers('sales').sort(), numbers('purchases').sort()]).toEqual([
    ['INV-1', 'INV-2', 'INV-3'],
    ['1', '2'],
  ]);
  expect(form.submissions).toBe(0);
});

test('what is not in the draft is named', async () => {
  const page = await given([
    // Without an address, withheld tax, a large discount.
    sale(1, { receiverAddr: '', whtAmount: 10, totalAmount: 1131.14 }),
    sale(2, { totalSales: 3002, totalDiscount: 2000 }),
    purchase(77, { internalId: 'A-00077' }),
    purchase(88, { internalId: 'B-00077', uuid: 'other' }),
    purchase(5, { vatDeductible: false }),
    purchase(6, { counterpartyRin: TIN, vatDeductible: false }),
    purchase(7, { status: 'submitted' }),
  ]);
  const told = await press(page);
  expect(told).toContain('وأكدت ساب الحفظ');
  expect(numbers('sales').sort()).toEqual(['INV-1', 'INV-2']);
  expect(numbers('purchases')).toEqual(['00077']);
  const left = ['A-00077', 'B-00077'].filter((number) => told.includes(number));
  expect(left).toHaveLength(1);
  expect(told).toMatch(/لم تتأكد صحتها.*\(1\).*P-7/);
  expect(told).toMatch(/غير قابلة للخصم \(2\).*P-[56].*P-[56]/);
});

test("no row gets into another company's return, nor into one whose company can't be told just now", async () => {
  const { account, data } = browser.world.coreTaxPortal;
  const page = await given([sale(1)]);
  const end = data.override(/TINSet/, { status: 503 });
  expect(await press(page)).toContain('لم تذكر ساب الآن أي شركة');
  end();
  account.tin = '555555555';
  expect(await press(page)).toContain('شركة أخرى');
  expect(await rowsOnScreen()).toEqual([]);
  expect(form.saves).toBe(0);
});

async function rowsOnScreen(side: keyof ReturnRows = 'sales'): Promise<string[]> {
  return portal.evaluate((name) => {
    const page = window as unknown as {
      sap: { ui: { getCore(): { getModel(name: string): { getData(): ReturnRow[] } } } };
    };
    const rows = page.sap.ui.getCore().getModel(name).getData();
    return rows.map(({ INVNUM }) => String(INVNUM));
  }, `ZVTF1_${side.toUpperCase()}Model`);
}

test('whatever asks to submit is refused, and without documents or a login nothing is entered', async () => {
  const page = await given([]);
  const ask = (fields: object) =>
    page.evaluate((given) => chrome.runtime.sendMessage({ type: 'sap-draft-execute', ...given }), fields);
  for (const fields of [{ submit: true }, { actionLabel: ' Submit ' }, { actionLabel: 'تقديم' }])
    expect(await ask(fields)).toEqual({ ok: false, error: 'FORBIDDEN_SUBMIT_ACTION' });
  expect(await press(page)).toBe('لا توجد فواتير صالحة في هذه الفترة.');

  await portal.close();
  await page.close();
  browser.world.coreTaxPortal.loggedIn = false;
  const other = await given([sale(1)]);
  expect(await press(other)).toContain('سجّل الدخول إلى ساب');
  expect(form.saves).toBe(0);
});

test('without an open tab one is opened behind the page, logged in with the saved login, and filled in', async () => {
  const { coreTaxPortal } = browser.world;
  const page = await given([sale(1), purchase(1)]);
  await portal.close();
  coreTaxPortal.loggedIn = false;
  coreTaxPortal.loginPage.account = { identity: 'mona@nile-foods.example', password: 'right' };
  const login = { username: 'mona@nile-foods.example', password: 'right' };
  await page.evaluate((given) => chrome.runtime.sendMessage({ type: 'sap-cred-save', ...given }), login);
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  expect([numbers('sales'), numbers('purchases')]).toEqual([['INV-1'], ['1']]);
  expect(await page.evaluate(() => document.visibilityState)).toBe('visible');
});

test('a save that the portal refuses or never answers has failed, and another try doubles no row', async () => {
  const { data } = browser.world.coreTaxPortal;
  const page = await given([sale(1), sale(2), purchase(1)]);
  let end = data.override(/FormBundles\(/, { status: 400 });
  let told = await press(page);
  expect(told).toContain('لم تؤكد ساب حفظ المسودة');
  expect(told).toContain('لم يُحفظ شيء جديد');
  end();
  let answer!: () => void;
  const never = new Promise<undefined>((resolve) => {
    answer = () => resolve(undefined);
  });
  end = data.override(/FormBundles\(/, () => never);
  told = await pressAndSkip(page);
  expect(told).toContain('لم تؤكد ساب حفظ المسودة');
  expect(told).toContain('لم يصل تأكيد');
  end();
  answer();

  const wrapped = () =>
    portal.evaluate(
      () => Object.assign(window, { known: [fetch, XMLHttpRequest.prototype.send] }).known.length,
    );
  await wrapped();
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  const isAsBefore = await portal.evaluate(async () => {
    const { known } = window as unknown as { known: unknown[] };
    const answer = await fetch('/sap/opu/odata/sap/ERP_FMCA_MC_SRV/Accounts');
    return known[0] === fetch && known[1] === XMLHttpRequest.prototype.send && answer.ok;
  });
  expect(isAsBefore).toBe(true);
  expect([numbers('sales').sort(), numbers('purchases')]).toEqual([['INV-1', 'INV-2'], ['1']]);
});

test('the form is filled in where it is open, though the portal’s home page came first', async () => {
  const home = await browser.open(SAP_HOME_URL);
  const page = await given([sale(1)]);
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  await home.close();
});

test('a slow screen gets each invoice once, and the saved draft that it shows late isn’t entered anew', async () => {
  form.screen.drawsAfterMs = 3300;
  const page = await given([sale(1), sale(2), purchase(1)]);
  const told = press(page);
  await passTime(
    500,
    async () => (await rowsOnScreen()).length + (await rowsOnScreen('purchases')).length === 3,
  );
  expect(await told).toContain('وأكدت ساب الحفظ');
  const saved = [['INV-1', 'INV-2'], ['1']];
  expect([numbers('sales').sort(), numbers('purchases')]).toEqual(saved);

  await portal.close();
  // The save holds the whole draft: without this row the owner's own work would be gone.
  form.saved.sales.push({ ...form.saved.sales[0]!, INVNUM: 'OWN-9' });
  Object.assign(form.screen, { drawsAfterMs: 0, loadsAfterMs: 2500 });
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  expect([numbers('sales').sort(), numbers('purchases')]).toEqual([['INV-1', 'INV-2', 'OWN-9'], ['1']]);
});

/** The owner opens the return from the portal's first screen, where a draft of it was saved before. */
async function openFromHome(): Promise<void> {
  await portal.goto('about:blank');
  await portal.goto(SAP_HOME_URL);
  await portal.clock.fastForward(60_000);
  await portal.evaluate(() => {
    location.hash = '#/Form/VTF1';
  });
}

const OWN = {
  DOC_TYP_S: '5',
  INVNUM: 'OWN-9',
  COMM_TYPE_S: '1',
  NET_AMM: '50.00',
  TAX_VAL: '7.00',
  TOTAL: '57.00',
};

test.each([
  ['10 s', { loadsAfterMs: 10_000 }, '2026-03'],
  ['40 s', { loadsAfterMs: 40_000 }, '2026-03'],
  ['15 s, and its purchases 10 s later', { loadsAfterMs: 15_000, purchasesAfterMs: 10_000 }, '2026-03'],
  ['10 s, marked as busy, of another period', { loadsAfterMs: 10_000, loadingShownBy: 'mark' }, '2026-02'],
  ['10 s, with a request on its way', { loadsAfterMs: 10_000, loadingShownBy: 'requests' }, '2026-02'],
] as const)('a saved draft that shows after %s keeps its rows', async (_name, screen, period) => {
  Object.assign(form.screen, screen);
  Object.assign(form, { period, saved: { sales: [OWN], purchases: [OWN] } });
  const page = await given([sale(1), purchase(1)]);
  await openFromHome();
  expect(await pressAndSkip(page, 200)).toContain('وأكدت ساب الحفظ');
  expect([numbers('sales').sort(), numbers('purchases').sort()]).toEqual([
    ['INV-1', 'OWN-9'],
    ['1', 'OWN-9'],
  ]);
});

test('where only the first screen is open, the owner is asked to open the return', async () => {
  const page = await given([sale(1)]);
  await portal.goto('about:blank');
  await portal.goto(SAP_HOME_URL);
  expect(await press(page)).toContain('افتح نموذج 10');
});

test('a saved draft that never shows is not saved over, nor is one of which the portal tells nothing', async () => {
  form.screen.loadsAfterMs = 86_400_000;
  form.saved.sales = [OWN];
  const page = await given([sale(1)]);
  await openFromHome();
  expect(await pressAndSkip(page)).toContain('لم تظهر صفوفها');
  const end = browser.world.coreTaxPortal.data.override(/FormBundles$/, { status: 500 });
  expect(await pressAndSkip(page)).toContain('هل عليها مسودة محفوظة');
  end();
  expect(await rowsOnScreen()).toEqual([]);
  expect(form.saves).toBe(0);
});

test('a row that never appears stops the draft, and is typed once for as long as the page is open', async () => {
  form.screen.drops = { 'INV-2': 2 };
  const page = await given([sale(1), sale(2), sale(3)]);
  for (const _ of ['first try', 'second']) {
    expect(await pressAndSkip(page)).toMatch(/ولم تظهر في جدول ساب.*\(1\).*INV-2/);
  }
  expect(await rowsOnScreen()).toEqual(['INV-1']);
  expect(form.saves).toBe(0);

  form.screen.drops = {};
  await portal.reload();
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  expect(numbers('sales').sort()).toEqual(['INV-1', 'INV-2', 'INV-3']);
});

test('what the table holds otherwise than entered stops the save', async () => {
  form.screen.taxes = { 'INV-4': 1 };
  const page = await given([sale(1), sale(4)]);
  const told = await pressAndSkip(page);
  expect(told).toContain('ما يحتاج مراجعتك');
  expect(told).toMatch(/تختلف عن الفاتورة \(1\).*INV-4/);
  expect(told).toContain('صفوف المبيعات 2 من 2');
  expect(form.saves).toBe(0);
});

test('a row that the owner adds meanwhile stops the save', async () => {
  form.screen.drawsAfterMs = 500;
  const page = await given([sale(1), sale(2)]);
  await standStill();
  const running = press(page);
  await passTime(100, async () => (await rowsOnScreen()).length === 1);
  await portal.evaluate(() => {
    const page = window as unknown as {
      sap: { ui: { getCore(): { getModel(name: string): { getData(): object[] } } } };
    };
    const rows = page.sap.ui.getCore().getModel('ZVTF1_SALESModel').getData();
    rows.push({ ...rows[0], INVNUM: 'OWN-9' });
  });
  await portal.clock.resume();
  expect(await running).toMatch(/صفوف زائدة \(1\).*OWN-9/);
  expect(form.saves).toBe(0);
});

test('what the table shows otherwise after the save is told', async () => {
  form.screen.repeats = ['INV-1'];
  const page = await given([sale(1)]);
  const told = await press(page);
  expect(told).not.toContain('✓');
  expect(told).toMatch(/ظهرت بعد الحفظ \(1\).*INV-1/);
});

test('a sale to a company is filed with its number, one that an earlier draft filed as a consumer’s stays one', async () => {
  const buyer = { counterpartyRin: '400500600', counterpartyName: 'شركة النور' };
  const page = await given([sale(1, buyer)]);
  expect(await press(page)).toContain('وأكدت ساب الحفظ');
  expect(form.saved.sales).toMatchObject([{ DOC_TYP_S: '1', CUST_REG_NO: '400500600' }]);
  form.saved.sales[0]!.DOC_TYP_S = '5';
  await portal.reload();
  expect(await press(page)).toMatch(/بنوع مستند أو سلعة آخر.*\(1\).*INV-1/);
  expect(form.saved.sales).toHaveLength(1);
});

test('an interrupted run says what stands in the draft', async () => {
  form.screen.drawsAfterMs = 150;
  const page = await given(range(40).map((number) => sale(number)));
  const [told] = await Promise.all([
    press(page),
    expect
      .poll(async () => (await rowsOnScreen()).length)
      .toBeGreaterThan(3)
      .then(() => portal.reload()),
  ]);
  expect(told).toContain('لم يُحفظ شيء جديد في مسودة ساب');
  expect(form.saves).toBe(0);

  const [alone] = await Promise.all([
    press(page),
    expect
      .poll(async () => (await rowsOnScreen()).length)
      .toBeGreaterThan(3)
      .then(standStill)
      .then(() => browser.killWorker()),
  ]);
  expect(alone).toContain('لم يُحفظ شيء جديد في مسودة ساب');
  // The page goes on with what it was given; nobody enters rows beside it.
  expect(await press(page)).toContain('تعبئة سابقة');
  await passTime(300, async () => (await rowsOnScreen()).length === 40);
  await portal.clock.resume();
  await expect.poll(() => press(page)).toContain('وأكدت ساب الحفظ');
  expect(form.saved.sales).toHaveLength(40);
});
