import type { Page } from 'playwright-core';
import { manifest } from '../../scripts/manifest';
import { SAP_AUTH_PATTERN, SAP_HOME_URL, SAP_ORIGIN_PATTERN } from '../../src/shared/settings';
import { ReturnForm } from '../world/core-taxation/return-form';
import { companyOfThreeYears } from '../world/core-taxation/three-years';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';

/** A browser that may read the core-taxation portal: nobody can answer its question in a test. */
export function openCoreTaxBrowser(): Promise<TestBrowser> {
  const host_permissions = [...(manifest().host_permissions ?? []), SAP_ORIGIN_PATTERN, SAP_AUTH_PATTERN];
  return openBrowser({ manifest: { host_permissions } });
}

/** The company of three years is logged in to the portal, and the extension knows nothing of it yet. */
export async function startWithCompany(browser: TestBrowser, records: object = {}): Promise<void> {
  await startAfresh(browser, { ...LINKED, ...records });
  const { coreTaxPortal } = browser.world;
  coreTaxPortal.loggedIn = true;
  coreTaxPortal.account = companyOfThreeYears();
  coreTaxPortal.form = new ReturnForm();
  // The last test's worker remembers when it read last.
  await browser.killWorker();
  await hurryWorker(browser);
}

/** The rests between batches, which the worker keeps, take hardly any time. */
export async function hurryWorker(browser: TestBrowser, share = 0.01): Promise<void> {
  await (await browser.worker()).evaluate(shortenTimers, share);
}

/** The application in a tab. The reader is polite there; most tests need none of its pauses. */
export async function openApplication(browser: TestBrowser, share = 0.01): Promise<Page> {
  const page = await browser.context.newPage();
  await page.addInitScript(shortenTimers, share);
  await page.goto(SAP_HOME_URL);
  return page;
}

function shortenTimers(share: number): void {
  const timer = setTimeout;
  /** In which a tab leaves its page: a browser does that in its own time. */
  const LEAVING_MS = 800;
  Object.assign(globalThis, {
    setTimeout: (task: () => void, ms = 0) => timer(task, ms === LEAVING_MS ? ms : ms * share),
  });
}
