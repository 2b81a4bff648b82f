import { afterAll, beforeAll, expect, test } from 'vitest';
import type { RunRecord } from '../../src/runner/records';
import { isSignedBy } from '../world/signing-app/verify';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED } from './main-page';

const inTime = { timeout: 50_000, interval: 200 };

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
  const { accountServer, signingApp } = browser.world;
  signingApp.set({ savedPin: signingApp.state.pin });
  await browser.store({ ...LINKED, quorvalen_sync_token: accountServer.token });
});
afterAll(() => browser.close());

const run = async () => (await browser.stored()).quorvalen_run as RunRecord | undefined;

async function ask(type: string): Promise<unknown> {
  const page = await browser.openPage('app.html');
  const reply = await page.evaluate((asked) => chrome.runtime.sendMessage({ type: asked }), type);
  await page.close();
  return reply;
}

test('25 approved invoices go in three batches, each signed for what the portal holds', async () => {
  const { accountServer, taxPortal, signingApp, requests } = browser.world;
  const invoices = Array.from({ length: 25 }, () => accountServer.invoices.add({ status: 'approved' }));
  await browser.openPortal();
  expect(await ask('run-now')).toEqual({ ok: true });
  await expect.poll(() => taxPortal.sent.all.length, inTime).toBe(25);
  const submissions = requests.filter(({ path, method }) => method === 'POST' && path.endsWith('/ui'));
  const sizes = submissions.map(({ json }) => (json as Submitted).submission.documents.length);
  expect(sizes).toEqual([10, 10, 5]);
  const numbers = taxPortal.sent.all.map(({ internalId }) => internalId);
  expect(new Set(numbers)).toEqual(new Set(invoices.map(({ internal_id }) => internal_id)));
  for (const { internalId, signature, signedText } of taxPortal.sent.all)
    expect(
      await isSignedBy(signingApp.certificate.certificate, signature, Buffer.from(signedText)),
      internalId,
    ).toBe(true);

  for (const [index, one] of taxPortal.sent.all.entries()) one.status = index < 2 ? 'Invalid' : 'Valid';
  await expect.poll(run, inTime).toMatchObject({ phase: 'done', portal_valid: 23, portal_invalid: 2 });
  const statuses = new Set(invoices.map(({ status }) => status));
  expect(statuses).toEqual(new Set(['valid', 'invalid']));
  expect((await run())?.text).toMatch(/اعتماد 23 فاتورة.*إدخال 2 فاتورة.*رفضتها/);
});

interface Submitted {
  submission: { documents: readonly object[] };
}
