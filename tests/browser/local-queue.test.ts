import { afterEach, beforeEach, expect, test } from 'vitest';
import { sentDocument } from '../world/tax-portal/gateway/sent-documents';
import type { World } from '../world/world';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { ask, enterFromFile, finishedRun, itemsOf, join, link, quick, statuses } from './own-device';

const inTime = { timeout: 40_000, interval: 200 };

let browser: TestBrowser;
let world: World;

beforeEach(async () => {
  browser = await openBrowser();
  ({ world } = browser);
  world.signingApp.set({ savedPin: world.signingApp.state.pin });
  await link(browser);
});
afterEach(() => browser.close());

test('a quick invoice ends on the portal under the name of the company that is logged in there', async () => {
  const { taxPortal, accountServer } = world;
  taxPortal.sent.verdict = 'Valid';
  await browser.openPortal();
  expect(await ask(browser, quick('Q-1'))).toMatchObject({ ok: true, status: 'approved' });
  await expect
    .poll(() => taxPortal.sent.all, inTime)
    .toMatchObject([{ internalId: 'Q-1', issuerId: '123456789' }]);
  expect(await ask(browser, quick('Q-1'))).toMatchObject({ error: 'DUPLICATE_INVOICE_DIFFERENT_CONTENT' });
  await expect.poll(() => statuses(browser), inTime).toEqual(['valid']);
  expect(taxPortal.sent.all).toHaveLength(1);

  const { uuid } = taxPortal.sent.all[0]!;
  const told = JSON.stringify(accountServer.state.requests);
  for (const secret of ['Q-1', 'شركة النيل', '987654321', uuid]) expect(told).not.toContain(secret);
});

test('an invoice has the time of the account server, whatever the clock of the computer says', async () => {
  const { accountServer } = world;
  const answer = accountServer.answer.bind(accountServer);
  const anHourAgo = () => Date.now() - 60 * 60_000;
  accountServer.answer = async (request) => {
    const given = await answer(request);
    return { ...given, headers: { ...given?.headers, Date: new Date(anHourAgo()).toUTCString() } };
  };
  await expect
    .poll(async () => {
      await browser.ring('quorvalen-account-refresh');
      return (await browser.stored()).quorvalen_clock_gap;
    }, inTime)
    .toBeLessThan(-59 * 60_000);
  await browser.killWorker();
  await ask(browser, { ...quick('Q-1'), sign_now: false });
  const [item] = await itemsOf(browser);
  expect(Date.parse(String(item?.document?.dateTimeIssued))).toBeLessThanOrEqual(anHourAgo());
});

test.each([
  ['before the claim', /taxpayer/i],
  ['while the portal prepares what is to be signed', /getsignabledata/i],
  ['while it is on its way to the portal, whose answer is lost', /documentsubmissions/i],
])('a worker that ends %s leaves one document', async (_when, path) => {
  const { taxPortal, accountServer } = world;
  accountServer.state.leaseSeconds = 0;
  await browser.openPortal();
  let ended: Promise<void> | undefined;
  taxPortal.gateway.override(path, async (_request, own) => {
    // The answer waits: with it the worker would go on to the next step, and end there.
    ended ??= browser.killWorker();
    await ended;
    return own();
  });
  await ask(browser, quick('Q-1'));
  await expect.poll(() => ended !== undefined, inTime).toBe(true);
  await ended;
  // The next runs, each as if the last one's lock had run out.
  await expect
    .poll(
      async () => {
        await browser.store({ quorvalen_run_lock: { owner: '', at: 0 } });
        await browser.ring('quorvalen-queue');
        return statuses(browser);
      },
      { ...inTime, interval: 1500 },
    )
    .toEqual(['submitted']);
  expect(taxPortal.sent.all).toHaveLength(1);
});

test('a second device joins by the invite link; both hold one invoice, and one document comes of it', async () => {
  const { taxPortal } = world;
  taxPortal.sent.verdict = 'Valid';
  const second = await openBrowser({ world });
  try {
    await link(second);
    expect(await join(browser, second)).toEqual({ ok: true, epoch: 1 });
    const devices = [browser, second];
    const enter = async (device: TestBrowser) => {
      await enterFromFile(device, 'Q-1');
      await device.openPortal();
    };
    await Promise.all(devices.map(enter));
    const runBoth = () => Promise.all(devices.map((device) => ask(device, { type: 'run-now' })));
    await runBoth();
    await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(1);
    await expect
      .poll(async () => (await Promise.all(devices.map(finishedRun))).every(Boolean), inTime)
      .toBe(true);

    // The one that came second learns of it from the portal, if not in its first run.
    await runBoth();
    for (const device of devices) await expect.poll(() => statuses(device), inTime).toEqual(['valid']);
    expect(taxPortal.sent.all).toHaveLength(1);
  } finally {
    await second.close();
  }
});

test('an invoice that another computer announced a day ago asks its owner whether it is on the portal', async () => {
  const { state } = world.accountServer;
  const { answer } = state;
  state.answer = (body) => {
    const key = String(body.doc_key);
    const announced = {
      attempt: 1,
      state: 'posting',
      device: 'another',
      token: 'its',
      leaseEnd: 0,
      uuidH: '',
    };
    if (body.op === 'doc_claim' && !state.fences.has(key)) state.fences.set(key, announced as never);
    return answer.call(state, body);
  };
  await browser.openPortal();
  await ask(browser, quick('Q-1'));
  const held = async () => ((await browser.stored()).quorvalen_local_queue ?? {}) as Record<string, object>;
  const times = async () => Object.values(await held()).map((item) => 'refused_since' in item);
  await expect.poll(times, inTime).toEqual([true]);
  await expect.poll(() => finishedRun(browser), inTime).toBeGreaterThan(0);
  const [[id, item]] = Object.entries(await held()) as [[string, object]];
  const refused_since = Date.now() - 25 * 60 * 60_000;
  await browser.store({ quorvalen_local_queue: { [id]: { ...item, refused_since } } });
  await browser.killWorker();

  const page = await browser.openPage('app.html#queue');
  await ask(browser, { type: 'run-now' });
  await page.getByText('جهاز تاني من أجهزتك بدأ يدخّلها').first().waitFor({ timeout: 40_000 });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('راجعها');
  await press('موجودة');
  await page.locator('#queue-msg').getByText('البوابة مش بتلاقي الفاتورة برقمها').waitFor();
  await browser.screenshot(page, 'held-elsewhere');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('مش موجودة، ابعتها تاني');
  await expect.poll(() => statuses(browser), inTime).toEqual(['submitted']);
  expect(world.taxPortal.sent.all.map(({ internalId }) => internalId)).toEqual(['Q-1']);
});

test('the owner corrects an invoice in the table, approves it, and it is entered as corrected', async () => {
  const { taxPortal } = world;
  await browser.openPortal();
  await ask(browser, { ...quick('Q-1'), approve_now: false });
  const page = await browser.openPage('app.html#queue');
  await page.getByRole('button', { name: 'إجراءات الفاتورة Q-1' }).click();
  await page.getByRole('button', { name: 'تعديل', exact: true }).click();
  await page.getByLabel('اسم العميل').fill('شركة النيل الحديثة');
  await page.getByRole('button', { name: 'حفظ التعديلات' }).click();
  await page.getByText('شركة النيل الحديثة').waitFor();
  await browser.screenshot(page, 'local-queue');
  await page.getByRole('checkbox', { name: 'Q-1' }).check();
  await page.getByRole('button', { name: 'اعتماد المختار' }).click();
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(1);
  expect(taxPortal.sent.all[0]?.signedText).toContain('شركة النيل الحديثة');
});

test('a credit note whose invoice nobody finds leaves with the id that its owner gives it', async () => {
  const { taxPortal } = world;
  const invoice = sentDocument('2025/105', { status: 'Valid' });
  taxPortal.sent.all = [invoice];
  await browser.openPortal();
  await ask(browser, quick('R-1', { doc_type: 'C', references: ['105'] }));
  const page = await browser.openPage('app.html#queue');
  await page.getByRole('button', { name: 'صلّحها' }).click({ timeout: inTime.timeout });
  const field = page.getByLabel('رقم الفاتورة الأصلية');
  expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
  await browser.screenshot(page, 'reference');
  expect(await accessibilityFaults(page)).toEqual([]);
  await field.fill(`https://portal.example/documents/${invoice.uuid}`);
  await page.getByRole('button', { name: 'حفظ التعديلات' }).click();
  await field.waitFor({ state: 'hidden' });
  await ask(browser, { type: 'run-now' });
  await expect.poll(() => taxPortal.sent.all.at(-1)?.signedText, inTime).toContain(invoice.uuid);
});

test('another account sees none of these invoices, and they are back with their own', async () => {
  const { accountServer } = world;
  await ask(browser, { ...quick('Q-1'), approve_now: false });
  const table = async () => Object.values((await browser.stored()).quorvalen_q_items ?? {});
  await expect.poll(table, inTime).toMatchObject([{ internal_id: 'Q-1' }]);
  const switchTo = async (company_id: number, email: string) => {
    accountServer.account.company_id = company_id;
    accountServer.email = email;
    await browser.ring('quorvalen-account-refresh');
  };
  await switchTo(13, 'nile@nile.example');
  await expect.poll(table, inTime).toEqual([]);
  await switchTo(12, 'ahmed@delta-trade.example');
  await expect.poll(table, inTime).toMatchObject([{ internal_id: 'Q-1' }]);
});
