import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { bundlePage } from './bundle-page';
import { ensurePrograms, findChromium } from './chromium';

/** Builds the page that shows the shared parts of all pages, with a picture of it at either width. */
const SOURCE = 'src/shared/view/gallery';
const FOLDER = '.artifacts/gallery';
const WINDOWS = { wide: { width: 1280, height: 800 }, narrow: { width: 390, height: 844 } };

ensurePrograms();
const address = await bundlePage(SOURCE, 'gallery', FOLDER);
const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: false });
for (const [name, viewport] of Object.entries(WINDOWS)) {
  const page = await browser.newPage({ viewport });
  await page.goto(address);
  await page.screenshot({ path: join(FOLDER, `${name}.png`), fullPage: true });
}
await browser.close();
console.log(`The gallery is ${FOLDER}/index.html, with pictures beside it.`);
