/*
 * Measures how long the background worker takes to answer a message when it has to start first.
 * One answer is awaited before the timing; then each of 15 rounds ends the worker and clocks
 * `timeToAnswer` from the page.
 */
import { openBrowser } from '../tests/browser/harness';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';

const STARTS = 15;
const GOAL_MS = 100;

ensurePrograms();
await packageExtension('dist');
const browser = await openBrowser();
try {
  const page = await browser.openPage('welcome.html');
  const timeToAnswer = () =>
    page.evaluate(async () => {
      const asked = performance.now();
      await chrome.runtime.sendMessage({ type: 'welcome-portal-status' });
      return performance.now() - asked;
    });
  // A first worker that ends before it is installed is never started again.
  await timeToAnswer();
  const times: number[] = [];
  for (let start = 0; start < STARTS; start++) {
    await browser.killWorker();
    times.push(await timeToAnswer());
  }
  times.sort((a, b) => a - b);
  // Of 15 sorted times, indices 0, 7 and 14 are the fastest, the middle and the slowest.
  const [fastest, median, slowest] = [0, STARTS >> 1, STARTS - 1].map((index) => Math.round(times[index]!));
  console.log(`From a cold start to the worker's first answer, in ${STARTS} starts:`);
  console.log(
    `median ${median} ms, fastest ${fastest} ms, slowest ${slowest} ms (goal: under ${GOAL_MS} ms)`,
  );
} finally {
  await browser.close();
}
