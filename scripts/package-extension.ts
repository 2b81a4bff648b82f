import { cpSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { ACCOUNT_PAGES, LINKS, PUBLIC_SITE, STORE_LINKS } from '../src/shared/settings';
import { manifest, OLDEST_CHROME } from './manifest';

const ENTRIES = 'src/entries';
const PAGES = 'src/pages';

/**
 * Writes the extension to a folder that the browser's "Load unpacked" takes: a script for each file
 * of `src/entries`, the pages, icons, reference data and the manifest.
 */
export async function packageExtension(
  folder: string,
  changes: Partial<chrome.runtime.ManifestV3> = {},
  /** For whoever looks into the running code: they are as large as all else, and no owner needs them. */
  sourcemap = false,
) {
  rmSync(folder, { recursive: true, force: true });
  await build({
    entryPoints: readdirSync(ENTRIES).map((file) => join(ENTRIES, file)),
    outdir: folder,
    bundle: true,
    format: 'iife',
    target: `chrome${OLDEST_CHROME}`,
    charset: 'utf8',
    sourcemap,
    loader: { '.woff2': 'file' },
    assetNames: 'fonts/[name]',
    logLevel: 'warning',
  });
  writePages(folder);
  for (const files of ['icons', 'data', 'video'])
    if (existsSync(files)) cpSync(files, join(folder, files), { recursive: true });
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ ...manifest(), ...changes }, null, 2));
}

/** What a page without a script may name as `{{name}}`. */
const ADDRESSES = new Map<string, string>(
  Object.entries({ ...STORE_LINKS, ...ACCOUNT_PAGES, ...LINKS, makerDomain: new URL(PUBLIC_SITE).host }),
);

function writePages(folder: string): void {
  for (const page of readdirSync(PAGES)) {
    const text = readFileSync(join(PAGES, page), 'utf8').replace(/\{\{(\w+)\}\}/g, (_, name) => {
      const address = ADDRESSES.get(name);
      if (address === undefined) throw new Error(`${page} names the unknown address "${name}".`);
      return address;
    });
    writeFileSync(join(folder, page), text);
  }
}
