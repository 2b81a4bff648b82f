import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { qvHighlight } from '../../src/runner/verdicts/mark-rows';
import { TAX_PORTAL } from '../../src/shared/settings';
import type { RunRecord } from '../../src/submissions/records';
import { RUN_TEXT } from '../../src/submissions/run-text';
import { isSignedBy } from '../world/signing-app/verify';
import { sentDocument } from '../world/tax-portal/gateway/sent-documents';
import { newLogin } from '../world/tax-portal/login';
import { inContentScript } from './content-script';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';
import { PortalPanel } from './portal-panel';

const inTime = { timeout: 50_000, interval: 200 };

let browser: TestBrowser;
let mainPage: Page;

beforeAll(async () => {
  browser = await openBrowser();
  // An account that has its invoices on the server.
  browser.world.accountServer.account = { company_id: 12, is_seller: true, local_first: false };
});
afterAll(() => browser.close());

beforeEach(async () => {
  const { accountServer, signingApp, taxPortal } = browser.world;
  accountServer.invoices.items = [];
  taxPortal.sent.all = [];
  // A run looks for verdicts every ten seconds: only some tests wait for a later look.
  taxPortal.sent.verdict = 'Valid';
  browser.world.requests.length = 0;
  taxPortal.login = newLogin();
  signingApp.set({ savedPin: signingApp.state.pin });
  // The last test's run may still be showing its documents.
  await isRunOver();
  await startAfresh(browser, { ...LINKED, quorvalen_sync_token: accountServer.token });
  mainPage = await browser.openPage('app.html');
});

const isRunOver = () =>
  expect.poll(async () => (await browser.stored()).quorvalen_run_lock, inTime).toBeUndefined();
const run = async () => (await browser.stored()).quorvalen_run as RunRecord | undefined;
const ask = (type: string) => mainPage.evaluate((asked) => chrome.runtime.sendMessage({ type: asked }), type);
const approved = (count: number) =>
  Array.from({ length: count }, () => browser.world.accountServer.invoices.add({ status: 'approved' }));

test('25 approved invoices go in three batches, each signed for what the portal holds', async () => {
  const { taxPortal, signingApp, requests } = browser.world;
  const invoices = approved(25);
  const refused = invoices.slice(0, 2).map(({ internal_id }) => internal_id);
  const restore = taxPortal.gateway.override(/documentsubmissions/i, (_request, own) => {
    const answer = own();
    for (const one of taxPortal.sent.all) if (refused.includes(one.internalId)) one.status = 'Invalid';
    return answer;
  });
  const portal = await browser.openPortal();
  expect(await ask('run-now')).toEqual({ ok: true });
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(25);
  const submissions = requests.filter(({ path, method }) => method === 'POST' && path.endsWith('/ui'));
  const sizes = submissions.map(({ json }) => (json as Submitted).submission.documents.length);
  expect(sizes).toEqual([10, 10, 5]);
  const numbers = taxPortal.sent.all.map(({ internalId }) => internalId);
  expect(new Set(numbers)).toEqual(new Set(invoices.map(({ internal_id }) => internal_id)));
  const { certificate } = signingApp.certificate;
  const isSigned = taxPortal.sent.all.map(({ signature, signedText }) =>
    isSignedBy(certificate, signature, Buffer.from(signedText)),
  );
  expect(await Promise.all(isSigned)).not.toContain(false);

  await expect.poll(run, inTime).toMatchObject({ phase: 'done', portal_valid: 23, portal_invalid: 2 });
  expect(new Set(invoices.map(({ status }) => status))).toEqual(new Set(['valid', 'invalid']));
  await expect.poll(() => portal.locator('.qv-new-row').count(), inTime).toBe(25);
  expect(JSON.stringify(await browser.stored())).not.toContain(taxPortal.login!.token);
  restore();
});

interface Submitted {
  submission: { documents: readonly object[] };
}

test('the owner only logs in and types the PIN; the verdict shows on every page by itself', async () => {
  const { taxPortal, signingApp } = browser.world;
  taxPortal.login = null;
  signingApp.set({ savedPin: '' });
  const [invoice] = approved(1);
  const portal = await browser.openPortal();
  const panel = new PortalPanel(portal);
  const says = async (text: string) => {
    await expect.poll(() => panel.text(), inTime).toContain(text);
    await expect.poll(() => mainPage.locator('#run-card').innerText(), inTime).toContain(text);
  };
  await ask('run-now');
  await says('سجّل دخول على بوابة الفاتورة الإلكترونية');
  await portal.locator('#login').click();
  await says('الرقم السري للفلاشة');
  await portal.bringToFront();
  await panel.click('input');
  await portal.keyboard.type(signingApp.state.pin);
  await portal.keyboard.press('Enter');
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(1);
  await says('تم إدخال فاتورة واحدة على البوابة');
  expect(invoice!.status).toBe('valid');
});

test('a signing application that cannot update itself is for its owner to replace; then the run goes on', async () => {
  const { taxPortal, signingApp } = browser.world;
  const { version, caps } = signingApp.state;
  signingApp.set({ version: '0.9.0', caps: [] });
  approved(1);
  await browser.openPortal();
  await ask('run-now');
  const card = mainPage.locator('#run-card');
  await card.getByText(RUN_TEXT.HOST_TOO_OLD).waitFor();
  await card.getByRole('link', { name: 'تنزيل التطبيق' }).waitFor();
  await mainPage.locator('#ready-host-state', { hasText: 'نسخة قديمة' }).waitFor();
  await browser.screenshot(mainPage, 'too-old');
  signingApp.set({ version, caps });
  await browser.ring('quorvalen-run');
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(1);
});

test('a verdict that comes after the run shows on the open list, the card and the queue without a click', async () => {
  const { taxPortal, accountServer } = browser.world;
  const sent = sentDocument('INV-7');
  taxPortal.sent.all = [sent];
  const { id } = accountServer.invoices.add({
    internal_id: 'INV-7',
    status: 'submitted',
    eta_uuid: sent.uuid,
  });
  const record = { state: 'submitted', at: Date.now(), reported: true, item_id: id, uuid: sent.uuid };
  await browser.store({ quorvalen_submitted: { 'INV-7': record } });
  // The page's own first refresh may have missed it.
  await expect
    .poll(async () => (await ask('q-sync')) && browser.stored())
    .toHaveProperty(['quorvalen_q_items', id]);
  const portal = await browser.open(`${TAX_PORTAL.origin}/documents?page=1`);
  await portal.locator('[data-status="Submitted"]').waitFor();
  sent.status = 'Valid';
  // The alarm rings again and again: it leaves the portal to a run that is still under way.
  const judged = portal.locator('[data-status="Valid"].qv-new-row');
  const ring = () => browser.ring('quorvalen-status-watch');
  await expect.poll(async () => ring().then(() => judged.count()), { ...inTime, interval: 1000 }).toBe(1);
  expect(portal.url()).toContain('?page=1');
  await mainPage.locator('#run-card').getByText('البوابة قبلت فاتورة واحدة ✓').waitFor();
  await mainPage.locator('#queue-body').getByText('مقبولة').waitFor();
});

test('whatever is missing shows on the main page and on the portal, until it is back', async () => {
  const { signingApp, taxPortal } = browser.world;
  const [invoice] = approved(1);
  const portal = await browser.openPortal();
  const panel = new PortalPanel(portal);
  const { state } = signingApp;
  const agreed = { quorvalen_consent_v2: LINKED.quorvalen_consent_v2 };
  const halted = { quorvalen_halted: { code: 'PIN_INCORRECT', tries_left: 2, at: 1 } };
  const forget = async (key: string) =>
    (await browser.worker()).evaluate((name) => chrome.storage.local.remove(name), key);
  const hindrances: [string, () => unknown, () => unknown][] = [
    ['الفلاشة مش ظاهرة', () => signingApp.set({ plugged: false }), () => signingApp.set({ plugged: true })],
    [
      'سجّل دخول بالشركة الصح',
      () => signingApp.set({ taxId: 'VATEG-204815733' }),
      () => signingApp.set({ taxId: state.taxId }),
    ],
    ['شروط الخصوصية', () => forget('quorvalen_consent_v2'), () => browser.store(agreed)],
    ['التوقيع متوقف', () => browser.store(halted), () => forget('quorvalen_halted')],
  ];
  let giveLastBack: () => unknown = () => undefined;
  for (const [text, take, giveBack] of hindrances) {
    // One that is past its look at this would go on.
    await isRunOver();
    await take();
    // Where nothing is missing the run goes on by itself.
    await giveLastBack();
    giveLastBack = giveBack;
    await ask('run-now');
    await expect.poll(async () => (await run())?.text, inTime).toContain(text);
    await expect.poll(() => panel.text(), inTime).toContain(text);
    await expect.poll(() => mainPage.locator('#run-card').innerText(), inTime).toContain(text);
  }
  expect(taxPortal.sent.all).toEqual([]);
  await giveLastBack();
  await ask('run-now');
  await expect.poll(() => invoice!.status, inTime).toBe('valid');
});

test('an invoice whose answer was lost goes on as the owner says', async () => {
  const { taxPortal, accountServer } = browser.world;
  const { id } = accountServer.invoices.add({ status: 'signing', internal_id: 'INV-7' });
  const record = { state: 'unknown', at: 1, item_id: id, problem: 'NEEDS_ATTENTION' };
  await ask('q-sync');
  const button = (name: string) => mainPage.getByRole('button', { name, exact: true });
  const press = (name: string) => button(name).click();
  const isOffered = async () => {
    // The last test's run may still write its own records over this one.
    await browser.store({ quorvalen_submitted: { 'INV-7': record } });
    return button('راجعها').isVisible();
  };
  await expect.poll(isOffered, inTime).toBe(true);
  await press('راجعها');
  await press('موجودة');
  await mainPage.locator('#queue-msg').getByText('سجّل دخول على بوابة الفاتورة الإلكترونية').waitFor();
  await browser.openPortal();
  await press('مش موجودة، ابعتها تاني');
  await expect.poll(() => taxPortal.sent.all.map(({ internalId }) => internalId), inTime).toEqual(['INV-7']);
});

test('a script on the portal starts no run', async () => {
  approved(1);
  const portal = await browser.openPortal();
  const answer = await inContentScript(portal, "chrome.runtime.sendMessage({ type: 'run-now' })");
  expect(answer).toEqual({ ok: false, error: 'FORBIDDEN_SENDER' });
  expect(await run()).toBeUndefined();
});

test('rows of the new documents pulse, also those that the portal draws later, and no others', async () => {
  const { sent } = browser.world.taxPortal;
  sent.all = ['INV-10', 'INV-1', 'XINV-1'].map((number) => sentDocument(number));
  const portal = await browser.open(`${TAX_PORTAL.origin}/documents`);
  await portal.getByText('INV-10').waitFor();
  expect(await portal.evaluate(qvHighlight, ['INV-1', 'a.(b'])).toEqual({ ok: true });
  const marked = () => portal.locator('.qv-new-row td:first-child').allInnerTexts();
  expect(await marked()).toEqual(['INV-1']);
  await portal.evaluate(() => {
    const row = document.querySelector('tbody')!.appendChild(document.createElement('tr'));
    row.innerHTML = '<td>a.(b</td>';
  });
  await expect.poll(marked).toEqual(['INV-1', 'a.(b']);
});

test('a portal tab that the browser put to sleep is woken for the run', async () => {
  approved(1);
  await browser.openPortal();
  await mainPage.bringToFront();
  await (await browser.worker()).evaluate(async (url) => {
    const [tab] = await chrome.tabs.query({ url });
    await chrome.tabs.discard(tab!.id);
  }, `${TAX_PORTAL.origin}/*`);
  await ask('run-now');
  await expect.poll(() => browser.world.taxPortal.sent.all.length, inTime).toBe(1);
});

test('a worker that is killed while it waits for the portal learns the answer from the page', async () => {
  const { taxPortal, requests } = browser.world;
  taxPortal.sent.verdict = 'Submitted';
  const invoices = approved(2);
  await browser.openPortal();
  let ended: Promise<void> | undefined;
  const restore = taxPortal.gateway.override(/documentsubmissions\/ui$/, async (_request, own) => {
    const answer = own();
    ended = browser.killWorker();
    await ended;
    return answer;
  });
  taxPortal.sent.lagMs = Number.POSITIVE_INFINITY;
  await ask('run-now');
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(2);
  // An open page may start the next worker at once.
  await ended;
  restore();
  // The killed run's lock would hold the next one back for three minutes.
  const { quorvalen_run_lock: lock } = (await browser.stored()) as { quorvalen_run_lock: { at: number } };
  await ask('run-now');
  expect(invoices.map(({ status }) => status)).toEqual(['signing', 'signing']);
  await browser.store({ quorvalen_run_lock: { ...lock, at: lock.at - 180_000 } });
  await ask('run-now');
  await expect.poll(() => invoices.map(({ status }) => status), inTime).toEqual(['submitted', 'submitted']);
  taxPortal.sent.lagMs = 0;
  expect(taxPortal.sent.all).toHaveLength(2);
  expect(requests.filter(({ path, method }) => method === 'POST' && path.endsWith('/ui'))).toHaveLength(1);
});
