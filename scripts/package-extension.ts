import { cpSync, existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { manifest } from './manifest';

const ENTRIES = 'src/entries';

/**
 * Writes the extension to a folder that the browser's "Load unpacked" takes: a script for each file
 * of `src/entries`, the pages, icons, reference data and the manifest.
 */
export async function packageExtension(folder: string, changes: Partial<chrome.runtime.ManifestV3> = {}) {
  rmSync(folder, { recursive: true, force: true });
  await build({
    entryPoints: readdirSync(ENTRIES).map((file) => join(ENTRIES, file)),
    outdir: folder,
    bundle: true,
    format: 'iife',
    target: 'chrome120',
    charset: 'utf8',
    sourcemap: true,
    loader: { '.woff2': 'file' },
    assetNames: 'fonts/[name]',
    logLevel: 'warning',
  });
  cpSync('src/pages', folder, { recursive: true });
  for (const files of ['icons', 'data'])
    if (existsSync(files)) cpSync(files, join(folder, files), { recursive: true });
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ ...manifest(), ...changes }, null, 2));
}
