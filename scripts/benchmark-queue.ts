/*
 * Measures the longest stretch for which the main page's thread is busy while it opens with 5000
 * queued invoices. The queue is filled inside the worker, which is then ended, so the first
 * opening meets no running worker. `longestTask` opens and closes a page of its own each time,
 * traces it over the DevTools protocol and picks the worst task; the median of seven openings is
 * printed.
 */
import { openBrowser } from '../tests/browser/harness';
import { callInWorker } from '../tests/browser/in-worker';
import { LINKED, startAfresh } from '../tests/browser/main-page';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';

const INVOICES = 5000;
const OPENINGS = 7;
/** By then the backup has looked whether it is due. */
const WATCHED_MS = 8000;

/** Of a page's main thread; `tdur` is what it worked, whatever else the computer did. */
interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  tdur?: number;
  args: { name?: string };
}

ensurePrograms();
await packageExtension('dist');
const browser = await openBrowser();
try {
  const account = { ...LINKED.quorvalen_account, company_id: '12', is_seller: false };
  await startAfresh(browser, { ...LINKED, quorvalen_account: account });
  await callInWorker(browser, 'scripts/fill-queue.ts', 'fillQueue', INVOICES);
  await browser.killWorker();
  const longest: number[] = [];
  while (longest.length < OPENINGS) longest.push(await longestTask());
  longest.sort((a, b) => a - b);
  console.log(
    `The main page with ${INVOICES} invoices answers nobody for ${longest[OPENINGS >> 1]} ms at the most (goal: under 90 ms)`,
  );
} finally {
  await browser.close();
}

async function longestTask(): Promise<number> {
  const page = await browser.context.newPage();
  const debug = await browser.context.newCDPSession(page);
  const events: TraceEvent[] = [];
  debug.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])));
  // Started before `goto`, so that the page's loading is traced too.
  await debug.send('Tracing.start', { categories: 'toplevel', transferMode: 'ReportEvents' });
  await page.goto(`chrome-extension://${browser.extensionId}/app.html`);
  await page.locator('#queue-body > tr').first().waitFor();
  await page.waitForTimeout(WATCHED_MS);
  // Listens before asking for the end, or the event could pass unheard.
  const ended = new Promise((end) => debug.once('Tracing.tracingComplete', end));
  await debug.send('Tracing.end');
  await ended;
  await page.close();
  const threads = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  // Process and thread id together name a thread; tasks of other threads are left out.
  const mains = new Set(threads.map(({ pid, tid }) => `${pid} ${tid}`));
  const tasks = events.filter(({ name, pid, tid }) => name.endsWith('RunTask') && mains.has(`${pid} ${tid}`));
  // `tdur` is in microseconds: 85,400 gives 85 ms.
  return Math.round(Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000);
}
