import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { chromium } from 'playwright-core';
import { findChromium } from './chromium';

/** Builds the page that shows the shared parts of all pages, with a picture of it at either width. */
const SOURCE = 'src/shared/view/gallery';
const FOLDER = '.artifacts/gallery';
const WINDOWS = { wide: { width: 1280, height: 800 }, narrow: { width: 390, height: 844 } };

await build({
  entryPoints: [join(SOURCE, 'gallery.ts')],
  outdir: FOLDER,
  bundle: true,
  charset: 'utf8',
  loader: { '.woff2': 'file' },
  logLevel: 'warning',
});
cpSync(join(SOURCE, 'gallery.html'), join(FOLDER, 'index.html'));

const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: false });
for (const [name, viewport] of Object.entries(WINDOWS)) {
  const page = await browser.newPage({ viewport });
  await page.goto(pathToFileURL(resolve(FOLDER, 'index.html')).href);
  await page.screenshot({ path: join(FOLDER, `${name}.png`), fullPage: true });
}
await browser.close();
console.log(`The gallery is ${FOLDER}/index.html, with pictures beside it.`);
