/*
 * Times what an owner notices in the ledger with 50,000 documents: a key in the search, a change
 * of period and the first opening of each other tab. The archive is filled in the worker before
 * the page opens, and the first ledger row is awaited so that timing starts on a loaded list.
 * `median` handles actions that can be repeated; `firstOpenings` takes one sample a tab, since a
 * first opening can't be had twice on the same page.
 */
import type { Page } from 'playwright-core';
import { openBrowser } from '../tests/browser/harness';
import { callInWorker } from '../tests/browser/in-worker';
import { LINKED, startAfresh } from '../tests/browser/main-page';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';

const DOCUMENTS = 50_000;
const OWNER = '123456789';
const RUNS = 5;

ensurePrograms();
await packageExtension('dist');
const browser = await openBrowser();
try {
  const period = { preset: 'all', fromYm: '', toYm: '' };
  await startAfresh(browser, { ...LINKED, quorvalen_acc_period: period });
  await callInWorker(browser, 'scripts/archive-times.ts', 'archiveTimes', OWNER, DOCUMENTS);
  const page = await browser.openPage('app.html#accounting/ledger');
  await page.locator('#acc-ledger-docs tbody tr').first().waitFor();

  console.log(`The books of ${DOCUMENTS} documents:`);
  const search = page.locator('#acc-ledger-q');
  // Even runs type 7 and odd ones delete it, so the search text differs after each press.
  const typed = await median(page, async (run) => search.press(run % 2 ? 'Backspace' : '7'));
  console.log(`a key in the ledger's search is answered in ${typed} ms (goal: under 100 ms)`);
  // The years take turns, so that no run asks for the one already shown.
  const periods = ['year:2023', 'year:2022'];
  const chosen = await median(page, (run) => page.selectOption('#acc-period-select', periods[run % 2]!));
  console.log(`another period shows after ${chosen} ms (goal: under 300 ms)`);
  const opened = await firstOpenings(page);
  for (const [tab, time] of opened)
    console.log(`the tab ${tab} opens for the first time in ${time} ms (goal: under 300 ms)`);
} finally {
  await browser.close();
}

/** From the browser's own time of the press to the first picture after the panel has changed. */
async function median(page: Page, press: (run: number) => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS * 2; run++) {
    // On a busy computer the press could overtake an observer that nobody waited for.
    const shown = await page.evaluateHandle(() => ({
      after: new Promise<number>((resolve) => {
        let pressed = 0;
        const note = ({ timeStamp }: Event) => {
          // One action can raise several of these events; the time of the first one stands.
          pressed ||= timeStamp;
        };
        for (const type of ['keydown', 'change', 'pointerup'])
          addEventListener(type, note, { capture: true, once: true });
        const panel = document.getElementById('acc-panels')!;
        const changes = new MutationObserver(() => {
          // Changes left over from before the press don't count.
          if (!pressed) return;
          changes.disconnect();
          // The frame callback runs before painting and the timeout after it, so the time includes
          // the drawing.
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - pressed)));
        });
        changes.observe(panel, { childList: true, characterData: true, subtree: true });
      }),
    }));
    await press(run);
    // The promise is wrapped in an object because `evaluateHandle` would otherwise wait for it
    // before the press.
    times.push(await shown.evaluate(({ after }) => after));
    // The rest of a long list follows a moment later.
    await page.waitForTimeout(500);
  }
  // Ten sorted times, of which index 5 is the sixth, the upper of the two middle ones.
  return Math.round(times.sort((a, b) => a - b)[RUNS]!);
}

/** Each tab of the rail, from the press until its own figures stand there: grey bars don't count. */
async function firstOpenings(page: Page): Promise<[tab: string, time: number][]> {
  // `acc-tab-` has 8 characters, so `acc-tab-ledger` becomes `ledger`, which is left out below
  // because it is already open.
  const tabs = await page.locator('[id^="acc-tab-"]').evaluateAll((all) => all.map(({ id }) => id.slice(8)));
  const times: [string, number][] = [];
  for (const tab of tabs.filter((name) => name !== 'ledger')) {
    const time = page.evaluate(async (name) => {
      const pressed = performance.now();
      document.getElementById(`acc-tab-${name}`)!.click();
      const isShown = () => {
        const { ariaBusy, firstElementChild } = document.getElementById('acc-panels')!;
        return ariaBusy === 'false' && firstElementChild?.id === `acc-panel-${name}`;
      };
      while (!isShown()) await new Promise(requestAnimationFrame);
      return Math.round(performance.now() - pressed);
    }, tab);
    times.push([tab, await time]);
    await page.waitForTimeout(500);
  }
  return times;
}
