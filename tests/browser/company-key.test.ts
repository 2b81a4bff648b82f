import { afterEach, beforeEach, expect, test } from 'vitest';
import type { World } from '../world/world';
import { openBrowser, type TestBrowser } from './harness';
import { ask, enterFromFile, itemsOf, link, quick } from './own-device';

const inTime = { timeout: 40_000, interval: 200 };
const JOIN = 'ضم الجهاز';

let first: TestBrowser;
let second: TestBrowser | undefined;
let world: World;

beforeEach(async () => {
  first = await openBrowser();
  ({ world } = first);
  world.signingApp.set({ savedPin: world.signingApp.state.pin });
  world.taxPortal.sent.verdict = 'Valid';
  await link(first);
  await keyIs(first, true);
});
afterEach(async () => {
  await second?.close();
  second = undefined;
  await first.close();
});

/** A device that nobody has invited. */
async function addDevice(): Promise<TestBrowser> {
  second = await openBrowser({ world });
  await link(second);
  await keyIs(second, false);
  return second;
}

/** Waits until the device knows whether its key is that of the company's others. */
async function keyIs(device: TestBrowser, isShared: boolean): Promise<void> {
  await ask(device, { type: 'q-sync' });
  const marks = () => world.accountServer.state.wraps.filter(({ kind }) => kind === 'device').length;
  await expect.poll(marks, inTime).toBeGreaterThan(0);
  await expect.poll(async () => 'quorvalen_key_trouble' in (await device.stored()), inTime).toBe(!isShared);
}

const entered = () => world.taxPortal.sent.all.map(({ internalId }) => internalId);
const statuses = async (device: TestBrowser) => (await itemsOf(device)).map(({ status }) => status);

test('a device that was not invited enters nothing until it has joined', async () => {
  const { sent } = world.taxPortal;
  sent.lagMs = 60 * 60_000;
  const uninvited = await addDevice();
  for (const device of [first, uninvited]) {
    await device.openPortal();
    await enterFromFile(device, 'Q-1');
  }
  await expect.poll(entered, inTime).toEqual(['Q-1']);
  await ask(uninvited, { type: 'run-now' });

  const page = await uninvited.openPage('app.html#queue');
  await page.locator('#run-pill', { hasText: 'الإدخال واقف' }).waitFor();
  await uninvited.screenshot(page, 'key-apart');
  await page.getByRole('button', { name: JOIN }).click();
  await uninvited.screenshot(page, 'key-join');
  const { url } = await ask<{ url: string }>(first, { type: 'local-invite-create' });
  await page.getByLabel('عندك دعوة؟').fill(url);
  await page.getByRole('button', { name: 'قبول الدعوة' }).click();
  await page.getByText('اتقبلت الدعوة').waitFor();
  await page.locator('#company-key-card').waitFor({ state: 'hidden' });
  sent.lagMs = 0;
  await ask(uninvited, { type: 'run-now' });
  await expect.poll(() => statuses(uninvited), inTime).toEqual(['valid']);
  expect(entered()).toEqual(['Q-1']);
});

test('a device can go on without the others, which then wait to join it', async () => {
  const alone = await addDevice();
  const page = await alone.openPage('app.html#queue');
  await page.getByRole('button', { name: JOIN }).click();
  await page.getByRole('button', { name: 'كمّل بالجهاز ده لوحده' }).click();
  await page.getByText('الجهاز ده بقى أساس الشركة').waitFor();
  await alone.openPortal();
  await ask(alone, quick('Q-1'));
  await expect.poll(entered, inTime).toEqual(['Q-1']);

  await first.openPortal();
  await ask(first, quick('Q-2'));
  await keyIs(first, false);
  expect(entered()).toEqual(['Q-1']);
});

test('a device whose key was lost says so, and the recovery code brings it back', async () => {
  const { recovery_code } = await ask<{ recovery_code: string }>(first, { type: 'local-recovery-create' });
  await (await first.worker()).evaluate(async () => {
    const request = indexedDB.open('quorvalen-keys-v1');
    await new Promise((opened) => Object.assign(request, { onsuccess: opened }));
    const clear = request.result.transaction('device_keys', 'readwrite').objectStore('device_keys').clear();
    await new Promise((cleared) => Object.assign(clear, { onsuccess: cleared }));
  });
  await first.killWorker();
  await first.openPortal();
  const page = await first.openPage('app.html#queue');
  await page.getByRole('heading', { name: 'مفتاح الشركة مش بيفتح' }).waitFor();
  await page.getByRole('button', { name: 'رجّع المفتاح' }).click();
  await page.getByLabel('عندك رمز استرداد؟').fill(recovery_code);
  await page.getByRole('button', { name: 'استرداد المفتاح' }).click();
  await page.getByText('رجع مفتاح الشركة على الجهاز ده').waitFor();
  await page.locator('#company-key-card').waitFor({ state: 'hidden' });
  await ask(first, quick('Q-1'));
  await expect.poll(entered, inTime).toEqual(['Q-1']);
});
