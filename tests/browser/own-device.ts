import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { LocalQueueItem } from '../../src/localfirst/queue/records';
import type { RunRecord } from '../../src/submissions/records';
import type { TestBrowser } from './harness';

/** Links the account of a company that keeps its invoices on its own devices. */
export async function link(device: TestBrowser): Promise<void> {
  const { accountServer } = device.world;
  await device.store({
    quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 },
    quorvalen_sync_token: accountServer.token,
    quorvalen_account: {
      linked: true,
      email: accountServer.email,
      checked_at: 1,
      company_id: '12',
      is_seller: false,
    },
  });
  // The account is read when the worker starts.
  await device.killWorker();
}

/** Sends a message as the device's own page. */
export async function ask<Reply = Record<string, unknown>>(
  device: TestBrowser,
  message: object,
): Promise<Reply> {
  const isOurs = (page: Page) => page.url().startsWith('chrome-extension:');
  const page = device.context.pages().find(isOurs) ?? (await device.openPage('app.html'));
  return (await page.evaluate((sent) => chrome.runtime.sendMessage(sent), message)) as Reply;
}

/** An invoice that the owner writes, approves and has entered. */
export function quick(internal_id: string, invoice: object = {}) {
  return {
    type: 'local-quick-invoice-create',
    invoice: {
      internal_id,
      buyer_type: 'B',
      buyer_id: '987654321',
      buyer_name: 'شركة النيل',
      lines: [{ description: 'شاي', itemCode: 'EG-123456789-1001', quantity: 2, unitPrice: 49.95 }],
      ...invoice,
    },
    approve_now: true,
    sign_now: true,
  };
}

/** Takes in a sale from a file; its product may have the owner's own code. */
export async function upload(device: TestBrowser, number: string, code = 'TEA'): Promise<void> {
  const lines = ['Invoice Number,Buyer Name,Tax ID,Item Code,Description,Quantity,Unit Price,VAT'];
  lines.push(`${number},Nile,987654321,${code},Tea,1,100,14`);
  const file_b64 = Buffer.from(lines.join('\n')).toString('base64');
  const preview = await ask<{ body: { upload_id: string; mapping: object } }>(device, {
    type: 'local-upload-preview',
    params: { file_name: 'sales.csv', file_b64 },
  });
  const { upload_id, mapping } = preview.body;
  await ask(device, { type: 'local-upload-commit', params: { upload_id, mapping } });
  await ask(device, { type: 'q-sync' });
}

/** Has a sale entered that every device may read from the same file. */
export async function enterFromFile(device: TestBrowser, number: string): Promise<void> {
  await upload(device, number, 'EG-123456789-1001');
  const ids = (await itemsOf(device)).map(({ id }) => id);
  expect(await ask(device, { type: 'q-approve', ids })).toMatchObject({ ok: true });
}

/** The invoices that the device keeps. */
export async function itemsOf(device: TestBrowser): Promise<LocalQueueItem[]> {
  return Object.values(
    ((await device.stored()).quorvalen_local_queue ?? {}) as Record<string, LocalQueueItem>,
  );
}

export async function statuses(device: TestBrowser): Promise<string[]> {
  return (await itemsOf(device)).map(({ status }) => status);
}

/** When the device's last run ended; 0 while none has. */
export async function finishedRun(device: TestBrowser): Promise<number> {
  const { finished_at = 0 } = ((await device.stored()).quorvalen_run ?? {}) as RunRecord;
  return finished_at;
}

/** Lets the second device have the company's key of the first. */
export async function join(first: TestBrowser, second: TestBrowser): Promise<unknown> {
  const { url } = await ask<{ url: string }>(first, { type: 'local-invite-create' });
  return ask(second, { type: 'local-invite-accept', url });
}
