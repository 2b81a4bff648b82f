import type { Page } from 'playwright-core';
import type { TestBrowser } from './harness';

/** What is stored for an owner who agreed to the terms and linked his account. */
export const LINKED = {
  quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 },
  quorvalen_account: { linked: true, email: 'mona@nile-foods.example', checked_at: 1 },
};

/**
 * What is stored while another worker's run is under way. This one then starts none, which without the
 * account's token would only reset the run that a test lays out.
 */
export const runElsewhere = () => ({ quorvalen_run_lock: { owner: 'another worker', at: Date.now() } });

/** Closes the pages of the last test; the next one finds these records and no others. */
export async function startAfresh(browser: TestBrowser, records: object): Promise<void> {
  // The browser's first tab controls its workers.
  for (const page of browser.context.pages().slice(1)) await page.close();
  // An emptied device takes its last backup from the server.
  browser.world.accountServer.vault.snapshots = [];
  await (await browser.worker()).evaluate(async (given) => {
    await chrome.storage.session.clear();
    await chrome.storage.local.clear();
    // A PIN that the last test left armed holds back updates.
    await chrome.storage.session.clear();
    await chrome.storage.local.set(given);
    for (const notice of Object.keys(await chrome.notifications.getAll()))
      await chrome.notifications.clear(notice);
  }, records);
}

/** The cards of the token, the signing mode and the logins stand in a drawer. */
export async function openSettings(page: Page): Promise<void> {
  await page.locator('#qvn-chip-device').click();
  await page.locator('#qvn-device-drawer[open]').waitFor();
}

/**
 * Answers these messages in the worker's place, each after `delay` ms; the result tells what the page
 * asked for.
 */
export async function standIn(page: Page, answers: Record<string, unknown>, delay = 0) {
  await page.evaluate(
    ([given, wait]) => {
      const { runtime } = chrome;
      const pass = runtime.sendMessage.bind(runtime) as (message: unknown) => Promise<unknown>;
      const sent: unknown[] = [];
      const answer = async (message: { type: string }) => {
        if (!(message.type in given)) return pass(message);
        sent.push(message);
        await new Promise((later) => setTimeout(later, wait));
        return given[message.type];
      };
      Object.assign(runtime, { sendMessage: answer });
      Object.assign(globalThis, { sent });
    },
    [answers, delay] as const,
  );
  return () => page.evaluate(() => (globalThis as unknown as { sent: unknown[] }).sent);
}
