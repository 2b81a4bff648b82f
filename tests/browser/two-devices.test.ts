import { afterEach, beforeEach, expect, test } from 'vitest';
import type { RunRecord } from '../../src/submissions/records';
import type { World } from '../world/world';
import { openBrowser, type TestBrowser } from './harness';
import { ask, enterFromFile, join, link, quick, statuses } from './own-device';

const inTime = { timeout: 40_000, interval: 200 };

let first: TestBrowser;
let second: TestBrowser;
let world: World;

beforeEach(async () => {
  first = await openBrowser();
  ({ world } = first);
  second = await openBrowser({ world });
  world.signingApp.set({ savedPin: world.signingApp.state.pin });
  world.taxPortal.sent.verdict = 'Valid';
  for (const device of [first, second]) {
    await link(device);
    await device.openPortal();
  }
  expect(await join(first, second)).toMatchObject({ ok: true });
});
afterEach(async () => {
  await first.close();
  await second.close();
});

const entered = () => world.taxPortal.sent.all.map(({ internalId, total }) => [internalId, total]);
const run = async (device: TestBrowser) => (await device.stored()).quorvalen_run as RunRecord | undefined;

test('two invoices of one number: one stands on the portal, and the other says why it was refused', async () => {
  for (const number of ['Q-7', 'Q-8']) await ask(first, quick(number));
  await expect.poll(() => statuses(first), inTime).toEqual(['valid', 'valid']);
  const lines = [{ description: 'بن', itemCode: 'EG-123456789-1001', quantity: 1, unitPrice: 700 }];
  await ask(second, quick('Q-7', { lines }));
  await expect.poll(() => statuses(second), inTime).toEqual(['rejected']);
  expect(entered()).toHaveLength(2);
  const page = await second.openPage('app.html#queue');
  await page.getByText('لو هي نفسها ارفض دي، ولو لأ انسخها برقم جديد').waitFor();
  await second.screenshot(page, 'number-taken');
  await page.getByRole('button', { name: 'انسخها برقم جديد' }).click();
  const number = page.locator('#qvn-qi-invno');
  await expect.poll(() => number.inputValue()).toBe('Q-8');
  // By then this device has asked the portal which numbers the first one has used.
  const next = async () => {
    await page.getByRole('button', { name: 'توليد رقم جديد' }).click();
    return number.inputValue();
  };
  await expect.poll(next, inTime).toBe('Q-9');
  expect(await statuses(first)).toEqual(['valid', 'valid']);
});

test('what one device entered after the other found it invalid is entered once, however late the list is', async () => {
  const { sent } = world.taxPortal;
  sent.verdict = 'Invalid';
  await enterFromFile(first, 'Q-7');
  await expect.poll(() => statuses(first), inTime).toEqual(['rejected']);
  sent.verdict = 'Valid';
  // The login ends before the first device has signed anything, and its claim at once, as after ten minutes.
  world.accountServer.state.leaseSeconds = 0;
  const restore = world.taxPortal.gateway.override(/getsignabledata/i, { status: 401 });
  const [id] = Object.keys((await first.stored()).quorvalen_local_queue as object);
  expect(await ask(first, { type: 'q-approve', ids: [id] })).toMatchObject({ ok: true });
  await expect.poll(() => run(first), inTime).toMatchObject({ phase: 'waiting_login' });
  restore();
  await enterFromFile(second, 'Q-7');
  await expect.poll(entered, inTime).toHaveLength(2);
  sent.all[1]!.submittedAt = Date.now();
  sent.all[0]!.submittedAt = 0;
  sent.lagMs = 60 * 60_000;
  await ask(first, { type: 'run-now' });
  await expect.poll(() => run(first), inTime).toMatchObject({ phase: 'done' });
  expect(await statuses(first)).not.toContain('invalid');
  sent.lagMs = 0;
  await ask(first, { type: 'run-now' });
  await expect.poll(() => statuses(first), inTime).toEqual(['valid']);
  expect(entered()).toHaveLength(2);
});

test('an e-receipt on both devices is sent by one of them', async () => {
  const { receipts } = world.taxPortal;
  const sale = { doc_kind: 'receipt', buyer_type: 'P', buyer_id: '', buyer_name: '' };
  for (const [device, device_serial] of [
    [first, 'POS-1'],
    [second, 'POS-2'],
  ] as const) {
    await device.store({ quorvalen_local_settings: { pos: { device_serial } } });
    await ask(device, quick('R-1', sale));
    await expect.poll(() => statuses(device), inTime).toEqual(['submitted']);
  }
  expect(receipts.batches.flat()).toHaveLength(1);
});
