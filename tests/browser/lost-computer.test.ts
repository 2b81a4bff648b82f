import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { ask, link, quick, statuses } from './own-device';
import { openPhone } from './phone';

const inTime = { timeout: 40_000, interval: 200 };
const EXPENSES = 'quorvalen_expenses_123456789';
const rent = (amount: number) => ({ id: 'rent', category: 'rent', description: 'إيجار', amount });

const devices: TestBrowser[] = [];
afterAll(async () => {
  // The first one has the world.
  for (const device of devices.splice(0).reverse()) await device.close();
});

/** A computer with token, PIN and portal. */
async function takeIntoUse(): Promise<TestBrowser> {
  const device = await openBrowser({ ...(devices[0] && { world: devices[0].world }) });
  devices.push(device);
  await link(device);
  await device.openPortal();
  return device;
}

/** The owner has his recovery card at hand. */
async function restoreWithCard(page: Page, key: string): Promise<void> {
  await page.getByText('وجدنا نسخاً سحابية مشفرة لحسابك').waitFor();
  await page.getByLabel('مفتاح الطوارئ (على').fill(key);
  await page.keyboard.press('Enter');
  await page
    .getByText(/تم (ال)?استرجاع/)
    .first()
    .waitFor();
}

/** On the owner's recovery card. */
let key = '';
const entered = () => devices[0]!.world.taxPortal.sent.all.map(({ internalId }) => internalId);

test('what the owner approves on his phone goes out from his computer, whose own books stay', async () => {
  const computer = await takeIntoUse();
  const { world } = computer;
  const { signingApp, taxPortal, accountServer } = world;
  signingApp.set({ savedPin: signingApp.state.pin });
  taxPortal.sent.verdict = 'Valid';
  await computer.store({ [EXPENSES]: [rent(5000)] });
  const books = await computer.openPage('app.html#backup');
  await books.getByRole('button', { name: 'حفظ نسخة الآن' }).click();
  await books.getByText('متزامنة سحابياً').waitFor();
  key = await books.getByLabel('مفتاح الطوارئ (على').inputValue();

  const { quorvalen_account, quorvalen_sync_token, quorvalen_consent_v2 } = await computer.stored();
  const account = { quorvalen_account, quorvalen_sync_token, quorvalen_consent_v2 };
  const { page: phone } = await openPhone(computer, 'app.html#backup', account);
  await restoreWithCard(phone, key);
  /** How many invoices of the newest snapshot are still to be entered. */
  const queued = () => accountServer.vault.snapshots[0]!.counts!.queued;
  /** The owner puts the phone away at once. */
  const sell = async (number: string, inQueue: number) => {
    await phone.evaluate(async (message) => {
      await chrome.runtime.sendMessage(message);
      await new Promise((told) => setTimeout(told));
      Object.defineProperty(document, 'hidden', { value: true, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, quick(number));
    await expect.poll(queued, inTime).toBe(inQueue);
  };
  await sell('P-1', 1);

  await computer.store({ [EXPENSES]: [rent(5500)] });
  await books.reload();
  await books.getByRole('button', { name: 'هاتها جنب اللي هنا' }).first().click();
  await books.getByText('شغلك اللي على الجهاز ده فضل زي ما هو').first().waitFor();
  await ask(computer, { type: 'run-now' });
  await expect.poll(() => statuses(computer), inTime).toEqual(['valid']);
  expect((await computer.stored())[EXPENSES]).toEqual([rent(5500)]);
  await books.getByRole('button', { name: 'حفظ نسخة الآن' }).click();
  await books.getByText('متزامنة سحابياً').waitFor();
  // Whatever else it saved would be newer than what the phone has.
  await books.close();
  await sell('P-2', 2);
  expect(entered()).toEqual(['P-1']);
});

test('once that computer is lost, a new one has what both knew, and each sale is on the portal once', async () => {
  const next = await takeIntoUse();
  const page = await next.openPage('app.html#backup');
  await restoreWithCard(page, key);
  await page.locator('#bk-left').waitFor();
  await next.screenshot(page, 'left-at-another-device');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.evaluate(() => Object.assign(location, { hash: 'queue' }));
  await page.locator('#crb-left').waitFor();
  // The lost computer may have known better.
  await ask(next, { type: 'run-now' });
  await page.getByText('يمكن فيه تعديل عليها').waitFor();
  expect(await statuses(next)).toEqual(['approved', 'approved']);
  await page.getByRole('button', { name: 'هات شغل جهازك التاني' }).click();
  await page.getByText('شغلك اللي على الجهاز ده فضل زي ما هو').first().waitFor();
  expect(await page.locator('#bk-left').count()).toBe(0);
  expect((await next.stored())[EXPENSES]).toEqual([rent(5500)]);
  await ask(next, { type: 'run-now' });
  await expect.poll(() => statuses(next), inTime).toEqual(['valid', 'valid']);
  expect(entered()).toEqual(['P-1', 'P-2']);
});
