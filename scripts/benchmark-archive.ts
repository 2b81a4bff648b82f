/*
 * Prints how long the archive takes to store a month and to be read, then how responsive the
 * extension stays during a sync and a backup. The extension is packaged and the archive filled
 * inside the worker first, because the ledger page opened afterwards shows those documents.
 * `watch` runs once for each kind of work on that same page. The goals are only printed beside the
 * figures; missing one fails nothing.
 */
import type { Page } from 'playwright-core';
import { openBrowser } from '../tests/browser/harness';
import { callInWorker } from '../tests/browser/in-worker';
import { LINKED, startAfresh } from '../tests/browser/main-page';
import { pastDocuments } from '../tests/world/tax-portal/gateway/archived-documents';
import type { archiveTimes } from './archive-times';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';

const DOCUMENTS = 50_000;
const GOALS = { storing: 200, reading: 1000, task: 100, answer: 100 };
/** Whose login the portal has: the archive that is filled is the one that is synced. */
const OWNER = '123456789';

ensurePrograms();
await packageExtension('dist');
const browser = await openBrowser();
try {
  const period = { preset: 'all', fromYm: '', toYm: '' };
  await startAfresh(browser, { ...LINKED, quorvalen_acc_period: period });
  const times = (await callInWorker(
    browser,
    'scripts/archive-times.ts',
    'archiveTimes',
    OWNER,
    DOCUMENTS,
  )) as Awaited<ReturnType<typeof archiveTimes>>;
  console.log(`An archive of ${DOCUMENTS} documents:`);
  console.log(`one more month is stored in ${times.storing} ms (goal: under ${GOALS.storing} ms)`);
  console.log(`all are read in ${times.reading} ms (goal: under ${GOALS.reading} ms)`);

  // These 2000 are what the sync has to bring in: `watch` throws when `addedCount` is any other
  // number.
  browser.world.taxPortal.past.all = pastDocuments(2000, 3, '2024-01');
  await browser.openPortal('/documents');
  const page = await browser.openPage('app.html#accounting/ledger');
  await page.locator('#accounting-view tbody tr').first().waitFor();
  for (const work of ['sync', 'backup'] as const) {
    const { seconds, task, answer } = await watch(page, work);
    console.log(`During a ${work} of ${seconds} s`);
    console.log(`the open books are never busy for more than ${task} ms (goal: under ${GOALS.task} ms)`);
    console.log(`the background worker answers within ${answer} ms (goal: under ${GOALS.answer} ms)`);
  }
} finally {
  await browser.close();
}

/** Syncs three months or backs all up; resolves the page's longest task and the worker's slowest answer meanwhile. */
function watch(page: Page, work: 'sync' | 'backup') {
  // The callback runs inside the page, where `work` is out of reach, so it goes in as the argument
  // `asked`.
  return page.evaluate(async (asked) => {
    const started = performance.now();
    // The browser tells of no shorter tasks than this.
    let [task, answer] = [50, 0];
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) task = Math.max(task, duration);
    }).observe({ type: 'longtask' });
    let isDone = false;
    const sync = () =>
      chrome.runtime.sendMessage({ type: 'portal-archive-sync', fromDate: '2024-01', toDate: '2024-03' });
    const { QuorvalenVaultBackup: vault } = globalThis as unknown as {
      QuorvalenVaultBackup: { autoBackup(reason: string, category: string): Promise<{ ok: boolean }> };
    };
    // `finally` ends the loop below on failure too; the rejection itself surfaces at `await done`.
    const done = (asked === 'sync' ? sync() : vault.autoBackup('', 'manual')).finally(() => {
      isDone = true;
    });
    // One question at a time, each sent about 10 ms after the last answer; `answer` keeps the
    // longest round trip. With answers after 12, 85 and 30 ms it ends at 85.
    while (!isDone) {
      const sent = performance.now();
      await chrome.runtime.sendMessage({ type: 'welcome-portal-status' });
      answer = Math.max(answer, performance.now() - sent);
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
    const outcome = await done;
    if (!outcome.ok || (asked === 'sync' && outcome.addedCount !== 2000))
      throw new Error(`The ${asked} did not do what it should.`);
    const seconds = Math.round((performance.now() - started) / 1000);
    // A `task` of 50 here means that no longer one was reported.
    return { seconds, task: Math.round(task), answer: Math.round(answer) };
  }, work);
}
