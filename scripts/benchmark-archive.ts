import type { Page } from 'playwright-core';
import { openBrowser } from '../tests/browser/harness';
import { callInWorker } from '../tests/browser/in-worker';
import { LINKED, openSettings, startAfresh } from '../tests/browser/main-page';
import { pastDocuments } from '../tests/world/tax-portal/gateway/archived-documents';
import type { archiveTimes } from './archive-times';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';

const DOCUMENTS = 50_000;
const GOALS = { storing: 200, reading: 1000, click: 100 };

ensurePrograms();
await packageExtension('dist');
const browser = await openBrowser();
try {
  await startAfresh(browser, LINKED);
  const page = await browser.openPage('app.html');
  await openSettings(page);
  const clicks = await followClicks(page);
  const working = callInWorker(browser, 'scripts/archive-times.ts', 'archiveTimes', DOCUMENTS);
  await clickUntil(page, working);
  const times = (await working) as Awaited<ReturnType<typeof archiveTimes>>;
  console.log(`An archive of ${DOCUMENTS} documents:`);
  console.log(`one more month is stored in ${times.storing} ms (goal: under ${GOALS.storing} ms)`);
  console.log(`all are read in ${times.reading} ms (goal: under ${GOALS.reading} ms)`);
  console.log(`a sync opens it in ${times.opening} ms`);

  browser.world.taxPortal.past.all = pastDocuments(2000, 3, '2024-01');
  await browser.openPortal('/documents');
  await page.bringToFront();
  const message = { type: 'portal-archive-sync', taxRin: '', fromDate: '2024-01', toDate: '2024-03' };
  await clickUntil(
    page,
    page.evaluate((given) => chrome.runtime.sendMessage(given), message),
  );
  const slowest = Math.round(await clicks());
  console.log(`the main page answers a click during a sync within ${slowest} ms (goal: ${GOALS.click} ms)`);
} finally {
  await browser.close();
}

/** The result tells the longest time from a click to the picture that answers it. */
async function followClicks(page: Page): Promise<() => Promise<number>> {
  await page.evaluate(() => {
    const seen = { slowest: 0 };
    const observer = new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) seen.slowest = Math.max(seen.slowest, duration);
    });
    observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
    Object.assign(globalThis, { seen });
  });
  return () => page.evaluate(() => (globalThis as unknown as { seen: { slowest: number } }).seen.slowest);
}

async function clickUntil(page: Page, work: Promise<unknown>): Promise<void> {
  let isDone: boolean = false;
  void work.finally(() => {
    isDone = true;
  });
  while (!isDone) {
    await page.locator('#pl-email').click();
    await page.locator('#sap-pl-user').click();
  }
}
