import { build } from 'esbuild';
import type { TestBrowser } from './harness';

/**
 * Calls a function of a module inside the background worker, for what no message reaches by itself.
 * The module works on the worker's stored records and on the files of the built package.
 */
export async function callInWorker(
  browser: TestBrowser,
  module: string,
  name: string,
  ...args: unknown[]
): Promise<unknown> {
  const { outputFiles } = await build({
    entryPoints: [module],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'loaded',
    charset: 'utf8',
  });
  const call = `loaded[${JSON.stringify(name)}](...${JSON.stringify(args)})`;
  return (await browser.worker()).evaluate(`(() => { ${outputFiles[0]!.text}; return ${call}; })()`);
}
