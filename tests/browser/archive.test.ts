import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { manifest } from '../../scripts/manifest';
import { PORTAL_ID_PATTERN, TAX_PORTAL } from '../../src/shared/settings';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { pastDocuments } from '../world/tax-portal/gateway/archived-documents';
import { newLogin } from '../world/tax-portal/login';
import { openBrowser, type TestBrowser } from './harness';
import { callInWorker } from './in-worker';
import { LINKED, startAfresh } from './main-page';

const OWNER = '123456789';
const YEAR = { fromDate: '2024-01', toDate: '2024-12' };
const THREE_YEARS = { fromDate: '2022-01', toDate: '2024-12' };
let browser: TestBrowser;
let app: Page;

beforeAll(async () => {
  const host_permissions = [...(manifest().host_permissions ?? []), PORTAL_ID_PATTERN];
  browser = await openBrowser({ manifest: { host_permissions } });
});
afterAll(() => browser.close());

beforeEach(async () => {
  await startAfresh(browser, LINKED);
  await (await browser.worker()).evaluate(() => indexedDB.deleteDatabase('quorvalen_archive'));
  const { taxPortal } = browser.world;
  taxPortal.login = newLogin();
  taxPortal.loginAddress = `${TAX_PORTAL.identityOrigin}/Account/Login`;
  taxPortal.identity.attempts.length = 0;
  taxPortal.identity.asks = 'nothing';
  Object.assign(taxPortal.past, { all: pastDocuments(200, 12, '2024-01'), mostRows: 100 });
  app = await browser.openPage('app.html');
  await hurry();
});

/** In which a tab leaves its page, and after which a page that doesn't answer is given up. */
const REAL_TIMES = [800, 15_000];

/** The sync is polite to the portal; the one in the test needs no pauses. They count in a worker's memory only. */
async function hurry(): Promise<void> {
  await (await browser.worker()).evaluate((realTimes) => {
    const worker = globalThis as typeof globalThis & { patient?: typeof setTimeout };
    worker.patient ??= setTimeout;
    const timer = worker.patient;
    Object.assign(worker, {
      setTimeout: (task: () => void, ms = 0) =>
        timer(task, ms > 40_000 || realTimes.includes(ms) ? ms : ms / 100),
    });
  }, REAL_TIMES);
}

const send = (message: object) =>
  app.evaluate((given) => chrome.runtime.sendMessage(given) as Promise<Record<string, unknown>>, message);
const sync = (range: object = YEAR) => send({ type: 'portal-archive-sync', ...range });
const progress = async () =>
  (await browser.stored()).quorvalen_archive_sync_progress as Record<string, unknown> | undefined;

/** Calls back when so many more requests have reached the portal's interface. */
function atRequest(number: number, then: () => void): () => void {
  let count = 0;
  return browser.world.taxPortal.gateway.override(/./, () => {
    if (++count === number) then();
    return undefined;
  });
}

async function expectWholeArchive(): Promise<void> {
  const { past } = browser.world.taxPortal;
  const { docs } = (await callInWorker(browser, 'src/archive/archive.ts', 'loadArchive', OWNER)) as {
    docs: LedgerDocument[];
  };
  const figures = (uuid: string, net: number, vat: number, total: number) =>
    [uuid, net, vat, total].join(' ');
  const stored = docs.map((doc) => figures(doc.uuid, doc.netAmount, doc.vatAmount, doc.totalAmount));
  const listed = past.all.map(({ uuid, net, vat }) => figures(uuid, net / 100, vat / 100, (net + vat) / 100));
  expect(new Set(stored)).toEqual(new Set(listed));
  expect(stored).toHaveLength(listed.length);
}

test('three years of documents: all of them, to the piastre, and nothing new the second time', async () => {
  browser.world.taxPortal.past.all = pastDocuments(1200, 36, '2022-01');
  const portal = await browser.openPortal('/documents');
  expect(await sync(THREE_YEARS)).toMatchObject({
    ...{ ok: true, addedCount: 1200, missingMonths: [], closedTempTab: false },
  });
  await expectWholeArchive();
  expect(await sync(THREE_YEARS)).toMatchObject({ ok: true, addedCount: 0, updatedCount: 0 });
  await expectWholeArchive();
  expect(portal.isClosed()).toBe(false);
  expect(await progress()).toMatchObject({ running: false, phase: 'done', totalStored: 1200 });
}, 120_000);

test('cut off 20 times at any request, it ends as the same archive, and no page shows it as running', async () => {
  browser.world.taxPortal.past.all = pastDocuments(600, 36, '2022-01');
  await browser.openPortal('/documents');
  let random: number = 7;
  for (let cut = 0; cut < 20; cut++) {
    random = (random * 48271) % 2147483647;
    const reached = new Promise<void>((resolve) => atRequest(2 + (random % 12), resolve));
    const ended = (cut > 0 ? send({ type: 'archive-resume-if-needed' }) : sync(THREE_YEARS)).catch(
      () => null,
    );
    await Promise.race([reached, ended]);
    await browser.killWorker();
    await hurry();
    await expect.poll(progress).toMatchObject({ running: false });
  }
  const months = new Set<string>();
  browser.world.taxPortal.gateway.override(/search/, ({ query }) => {
    months.add(String(query.issueDateFrom).slice(0, 7));
    return undefined;
  });
  expect(await send({ type: 'archive-resume-if-needed' })).toMatchObject({ ok: true });
  expect(months.size).toBeLessThan(36);
  await expectWholeArchive();
}, 120_000);

test.each([
  ['nothing', 'wrong'],
  ['second factor', 'right'],
] as const)(
  'a login lost half way, and %s asked of a %s password',
  async (asks, password) => {
    const { taxPortal } = browser.world;
    const { identity } = taxPortal;
    await saveLogin();
    atRequest(20, () => {
      taxPortal.login = null;
      identity.asks = asks;
      identity.account.password = password === 'right' ? 'right' : 'changed';
    });
    const outcome = await sync();
    expect(outcome).toMatchObject({ ok: false, error: 'PORTAL_LOGIN_REQUIRED' });
    expect(identity.attempts).toHaveLength(2);
    expect(await progress()).toMatchObject({ running: false, phase: 'error' });
    const login = browser.context.pages().find((page) => page.url().startsWith(TAX_PORTAL.identityOrigin));
    expect(await login?.evaluate(() => document.visibilityState)).toBe('visible');
  },
  60_000,
);

/** Lets the extension log in by itself. */
async function saveLogin(): Promise<void> {
  const { identity } = browser.world.taxPortal;
  browser.world.taxPortal.login = null;
  identity.account.password = 'right';
  const email = identity.account.identity;
  await send({ type: 'portal-cred-save', email, password: 'right', enabled: true });
}

test('a login that was lost and renewed leaves no month out and no tab behind', async () => {
  await saveLogin();
  atRequest(20, () => {
    browser.world.taxPortal.login = null;
  });
  expect(await sync()).toMatchObject({ ok: true, missingMonths: [], closedTempTab: true });
  expect(browser.world.taxPortal.identity.attempts).toHaveLength(2);
  expect(browser.context.pages().filter((page) => page.url().startsWith('https:'))).toEqual([]);
  await expectWholeArchive();
}, 60_000);

test('the hourly sync types no further login after one that asked for a second factor', async () => {
  const { taxPortal } = browser.world;
  await saveLogin();
  taxPortal.identity.asks = 'second factor';
  const ringAndRead = async () => {
    const before = (await browser.stored()).quorvalen_archive_auto_sync as { lastAutoSyncAt: number };
    await browser.ring('quorvalen-archive-auto-sync');
    const schedule = async () => (await browser.stored()).quorvalen_archive_auto_sync as typeof before;
    await expect.poll(schedule).not.toMatchObject({ lastAutoSyncAt: before.lastAutoSyncAt });
    return schedule();
  };
  await send({ type: 'portal-archive-autosync-set' });
  expect(await ringAndRead()).toMatchObject({ lastAutoStatus: 'AUTO_LOGIN_CAPTCHA' });
  expect(await ringAndRead()).toMatchObject({ lastAutoStatus: 'portal_login_needed' });
  expect(taxPortal.identity.attempts).toHaveLength(1);

  taxPortal.login = newLogin();
  await browser.openPortal('/documents');
  expect(await ringAndRead()).toMatchObject({ lastAutoStatus: 'ok' });
}, 60_000);

test("takes no document of another company that logs in meanwhile into the first one's archive", async () => {
  const portal = await browser.openPortal('/documents');
  let count = 0;
  browser.world.taxPortal.gateway.override(/search/, async (_request, own) => {
    if (++count === 20) {
      browser.world.taxPortal.login = newLogin({ taxRin: '987654321' });
      await browser.openPortal('/documents');
      // What one tab stores reaches the others a moment later.
      await portal.waitForFunction(() => localStorage.USER_DATA.includes('987654321'));
    }
    return own();
  });
  const outcome = await sync();
  expect(outcome).toMatchObject({ ok: false, error: 'PORTAL_LOGIN_REQUIRED' });
  expect(count).toBe(20);
}, 60_000);

test('a month of several pages is complete only after all of them; the banner reads what was missing', async () => {
  const { past, gateway } = browser.world.taxPortal;
  Object.assign(past, { all: pastDocuments(40, 1, '2024-12'), mostRows: 10 });
  const month = { fromDate: '2024-12', toDate: '2024-12' };
  const check = () => send({ type: 'portal-month-completeness', monthKey: '2024-12' });
  await browser.openPortal('/documents');
  await app.bringToFront();
  const restore = gateway.override(/search/, ({ query }) =>
    query.pageNo === '2' ? { status: 503 } : undefined,
  );
  expect(await check()).toMatchObject({ ok: true, complete: false, gates: { sent: false, received: true } });
  expect(await sync(month)).toMatchObject({ missingMonths: ['2024-12'] });
  restore();
  await app.locator('#plh-again').click();
  await expect.poll(progress).toMatchObject({ running: false, phase: 'done', totalStored: 40 });
  await expectWholeArchive();
  expect(await check()).toMatchObject({ complete: true, totalMonthDocs: 40 });
}, 60_000);

test('a tab that was opened for the sync closes, also when the owner stops it from the banner', async () => {
  const tabs = () =>
    browser.context.pages().filter((page) => page.url().startsWith(TAX_PORTAL.origin)).length;
  expect(await sync({ fromDate: '2024-12', toDate: '2024-12' })).toMatchObject({
    ok: true,
    closedTempTab: true,
  });
  expect(tabs()).toBe(0);

  const reached = new Promise<void>((resolve) => atRequest(5, resolve));
  const cutOff = sync().catch(() => null);
  await reached;
  await browser.killWorker();
  await Promise.all([cutOff, hurry(), app.bringToFront()]);
  expect(tabs()).toBe(1);
  expect(await sync()).toMatchObject({ ok: true, closedTempTab: true });
  expect(tabs()).toBe(0);

  let answer = () => {};
  const pressed = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const restore = browser.world.taxPortal.gateway.override(/search/, async (_request, own) => {
    await pressed;
    return own();
  });
  const outcome = sync();
  await app.locator('#plh-cancel').click();
  await expect.poll(progress).toMatchObject({ cancelling: true });
  answer();
  restore();
  expect(await outcome).toMatchObject({ ok: true, cancelled: true, closedTempTab: true });
  expect(tabs()).toBe(0);
  expect(await sync()).toMatchObject({ ok: true, cancelled: false });
  await expectWholeArchive();
}, 60_000);

test('goes on by itself when the browser is online again', async () => {
  await browser.openPortal('/documents');
  // The page's call fails as it does without a connection.
  const restore = browser.world.taxPortal.gateway.override(/search/, ({ query }) =>
    query.issueDateFrom === '2024-06-01' ? { headers: { 'Access-Control-Allow-Origin': 'null' } } : undefined,
  );
  expect(await sync()).toMatchObject({ ok: false, pausedNetwork: true });
  restore();
  // Without the portal's page it asks for the login from afar, and takes nobody away from his work.
  const [portal] = browser.context.pages().filter((page) => page.url().startsWith(TAX_PORTAL.origin));
  await portal!.close();
  const tabs = browser.context.pages().length;
  expect(await send({ type: 'archive-resume-if-needed' })).toMatchObject({ error: 'PORTAL_LOGIN_REQUIRED' });
  expect(browser.context.pages()).toHaveLength(tabs);

  await browser.openPortal('/documents');
  await browser.context.setOffline(true);
  await browser.context.setOffline(false);
  await expect.poll(progress).toMatchObject({ running: false, phase: 'done' });
  await expectWholeArchive();
}, 60_000);

test('a schedule that is changed during its sync stays changed', async () => {
  await browser.openPortal('/documents');
  const changed = new Promise<unknown>((resolve) =>
    atRequest(1, () =>
      resolve(send({ type: 'portal-archive-autosync-set', enabled: true, intervalMinutes: 240 })),
    ),
  );
  await browser.ring('quorvalen-archive-auto-sync');
  await changed;
  const schedule = async () => (await browser.stored()).quorvalen_archive_auto_sync;
  await expect.poll(schedule).toMatchObject({ intervalMinutes: 240, lastAutoStatus: 'ok' });
});
