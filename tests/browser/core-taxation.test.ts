/*
 * Drives the built extension in a real browser by sending it `sap-sync-run` and `sap-sync-cancel`,
 * and judges each reading by what lands in the extension's storage and by which requests reach the
 * simulated portal. One browser serves all tests; before each one the company is set up again and
 * a new extension page opens, through which the messages go. A test first shapes the account or
 * overrides the portal's answers, then opens the application, and only then starts a reading.
 * Tests that count requests remember an earlier count or empty the log first.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { SapSnapshot } from '../../src/core-taxation/position/snapshot';
import type { SapSyncProgress } from '../../src/core-taxation/records';
import { SAP_HOME_URL } from '../../src/shared/settings';
import type { FilingsMap } from '../../src/tax-engine/filings/filing-records';
import { TaxAccount } from '../world/core-taxation/tax-account';
import { companyOfThreeYears } from '../world/core-taxation/three-years';
import { type Answer, html, redirect, type WorldRequest } from '../world/system';
import { hurryWorker, openApplication, openCoreTaxBrowser, startWithCompany } from './core-tax';
import type { TestBrowser } from './harness';

const TIN = '123456789';
let browser: TestBrowser;
let app: Page;

beforeAll(async () => {
  browser = await openCoreTaxBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startWithCompany(browser);
  // Most tests need a few returns alone.
  const { account } = browser.world.coreTaxPortal;
  // At most twenty stay. A test that needs another number assigns the account's returns itself
  // before it starts its reading.
  account.returns = account.returns.slice(0, 20);
  app = await browser.openPage('app.html');
});

/**
 * Goes out from the extension page, because a runtime message doesn't reach listeners in the frame
 * that sent it. The promise settles with the worker's answer, and is rejected if the worker ends
 * before that.
 */
const send = (message: object) =>
  app.evaluate((given) => chrome.runtime.sendMessage(given) as Promise<Record<string, unknown>>, message);
/**
 * The number given is that of the company open in the extension. The answer names the company
 * whose login the portal has, which can be another one.
 */
const sync = (fields = {}) => send({ type: 'sap-sync-run', taxRin: TIN, force: true, ...fields });
const stored = async <T>(key: string) => (await browser.stored())[key] as T | undefined;
const progress = () => stored<SapSyncProgress>('quorvalen_sap_sync_progress');
const position = () => stored<SapSnapshot>(`quorvalen_sap_sync_${TIN}`);
const filings = () => stored<FilingsMap>(`quorvalen_filings_${TIN}`);

/**
 * The pattern is held against the path alone; what stands in the query has to be taken from the
 * request's `query`.
 */
const reads = (path = /odata/) => browser.world.requests.filter((request) => path.test(request.path));
/** Calls back at the nth read of the portal from now on. */
function atRead(number: number, then: (request: WorldRequest) => void): () => void {
  // The override matches any path and returns undefined, which leaves the answer to the portal, so
  // counting doesn't disturb the reading. The callback runs once, since the count passes the
  // number once, and isn't awaited: a message sent from it is still on its way while the portal
  // answers. The returned function takes the override off.
  let count = 0;
  return browser.world.coreTaxPortal.data.override(/./, (request) => {
    if (++count === number) then(request);
    return undefined;
  });
}

test('reads one thing at a time, with pauses, and as long as the portal asks for', async () => {
  const { data, account } = browser.world.coreTaxPortal;
  account.returns = account.returns.slice(0, 3);
  const answered: number[] = [];
  let busy = true;
  const end = data.override(/./, async ({ path }) => {
    // Each answer is held back for a moment, so that a request sent before the previous answer
    // shows up below as a negative pause.
    await new Promise((later) => setTimeout(later, 120));
    answered.push(Date.now());
    // Only the first read of the correspondences is refused; asked again, it gets its usual
    // answer.
    if (!/Correspondences/.test(path) || !busy) return undefined;
    busy = false;
    return { status: 429, headers: { 'Retry-After': '3' } };
  });
  // The next worker, too, rests a fifth as long as it does for an owner.
  const share = 0.2;
  await openApplication(browser, share);
  await browser.killWorker();
  await hurryWorker(browser, share);
  const before = reads().length;
  expect(await sync()).toMatchObject({ ok: true, taxRin: TIN });
  end();
  const sent = reads().slice(before);
  expect(sent.length).toBeGreaterThan(12);
  // A reading must change nothing at the portal, so no other method may occur.
  expect(new Set(sent.map(({ method }) => method))).toEqual(new Set(['GET']));
  // With the first request cut off, `index` points one back: the second request is held against
  // the first answer, the third against the second.
  for (const [index, { at, path }] of sent.slice(1).entries()) {
    const isAskedAgain = /Correspondences/.test(path) && path === sent[index]!.path;
    // At a share of 0.2 the usual pause must be at least 188 ms. For the repeated read it is 598
    // ms, just under the fifth of the three seconds that `Retry-After` asks for.
    expect(at - answered[index]!, path).toBeGreaterThanOrEqual(share * (isAskedAgain ? 2990 : 940));
  }
});

test('a whole reading closes the filed returns in the books, and the next one reads none of them again', async () => {
  const { returns } = companyOfThreeYears();
  browser.world.coreTaxPortal.account.returns = returns;
  await openApplication(browser);
  expect(await sync()).toMatchObject({ ok: true, paused: false, newUrgentAlerts: 0 });
  expect(await progress()).toMatchObject({ running: false, phase: 'done', percent: 100 });
  const filed = (await filings())!;
  // The account holds its tax in hundredths, the books in whole units: 1400 there has to appear as
  // 14 here.
  for (const { type, period, figures } of returns)
    if (type === 'VTF1')
      expect(filed[`vat10:${period}`]).toMatchObject({ filed: true, sapOutputVat: figures!.tax / 100 });
  expect(Object.keys((await position())!.formSummaries)).toHaveLength(returns.length);

  // Even a forced reading must not fetch a form again that the one before has stored.
  const before = reads(/GetFormData/).length;
  expect(await sync()).toMatchObject({ ok: true });
  expect(reads(/GetFormData/)).toHaveLength(before);
});

test.each([2, 14, 25])(
  'paused at read %i it goes on from there, and reads no return twice',
  async (number) => {
    // Emptied here, so that the count at the end covers both readings of this test and nothing
    // earlier.
    browser.world.requests.length = 0;
    await openApplication(browser);
    let wasRunning: unknown;
    const end = atRead(number, () => {
      wasRunning = send({ type: 'sap-sync-cancel' });
    });
    const first = await sync();
    end();
    expect(await wasRunning).toEqual({ ok: true, wasRunning: true });
    // Stopped at read 2, the reading fails as cancelled; stopped at 14 or 25, it succeeds with
    // what it has and calls itself paused. The stored progress says paused in both cases.
    expect(first).toMatchObject(number < 12 ? { ok: false, cancelled: true } : { ok: true, paused: true });
    expect(await progress()).toMatchObject({ running: false, phase: 'paused' });
    expect(await sync()).toMatchObject({ ok: true, paused: false });
    const asked = reads(/GetFormData/).map(({ query }) => query.FormBundleID);
    expect(new Set(asked).size).toBe(asked.length);
  },
);

test('cut off with its worker it is no longer shown as running, and can be started again', async () => {
  await openApplication(browser);
  const reached = new Promise<void>((resolve) => atRead(20, () => resolve()));
  // The answer is lost with the worker. The catch is attached at once, so that the rejection isn't
  // reported as unhandled while the test waits elsewhere.
  const cutOff = sync().catch(() => null);
  await reached;
  await browser.killWorker();
  await cutOff;
  await hurryWorker(browser);
  // The ended worker can't correct its own record. The next one has to, which takes a moment,
  // hence the polling.
  await expect.poll(progress).toMatchObject({ running: false, phase: 'paused' });
  expect(await sync()).toMatchObject({ ok: true, paused: false });
});

test('a reading that lost its worker leaves the portal to the next one', async () => {
  const { data, account } = browser.world.coreTaxPortal;
  account.returns = [];
  await openApplication(browser);
  // `goOn` gets its real value at once, because a promise runs its executor while it is being
  // created.
  let [count, goOn] = [0, () => undefined as unknown];
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const reached = new Promise<void>((resolve) => {
    data.override(/./, async () => {
      count++;
      // Read 4 belongs to the first reading and stays open while its worker is ended. Read 5 comes
      // from the next reading and releases it, so the old one gets its answer just when it could
      // get in the way.
      if (count === 4) {
        resolve();
        await held;
      }
      // The next reading has begun.
      if (count === 5) goOn();
      return undefined;
    });
  });
  const before = reads(/PaymentDocuments/).length;
  const cutOff = sync().catch(() => null);
  await reached;
  await browser.killWorker();
  await cutOff;
  expect(await sync()).toMatchObject({ ok: true });
  // Had the old reading gone on after its late answer, it would have asked for the payments as
  // well, and there would be two more.
  expect(reads(/PaymentDocuments/)).toHaveLength(before + 1);
});

test('a tab that the browser has put to sleep is woken first', async () => {
  await openApplication(browser);
  // The browser doesn't discard an active tab, so another one has to be in front.
  await app.bringToFront();
  const isAsleep = await (await browser.worker()).evaluate(async () => {
    const [tab] = await chrome.tabs.query({ url: 'https://core-taxation.example/*' });
    return (await chrome.tabs.discard(tab!.id!))?.discarded;
  });
  expect(isAsleep).toBe(true);
  // The page that wakes takes all its pauses: that it is read is enough.
  const end = atRead(2, () => void send({ type: 'sap-sync-cancel' }));
  expect(await sync()).toMatchObject({ ok: false, cancelled: true });
  end();
});

test('a lost login is named, whether it shows as a refusal, a way elsewhere or a login page', async () => {
  const { data } = browser.world.coreTaxPortal;
  await openApplication(browser);
  const lost: Answer[] = [
    { status: 401 },
    redirect('https://login.core-taxation.example:8080/auth'),
    html('<!doctype html><form>'),
  ];
  for (const answer of lost) {
    const end = data.override(/Invoices/, answer);
    expect(await sync()).toMatchObject({ ok: false, cancelled: false, error: 'SAP_SESSION_EXPIRED' });
    // The text says that the SAP session has ended. Together with `cancelled: false` it keeps a
    // lost login apart from a stop by the owner.
    expect((await progress())?.detail).toContain('انتهت جلسة ساب');
    end();
  }
});

test('a return that the portal could not give changes no figure, and is read the next time', async () => {
  const { data, account } = browser.world.coreTaxPortal;
  const hidden = account.returns.find(({ type }) => type === 'VTF1')!;
  const end = data.override(/GetFormData/, ({ query }) =>
    query.FormBundleID?.includes(hidden.bundleId) ? { status: 503 } : undefined,
  );
  await openApplication(browser);
  expect(await sync()).toMatchObject({ ok: true, paused: false });
  // One missing form doesn't fail the reading: it ends as done, but marked incomplete.
  expect(await progress()).toMatchObject({ phase: 'done', incomplete: true });
  expect((await position())!.calibration.vatFiledByPeriod).not.toHaveProperty([hidden.period]);
  expect((await filings())![`vat10:${hidden.period}`]).not.toHaveProperty('sapVatDue');
  end();
  await sync();
  expect((await filings())![`vat10:${hidden.period}`]).toHaveProperty('sapVatDue');
});

test("another company's login leaves the open company's records as they are", async () => {
  await openApplication(browser);
  await sync();
  const ofOpen = async () => Object.entries(await browser.stored()).filter(([key]) => key.endsWith(TIN));
  const before = JSON.stringify(await ofOpen());

  const { coreTaxPortal } = browser.world;
  coreTaxPortal.account = Object.assign(new TaxAccount(), { accountId: '2000', tin: '555555555' });
  // A single return tells this company's records from those of the open one, which has more.
  coreTaxPortal.account.file('VTF1', '2025-01', { base: 100, tax: 14 });
  await openApplication(browser);
  await browser.context
    .pages()
    .find((page) => page.url() === SAP_HOME_URL)!
    .close();
  expect(await sync()).toMatchObject({ ok: true, taxRin: '555555555' });
  expect(
    Object.keys((await stored<SapSnapshot>('quorvalen_sap_sync_555555555'))!.formSummaries),
  ).toHaveLength(1);

  // Without its number nobody knows whose login it is.
  const end = coreTaxPortal.data.override(/TINSet|TaxpayerProfileSet/, { status: 503 });
  expect(await sync()).toMatchObject({ ok: false, error: 'SAP_TAXPAYER_UNKNOWN' });
  end();
  // Compared after both the other company's reading and the failed one.
  expect(JSON.stringify(await ofOpen())).toBe(before);
});
