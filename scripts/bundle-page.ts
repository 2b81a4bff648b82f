import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

/** Builds a page that is only looked at (`name.ts` and `name.html` of a folder); resolves its address. */
export async function bundlePage(source: string, name: string, folder: string): Promise<string> {
  await build({
    entryPoints: [join(source, `${name}.ts`)],
    outdir: folder,
    bundle: true,
    charset: 'utf8',
    loader: { '.woff2': 'file' },
    logLevel: 'warning',
  });
  const page = join(folder, 'index.html');
  cpSync(join(source, `${name}.html`), page);
  return pathToFileURL(resolve(page)).href;
}
