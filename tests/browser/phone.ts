import { request } from 'node:https';
import type { Page } from 'playwright-core';
import { APP_ORIGIN } from '../../src/shared/settings';
import { installBridge } from '../world/android-bridge';
import type { TestBrowser } from './harness';

/** The Android app with one page, in a window of a phone's size. */
export interface Phone {
  page: Page;
  /** What the page asked of the app beside storage and requests, in order. */
  calls: string[][];
  /** While set, the app never answers a request. */
  hangs: boolean;
}

export async function openPhone(
  browser: TestBrowser,
  name: string,
  records: object = {},
  size = { width: 390, height: 844 },
): Promise<Phone> {
  const { world, context } = browser;
  world.androidApp.folder = browser.extensionFolder;
  const page = await context.newPage();
  await page.setViewportSize(size);
  const phone: Phone = { page, calls: [], hangs: false };
  await page.exposeFunction('phoneCall', async (call: string, ...given: string[]) => {
    if (call !== 'httpRequestAsync') return void phone.calls.push([call, ...given]);
    if (phone.hangs) return;
    const [id, ...asked] = given;
    const answer = await ask(world.port, asked as Asked);
    // The page may be gone by now.
    await page
      .evaluate(([id, json]) => (globalThis as never as Native).__qvOnHttpResult(id!, json!), [id, answer])
      .catch(() => undefined);
  });
  await page.addInitScript(installBridge);
  await page.addInitScript((given) => {
    if (sessionStorage.getItem('begun')) return;
    localStorage.clear();
    sessionStorage.setItem('begun', '1');
    for (const [key, value] of Object.entries(given))
      localStorage.setItem(`local:${key}`, JSON.stringify(value));
  }, records);
  await page.goto(`${APP_ORIGIN}/${name}`);
  return phone;
}

interface Native {
  __qvOnHttpResult(id: string, json: string): void;
}
type Asked = [method: string, address: string, headersJson: string, bodyBase64: string];

/** Makes a request as the app does, by itself. */
function ask(port: number, [method, address, headersJson, body]: Asked): Promise<string> {
  const { host, pathname, search } = new URL(address);
  const bytes = Buffer.from(body, 'base64');
  const headers = { ...JSON.parse(headersJson), host, 'content-length': bytes.length };
  return new Promise((resolve) => {
    const options = { host: '127.0.0.1', port, method, path: pathname + search, headers };
    const sent = request({ ...options, rejectUnauthorized: false }, async (answer) => {
      const bodyBase64 = Buffer.concat(await answer.toArray()).toString('base64');
      resolve(JSON.stringify({ status: answer.statusCode, headers: answer.headers, bodyBase64 }));
    });
    sent.on('error', ({ message }) => resolve(JSON.stringify({ network: true, error: message })));
    sent.end(bytes);
  });
}
