import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import type { TestBrowser } from './harness';
import { callInWorker } from './in-worker';
import { LINKED, startAfresh } from './main-page';

export const A = '310000001';
export const B = '310000002';

/** Two companies without documents, the books of the first on show; and what else the test finds stored. */
export async function startBooks(browser: TestBrowser, records: object = {}, own = A): Promise<void> {
  await startAfresh(browser, {
    ...LINKED,
    quorvalen_cpa_companies: [
      { rin: own, name: 'شركة النيل للأغذية', kind: 'corp_106' },
      { rin: B, name: 'Cairo Fresh Markets', kind: 'corp_106' },
    ],
    quorvalen_active_acc_rin: own,
    ...records,
  });
  await (await browser.worker()).evaluate(() => indexedDB.deleteDatabase('quorvalen_archive'));
}

/** Stores the portal's documents of a company. */
export async function archive(
  browser: TestBrowser,
  rin: string,
  docs: readonly LedgerDocument[],
): Promise<void> {
  await callInWorker(browser, 'src/archive/archive.ts', 'saveArchive', rin, { docs, statusSchemaVersion: 3 });
}

/** Opens a tab such as `vat10/purchases`; resolves once it shows. */
export async function openTab(browser: TestBrowser, tab: string): Promise<Page> {
  const page = await browser.openPage(`app.html#accounting/${tab}`);
  await page.locator(`#acc-panels > #acc-panel-${tab.split('/')[0]}`).waitFor();
  return page;
}

/** What a press of the button saves. */
export async function fileOf(page: Page, button: string) {
  const [download] = await Promise.all([page.waitForEvent('download'), page.click(button)]);
  const bytes = readFileSync(await download.path());
  return { name: download.suggestedFilename(), bytes, text: bytes.toString() };
}

/** Lets the page's storage fail until the function that it resolves is called. */
export async function breakStorage(page: Page, operation: 'get' | 'set'): Promise<() => Promise<void>> {
  const mend = await page.evaluateHandle((name) => {
    const { local } = chrome.storage;
    const real = local[name];
    Object.assign(local, { [name]: () => Promise.reject(new Error('disk')) });
    return () => void Object.assign(local, { [name]: real });
  }, operation);
  return () => mend.evaluate((now) => now());
}
