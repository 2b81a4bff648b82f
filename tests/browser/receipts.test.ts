import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { RunRecord } from '../../src/submissions/records';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED } from './main-page';

const inTime = { timeout: 30_000, interval: 200 };

let browser: TestBrowser;
let page: Page;
beforeAll(async () => {
  browser = await openBrowser();
  const account = { ...LINKED.quorvalen_account, ...browser.world.accountServer.account };
  await browser.store({
    ...LINKED,
    quorvalen_account: account,
    quorvalen_sync_token: browser.world.accountServer.token,
    quorvalen_local_settings: { pos: { device_serial: 'POS-7' } },
  });
  await browser.openPortal();
  page = await browser.openPage('app.html');
});
afterAll(() => browser.close());

const run = async () => (await browser.stored()).quorvalen_run as RunRecord | undefined;
const numbers = () =>
  browser.world.taxPortal.receipts.batches.map((batch) => batch.map(({ header }) => header.receiptNumber));

/** Writes a receipt over a sale to a consumer; `sign_now` starts a run. */
function sell(internal_id: string, sign_now: boolean): Promise<unknown> {
  const lines = [{ description: 'زيتون', itemCode: 'EG-123456789-1001', quantity: 2, unitPrice: 50 }];
  const invoice = { internal_id, doc_kind: 'receipt', buyer_type: 'P', buyer_id: '', buyer_name: '', lines };
  return page.evaluate((message) => chrome.runtime.sendMessage(message), {
    type: 'local-quick-invoice-create',
    invoice,
    approve_now: true,
    sign_now,
  });
}

test('receipts go without a token, in one chain, and an upload whose answer was lost never again', async () => {
  browser.world.signingApp.set({ plugged: false });
  const { receipts, gateway } = browser.world.taxPortal;
  expect(await sell('R-1', false)).toMatchObject({ ok: true, status: 'approved' });
  await sell('R-2', true);
  await expect.poll(numbers, inTime).toEqual([['R-1', 'R-2']]);
  await expect.poll(run, inTime).toMatchObject({ phase: 'idle', done: 2 });

  const restore = gateway.override(/receiptbulksubmissions/, (request) => {
    receipts.routes[0]!.answer(request, []);
    return { status: 504 };
  });
  const showList = gateway.override(/receipts\/recent/, { body: { result: [] } });
  await sell('R-3', true);
  await expect.poll(run, inTime).toMatchObject({ phase: 'error', code: 'RECEIPT_SUBMIT_FAILED' });
  restore();
  await page.locator('#run-now').click();
  await expect.poll(run, inTime).toMatchObject({ phase: 'idle' });
  expect(numbers()).toEqual([['R-1', 'R-2'], ['R-3']]);
  const row = page.locator('#queue-body tr', { hasText: 'R-3' }).first();
  await row.getByText('الإيصال اتبعت ومعرفناش نتيجته.').waitFor();
  await row.getByText('راجعها').click();
  const { uuid } = receipts.batches[1]![0]!.header;
  const link = page.locator('#queue-body form a');
  expect(await link.getAttribute('href')).toContain(`/receipts/search/${uuid}/`);

  // The portal's list has caught up.
  showList();
  await sell('R-4', true);
  await expect.poll(numbers, inTime).toEqual([['R-1', 'R-2'], ['R-3'], ['R-4']]);
  await row.getByText('اتبعتت', { exact: true }).waitFor();
});
