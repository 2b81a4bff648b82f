import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as later } from 'node:timers/promises';
import { type BrowserContext, type CDPSession, chromium, type Page, type Worker } from 'playwright-core';
import { findChromium } from '../../scripts/chromium';
import { TAX_PORTAL } from '../../src/shared/settings';
import { EXTENSION_ID } from '../world/signing-app/signing-app';
import { World } from '../world/world';

const BROWSERS_OWN = 'MAP accounts.google.com ~NOTFOUND, MAP *.googleapis.com ~NOTFOUND';

export interface BrowserOptions {
  /** Fields that this test's copy of the extension has in its manifest instead of the shipped ones. */
  manifest?: Partial<chrome.runtime.ManifestV3>;
  /** Shows the window, without the marks of an automated browser. */
  visible?: boolean;
  /** Further switches of the browser. */
  args?: readonly string[];
  /** A further device of the same owner: this world in place of one of its own. */
  world?: World;
}

/** Starts a browser with the built extension and a world of its own. Close it at the end of the test. */
export async function openBrowser({
  manifest,
  visible = false,
  args = [],
  world: shared,
}: BrowserOptions = {}): Promise<TestBrowser> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvalen-browser-'));
  const extension = join(folder, 'extension');
  const profile = join(folder, 'profile');
  cpSync(process.env.QUORVALEN_EXTENSION ?? 'dist', extension, { recursive: true });
  if (manifest) changeManifest(extension, manifest);

  prepareProfile(profile);

  const world = shared ?? (await World.start(join(folder, 'world')));
  world.signingApp.offerTo(profile);
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium(),
    headless: !visible,
    chromiumSandbox: false,
    ignoreDefaultArgs: ['--disable-extensions', ...(visible ? ['--enable-automation'] : [])],
    args: [
      // Every address leads to the world, so nothing reaches the internet; what the browser asks of its own
      // maker leads nowhere, and so the world hears of nothing but the tests' pages and the extension.
      `--host-resolver-rules=${BROWSERS_OWN}, MAP * 127.0.0.1:${world.port}, EXCLUDE 127.0.0.1, EXCLUDE localhost`,
      `--ignore-certificate-errors-spki-list=${world.keyHash}`,
      '--enable-unsafe-extension-debugging',
      ...(visible ? ['--test-type', '--start-maximized'] : []),
      ...args,
    ],
    env: { ...process.env, TZ: 'Africa/Cairo' },
    locale: 'ar-EG',
    // Without a graphics card the processor paints each frame of a movement.
    reducedMotion: visible ? 'no-preference' : 'reduce',
    viewport: visible ? null : { width: 1280, height: 800 },
  });
  const devTools = await context.browser()!.newBrowserCDPSession();
  await devTools.send('Extensions.loadUnpacked', { path: extension });
  const control = await context.newCDPSession(context.pages()[0]!);
  await control.send('ServiceWorker.enable');
  return new TestBrowser(world, context, folder, devTools, control, !shared);
}

export class TestBrowser {
  readonly extensionId = EXTENSION_ID;
  /** Everything that pages and the background worker wrote to their consoles. */
  readonly console: string[] = [];
  private ending: Promise<void> | undefined;

  constructor(
    readonly world: World,
    readonly context: BrowserContext,
    private readonly folder: string,
    private readonly devTools: CDPSession,
    /** Starts and stops workers; it belongs to the browser's first tab, which stays open. */
    private readonly control: CDPSession,
    private readonly ownsWorld: boolean,
  ) {
    // Also when the process is interrupted; by then the browser is gone.
    process.once('exit', this.removeFiles);
    context.on('console', (message) => this.console.push(message.text()));
    context.on('weberror', (error) => this.console.push(String(error.error())));
  }

  private readonly removeFiles = () => rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });

  /** The extension's files as this browser loaded them. */
  get extensionFolder(): string {
    return join(this.folder, 'extension');
  }

  async openPortal(path = '/'): Promise<Page> {
    return this.openAt(TAX_PORTAL.origin + path);
  }

  /** Opens a page of the extension, such as "app.html#queue". */
  async openPage(name: string): Promise<Page> {
    return this.openAt(`chrome-extension://${this.extensionId}/${name}`);
  }

  /** Any address; a route of the test answers it, too. */
  async open(address: string): Promise<Page> {
    const page = await this.context.newPage();
    await page.goto(address);
    return page;
  }

  /** A tab that begins at its address: an empty one would start a process that ends again at once. */
  private async openAt(address: string): Promise<Page> {
    const created = this.devTools.send('Target.createTarget', { url: address });
    const isCreated = async (page: Page) => (await this.targetId(page)) === (await created).targetId;
    const [page] = await Promise.all([this.context.waitForEvent('page', isCreated), created]);
    await page.waitForLoadState();
    return page;
  }

  private async targetId(page: Page): Promise<string | undefined> {
    const session = await this.context.newCDPSession(page);
    const { targetInfo } = await session.send('Target.getTargetInfo');
    await session.detach();
    return targetInfo.targetId;
  }

  /**
   * The running background worker, started when it sleeps. Any event of the browser can be handed to it
   * there, such as `chrome.runtime.onStartup.dispatch()`.
   */
  async worker(): Promise<Worker> {
    // What a worker is asked while it ends is never answered.
    await this.ending;
    if (!(await this.workerRuns()))
      await this.control.send('ServiceWorker.startWorker', {
        scopeURL: `chrome-extension://${this.extensionId}/`,
      });
    const ours = (worker: Worker) => worker.url().includes(this.extensionId);
    return this.context.serviceWorkers().find(ours) ?? this.context.waitForEvent('serviceworker', ours);
  }

  /** Ends the background worker as the browser does: its memory is gone, the next event starts it anew. */
  killWorker(): Promise<void> {
    this.ending = this.endWorker();
    return this.ending;
  }

  /** Another event may start the next worker at once, under the same name: that one has to live. */
  private async endWorker(): Promise<void> {
    const states = new Set<string>();
    const note = ({ versions }: { versions: { scriptURL: string; runningStatus: string }[] }) => {
      for (const { scriptURL, runningStatus } of versions)
        if (scriptURL.includes(this.extensionId)) states.add(runningStatus);
    };
    this.control.on('ServiceWorker.workerVersionUpdated', note);
    // A worker that is just starting overhears the call.
    while (!states.has('stopping') && !states.has('stopped') && (await this.workerRuns())) {
      await this.control.send('ServiceWorker.stopAllWorkers');
      await later(20);
    }
    while (states.has('stopping') && !states.has('stopped')) await later(5);
    this.control.off('ServiceWorker.workerVersionUpdated', note);
  }

  async workerRuns(): Promise<boolean> {
    const { targetInfos } = await this.devTools.send('Target.getTargets');
    return targetInfos.some(({ type, url }) => type === 'service_worker' && url.includes(this.extensionId));
  }

  /** Everything in the extension's local storage. */
  async stored(): Promise<Record<string, unknown>> {
    return (await this.worker()).evaluate(() => chrome.storage.local.get());
  }

  async store(records: Record<string, unknown>): Promise<void> {
    await (await this.worker()).evaluate((given) => chrome.storage.local.set(given), records);
  }

  /** Hands the worker an alarm as if its time had come. */
  async ring(name: string): Promise<void> {
    await (await this.worker()).evaluate((alarm) => {
      const { onAlarm } = chrome.alarms as unknown as { onAlarm: { dispatch(alarm: object): void } };
      onAlarm.dispatch({ name: alarm });
    }, name);
  }

  /** The files of the browser's profile that hold this text, as UTF-8 or UTF-16. */
  profileFilesWith(text: string): string[] {
    const forms = [Buffer.from(text), Buffer.from(text, 'utf16le')];
    return readdirSync(join(this.folder, 'profile'), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name))
      .filter((file) => forms.some((form) => contentOf(file).includes(form)));
  }

  /** Keeps a picture of the page under `.artifacts/`. */
  async screenshot(page: Page, name: string): Promise<string> {
    const path = `.artifacts/${name}.png`;
    mkdirSync('.artifacts', { recursive: true });
    await page.evaluate(() => document.fonts.ready.then(() => undefined));
    // A button that is just changing its colours would look broken.
    await page.screenshot({ path, animations: 'disabled' });
    return path;
  }

  async close(): Promise<void> {
    await this.context.close();
    if (this.ownsWorld) await this.world.close();
    this.removeFiles();
    process.off('exit', this.removeFiles);
  }
}

/** Of a file that the running browser may have removed since it was listed. */
function contentOf(file: string): Buffer {
  try {
    return readFileSync(file);
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code === 'ENOENT') return Buffer.alloc(0);
    throw failure;
  }
}

function prepareProfile(profile: string): void {
  mkdirSync(join(profile, 'Default'), { recursive: true });
  // Without it the browser leaves an unpacked extension off once that has reloaded itself.
  const preferences = { extensions: { ui: { developer_mode: true } } };
  writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(preferences));
  // It would draw the lists of its address bar ahead, which keeps a core busy for seconds in every test.
  const off = ['webui-omnibox-popup@2', 'webui-omnibox-aim-popup@2'];
  writeFileSync(join(profile, 'Local State'), JSON.stringify({ browser: { enabled_labs_experiments: off } }));
}

function changeManifest(extension: string, changes: Partial<chrome.runtime.ManifestV3>): void {
  const file = join(extension, 'manifest.json');
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), ...changes }));
}
