/*
 * Runs the connect screens of the extension's page in a real browser, with the account server, the
 * shop and Odoo played by `browser.world`. One browser serves the whole run. `openConnect` gives a
 * test its starting state: it mends both systems, sets the kind of account on the server and in
 * storage, restarts the worker and opens one tab of the screen. Tests then act through the page or
 * by messages to the worker, and judge by the page's text, the stored records and the requests
 * that the world has recorded. What a test changes in the world beyond that, it prepares itself.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { tableOf } from '../../src/queue/records';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';

let browser: TestBrowser;
beforeAll(async () => {
  // The browser's own question cannot be answered here, so the owner's systems are allowed from the start.
  browser = await openBrowser({
    manifest: { host_permissions: ['https://*/*'], optional_host_permissions: [] },
  });
});
// If `openBrowser` fails there is no browser to close, and the optional call keeps a second error
// from covering the first.
afterAll(() => browser?.close());

/** Opens a tab for an account that keeps its invoices on the server or on this device. */
async function openConnect(tab: string, where: 'server' | 'device'): Promise<Page> {
  const { accountServer, wooShop, odoo } = browser.world;
  // Tests below leave the shop answering 503 and Odoo redirecting, and the next one must not
  // inherit that.
  wooShop.broken = odoo.broken = null;
  // Exactly one of the two flags is true. The same object goes to the server and into the stored
  // account, so that both sides agree on where the invoices are kept.
  const kind = { company_id: '12', is_seller: where === 'server', local_first: where === 'device' };
  accountServer.account = kind;
  await startAfresh(browser, {
    ...LINKED,
    quorvalen_account: { ...LINKED.quorvalen_account, ...kind },
    quorvalen_sync_token: accountServer.token,
  });
  // The worker takes up an account as it starts.
  await browser.killWorker();
  return browser.openPage(`app.html#connect/${tab}`);
}

/** Answers the browser's question for access, and tells which addresses it was asked for. */
async function answerPermission(page: Page, granted: boolean): Promise<() => Promise<string[]>> {
  // The function runs inside the page and cannot see `granted` from here, so the answer is handed
  // over as an argument.
  await page.evaluate((answer) => {
    const asked: string[] = [];
    const request = async ({ origins }: { origins: string[] }) => {
      // Outside a click the browser refuses the question itself.
      if (!navigator.userActivation.isActive)
        throw new Error('This function must be called during a user gesture');
      // Noted before the answer is given, so a refused question is counted as well.
      asked.push(...origins);
      return answer;
    };
    // This replaces the whole `permissions` object, in this page only. A reload brings the
    // browser's own back, and a second call puts a new answer and an empty list in place.
    Object.assign(chrome, { permissions: { request } });
    Object.assign(globalThis, { asked });
  }, granted);
  // Reads the list at the moment it is called, not when the answer was set up.
  return () => page.evaluate(() => (globalThis as unknown as { asked: string[] }).asked);
}

/**
 * The count runs on over all recorded requests, so only the difference between two readings says
 * anything.
 */
const listCalls = () =>
  browser.world.requests.filter(({ path, query }) => path.endsWith('connect.php') && query.action === 'list')
    .length;

test('the owner agrees in his shop and comes back to the third step; leaving ends the asking', async () => {
  const { accountServer, wooShop } = browser.world;
  // Agreeing in the shop makes the account server hold the keys, which is what the waiting page
  // asks about.
  wooShop.onApprove = () => {
    accountServer.connections.keysReceived = true;
  };
  const page = await openConnect('systems', 'server');
  // From here the page's timers follow a clock that the test moves, so ten seconds of asking pass
  // at once.
  await page.clock.install();
  const begin = async () => {
    await page.locator('[data-kind=woocommerce] button').click();
    await page.locator('#cx-woo-url').fill(wooShop.url);
    await page.locator('#cx-woo-next').click();
    // The wait for the new tab starts before the click that opens it, or a quick tab would be
    // missed.
    const shop = page.context().waitForEvent('page');
    await page.locator('#cx-woo-open').click();
    return shop;
  };
  const left = await begin();
  await left.close();
  // The owner walks away halfway: the shop's tab is closed without an agreement and the page goes
  // back to the list of systems.
  await page.locator('#cx-crumb-back').click();
  await page.locator('.system-card').first().waitFor();
  // Goes the same way, so whatever was asked before it has arrived.
  const settled = () =>
    page.evaluate(() =>
      chrome.runtime.sendMessage({ type: 'connect-call', action: 'webhook', params: { op: 'info' } }),
    );
  await settled();
  // Counted only after `settled`, since a call still on its way would arrive later and look like a
  // new one. The second `settled` does the same for calls that the ten seconds might have set off.
  const calls = listCalls();
  await page.clock.runFor(10_000);
  await settled();
  expect(listCalls()).toBe(calls);

  // The same steps a second time, now with the agreement: having left once must not stand in the
  // way of connecting.
  const shop = await begin();
  await shop.locator('#approve').click();
  await page.locator('#cx-woo-found', { hasText: 'لقينا 42 طلب' }).waitFor();
  await page.locator('#cx-woo-save').click();
  await page.locator('#cx-msg', { hasText: 'اتحفظ الربط والمزامنة بدأت.' }).waitFor();
  expect(await page.locator('[data-kind=woocommerce] .pill').textContent()).toBe('متصل');
});

test('a new API token is seen once and then nowhere', async () => {
  const page = await openConnect('api', 'server');
  await page.locator('#cx-token-regen').click();
  await page.locator('#cx-token-once').waitFor();
  const token = (await page.locator('#cx-token-val').textContent()) ?? '';
  // The page must show the very token that the server now holds, otherwise the searches for it
  // below would prove nothing.
  expect(token).toBe(browser.world.accountServer.connections.token);
  expect(await page.locator('#cx-sample-req').textContent()).not.toContain(token);
  expect(await accessibilityFaults(page)).toEqual([]);

  // Leaving the tab and coming back is what ends the one showing: the token must be gone from the
  // whole page, and then stand masked with nothing left to copy.
  await page.locator('#cx-tab-upload').click();
  expect(await page.content()).not.toContain(token);
  await page.locator('#cx-tab-api').click();
  await page.locator('#cx-token-val', { hasText: '••••' }).waitFor();
  expect(await page.locator('#cx-token-copy').isDisabled()).toBe(true);
  // The token may not stay behind in storage, in the console or in the files of the browser's
  // profile either.
  expect(JSON.stringify(await browser.stored())).not.toContain(token);
  expect(browser.console.join('\n')).not.toContain(token);
  expect(browser.profileFilesWith(token)).toEqual([]);
});

test('a shop is read on the device itself, with keys that storage never shows', async () => {
  const { wooShop, odoo } = browser.world;
  const page = await openConnect('systems', 'device');
  // More than one poll reads, 120 of them changed in one second.
  const second = (id: number) => (id <= 120 ? 0 : id - 120);
  // Orders 1001 to 1120 all fall on 10:00:00, order 1121 on 10:00:01, and order 1300 on second
  // 180, which `Date.UTC` carries over to 10:03:00. Month 11 is December, and the slice cuts off
  // the milliseconds and the Z.
  for (let id = 1; id <= 300; id++)
    wooShop.sell(1000 + id, new Date(Date.UTC(2026, 11, 2, 10, 0, second(id))).toISOString().slice(0, 19));

  // Without the browser's permission nothing is asked of the system.
  const refused = await answerPermission(page, false);
  await page.locator('[data-kind=odoo] button').click();
  await page.locator('#cx-odoo-url').fill(`${odoo.url}/web`);
  await page.locator('#cx-odoo-test').click();
  await page.locator('#cx-odoo-error', { hasText: 'مرفوضة' }).waitFor();
  // The address was typed with `/web` at its end, but the question covers the whole host, without
  // that path.
  expect(await refused()).toEqual([`${odoo.url}/*`]);
  expect(browser.world.requests.filter(({ host }) => host === odoo.hosts[0])).toEqual([]);
  await page.locator('#cx-odoo-cancel').click();

  // From now on the question is granted. The reader that this returns is not needed here.
  await answerPermission(page, true);
  await page.locator('[data-kind=woocommerce] button').click();
  await page.locator('#cx-woo-url').fill(wooShop.url);
  await page.locator('#cx-woo-ck').fill(wooShop.consumerKey);
  await page.locator('#cx-woo-cs').fill(wooShop.consumerSecret);
  await page.locator('#cx-woo-next').click();
  await page.locator('#cx-woo-save:enabled').waitFor();
  // Asks the worker for a round directly and waits for its answer, so that the test need not wait
  // for the worker's own schedule.
  const sync = () =>
    page.evaluate(() => chrome.runtime.sendMessage({ type: 'local-connect-sync', params: {} }));
  // The owner has not chosen yet from which day on he wants them.
  expect(await sync()).toMatchObject({ body: { polled: 0, enqueued: 0 } });
  await page.locator('#cx-woo-save').click();
  await page.locator('#cx-msg', { hasText: 'اتحفظ الربط والمزامنة بدأت.' }).waitFor();
  await sync();
  const records = await browser.stored();
  // Exactly 300: no order lost and none taken twice, also where a poll ends among the 120 that
  // share one second.
  expect(Object.values(tableOf(records))).toHaveLength(300);
  const stored = JSON.stringify(records);
  expect(stored).not.toContain(wooShop.consumerKey);
  expect(stored).not.toContain(wooShop.consumerSecret);

  // The round meets a failing shop, and going to another tab and back draws the list again with
  // the connection in its waiting state.
  wooShop.broken = { status: 503, body: 'down' };
  await sync();
  await page.locator('#cx-tab-upload').click();
  await page.locator('#cx-tab-systems').click();
  // Until the list tells of that, the button may move away while it is pressed.
  await page.locator('[data-kind=woocommerce][data-state=wait] button').click();
  // The shop still answers 503 here, so parting from it must work without its help.
  await page.locator('#cx-woo-disconnect').click();
  await page.locator('#cx-msg', { hasText: 'اتفصل الربط' }).waitFor();
});

test('a browser that a backup brought the shop to reads it once its owner allows that', async () => {
  const { wooShop } = browser.world;
  // The browser goes on sparing an address that just failed.
  Object.assign(wooShop, { host: 'market.delta.example', orders: [] });
  const page = await openConnect('systems', 'device');
  const { url, consumerKey, consumerSecret } = wooShop;
  // Saved by a message to the worker instead of through the form, since this browser's owner never
  // filled one in.
  await page.evaluate((params) => chrome.runtime.sendMessage({ type: 'local-connect-save', params }), {
    ...{ kind: 'woocommerce', store_url: url },
    ...{ consumer_key: consumerKey, consumer_secret: consumerSecret },
  });
  const { quorvalen_connect_conns: rows } = await browser.stored();
  // Puts the connection in the state that a missing permission leaves, keeping all its other
  // fields. The page is not reloaded, so it has to notice the change in storage by itself.
  await browser.store({
    quorvalen_connect_conns: (rows as object[]).map((row) => ({ ...row, last_error: 'NO_HOST_ACCESS' })),
  });
  const access = page.locator('#connect-access');
  await access.getByText('مش مسموح له يوصل إلى WooCommerce').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  const asked = await answerPermission(page, true);
  await access.getByRole('button', { name: 'السماح بالاتصال' }).click();
  await access.waitFor({ state: 'hidden' });
  // One question, for this shop's address alone.
  expect(await asked()).toEqual([`${url}/*`]);
  // The granted access also clears the stored error, not just the notice on the page.
  expect(await browser.stored()).toMatchObject({ quorvalen_connect_conns: [{ last_error: '' }] });
});

test('an Odoo that leads to another host takes no key there', async () => {
  const { odoo, requests } = browser.world;
  const page = await openConnect('systems', 'device');
  // Empties the array in place, because the filter below reads this same array.
  requests.length = 0;
  // Set after `openConnect`, which would have cleared it. A 307 keeps the method and the body, so
  // a client that follows it would send the key on to the other host.
  odoo.broken = { status: 307, headers: { Location: 'https://elsewhere.example/' } };
  const { url, db, user, apiKey } = odoo;
  const answer = await page.evaluate(
    (params) => chrome.runtime.sendMessage({ type: 'local-connect-test', params }),
    { kind: 'odoo', url, db, user, api_key: apiKey },
  );
  expect(answer).toMatchObject({ ok: false });
  const told = requests.filter(({ text }) => text.includes(apiKey)).map(({ host }) => host);
  // Equality works both ways: no other host got the key, and each of Odoo's own did, so a test
  // call that sent nothing would fail here.
  expect(new Set(told)).toEqual(new Set(odoo.hosts));
});

test('the template, uploaded as it is, gives the amounts that it shows', async () => {
  const page = await openConnect('upload', 'device');
  const download = page.waitForEvent('download');
  await page.locator('#cx-template').click();
  // The bytes are kept in memory, because the same file is uploaded twice.
  const file = {
    name: 'sales.csv',
    mimeType: 'text/csv',
    buffer: readFileSync(await (await download).path()),
  };
  // The undisturbed way through the upload, used for the second round. The first round is written
  // out below, because the worker is ended in the middle of it.
  const upload = async () => {
    await page.locator('#cx-file').setInputFiles(file);
    await page.locator('#cx-map-next:enabled').click();
    await page.locator('#cx-commit-go').click();
    await page.locator('#cx-rev-chips').waitFor();
    return page.locator('#cx-up3 tbody tr').allInnerTexts();
  };
  // The browser may end the worker, and the file that it holds, while the owner looks at the columns.
  await page.locator('#cx-file').setInputFiles(file);
  await page.locator('#cx-map-next:enabled').click();
  await browser.killWorker();
  // The worker that took the file is gone by now, and the commit must still come to the same rows.
  await page.locator('#cx-commit-go').click();
  await page.locator('#cx-rev-chips').waitFor();
  const [first, second] = await page.locator('#cx-up3 tbody tr').allInnerTexts();
  expect(first).toMatch(/INV-1001[\s\S]*3,762\.00/);
  expect(second).toMatch(/INV-1002[\s\S]*427\.50/);
  const told = await page.locator('#cx-rev-read').innerText();
  // The total is that of the two rows: 3,762.00 + 427.50 = 4,189.50.
  for (const fact of ['فاتورتين', '2 ديسمبر', '3 ديسمبر', '4,189.50', 'عميلين']) expect(told).toContain(fact);
  expect(await accessibilityFaults(page)).toEqual([]);

  // The same file again: both invoices are known from the first round, and the rows must say so
  // instead of adding them twice.
  await page.locator('#cx-commit-back').click();
  for (const row of await upload()) expect(row).toContain('موجودة قبل كده');
});

test('an ordinary account has its file read by the server, and finds the invoices in the queue', async () => {
  const { invoices, uploads } = browser.world.accountServer;
  // The list of the account server is emptied first, so that the count at the end speaks of this
  // file alone.
  invoices.items = [];
  const page = await openConnect('upload', 'server');
  const file = (text: string) => ({ name: 'sales.csv', mimeType: 'text/csv', buffer: Buffer.from(text) });
  // A file with headings and no rows is refused with the server's code, and the same field then
  // takes the next file.
  await page.locator('#cx-file').setInputFiles(file('Invoice No,Date\n'));
  await page.locator('#cx-up-error', { hasText: 'NO_DATA_ROWS' }).waitFor();
  const sales = file('Invoice No,Date,Customer,Item,Qty,Price\nA-1,2026-12-02,Al Reem,Oil,2,100\n');
  await page.locator('#cx-file').setInputFiles(sales);
  await page.locator('#cx-map-vat14').check();
  await page.locator('#cx-map-next').click();

  // The server forgets a file after a while.
  uploads.expire();
  // The columns were matched against a file that the server no longer has, and the commit must get
  // through all the same.
  await page.locator('#cx-commit-go').click();
  await page.locator('#cx-commit-line', { hasText: 'اتعالجت' }).waitFor();
  // The same button now leads on to the queue.
  await page.locator('#cx-commit-go').click();
  await page.locator('#queue-view', { hasText: 'A-1' }).waitFor();
  // Losing the file on the way may not end in a second copy of the invoice.
  expect(invoices.items).toHaveLength(1);
});

test('an Arabic workbook with a markup-like name is shown as text and can be matched by hand', async () => {
  const page = await openConnect('upload', 'device');
  const workbook = readFileSync(join('tests/fixtures/spreadsheets/libreoffice.xlsx'));
  // The type is left empty, so the file has to be recognised without it.
  await page.locator('#cx-file').setInputFiles({ name: '<img src=x>.xlsx', mimeType: '', buffer: workbook });
  await page.locator('#cx-map-file', { hasText: '<img src=x>.xlsx' }).waitFor();
  // The name stands there as its letters: had it been taken as markup, the view would hold an
  // image.
  expect(await page.locator('#connect-view img').count()).toBe(0);

  const tax = page.locator('[data-field=vat]');
  // Taking the tax column away blocks the next step, until the box in the same row says how to do
  // without one.
  await tax.locator('select').selectOption('');
  expect(await page.locator('#cx-map-next').isDisabled()).toBe(true);
  await tax.locator('input').check();
  await page.locator('#cx-map-next').click();
  await page.locator('#cx-rev-title', { hasText: 'عينة من الصفوف' }).waitFor();
  for (const width of [1280, 390]) {
    await page.setViewportSize({ width, height: 844 });
    expect(await accessibilityFaults(page)).toEqual([]);
    // A page as wide as its window has nothing that sticks out sideways, on a wide screen or a
    // narrow one.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
  }
});

test('the settings show what is stored, so that one change resets no other', async () => {
  const page = await openConnect('settings', 'device');
  await page.locator('#cx-doc-kind-auto').click();
  await page.locator('#cx-tax-type').selectOption('T2');
  // Storing happens after the choice, hence the polling. Both changes must be there together,
  // beside a subtype that the test never touched.
  await expect
    .poll(async () => (await browser.stored()).quorvalen_local_settings)
    .toMatchObject({ tax_type: 'T2', tax_subtype: 'Tbl01', doc_kind: 'auto' });
  // After a reload the fields can only be filled from storage. If they showed defaults instead,
  // the next change could write those over `doc_kind`.
  await page.reload();
  await expect.poll(() => page.locator('#cx-tax-type').inputValue()).toBe('T2');
  await page.locator('#cx-tax-type').selectOption('T1');
  await expect
    .poll(async () => (await browser.stored()).quorvalen_local_settings)
    .toMatchObject({ tax_type: 'T1', doc_kind: 'auto' });
  expect(await accessibilityFaults(page)).toEqual([]);
});
