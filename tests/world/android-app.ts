import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_ORIGIN } from '../../src/shared/settings';
import { type Answer, hostOf, type System, type WorldRequest } from './system';

const TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  json: 'application/json',
  png: 'image/png',
  woff2: 'font/woff2',
};
/** What the app puts in front of all else on every page. */
const LOADER = '<link rel="stylesheet" href="/android.css" /><script src="/android.js"></script>';

/** The loader of the Android app, which serves the package's pages from an origin of its own. */
export class AndroidApp implements System {
  readonly hosts = [hostOf(APP_ORIGIN)];
  /** The built package. */
  folder = '';

  async answer({ path }: WorldRequest): Promise<Answer | undefined> {
    const bytes = await readFile(join(this.folder, decodeURIComponent(path))).catch(() => null);
    if (!bytes) return undefined;
    const ending = path.split('.').at(-1)!;
    const body = ending === 'html' ? bytes.toString().replace('<head>', `<head>${LOADER}`) : bytes;
    return { headers: { 'Content-Type': TYPES[ending] ?? 'application/octet-stream' }, body };
  }
}
