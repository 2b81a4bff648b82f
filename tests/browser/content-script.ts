import { setTimeout as later } from 'node:timers/promises';
import type { Page } from 'playwright-core';

const PATIENCE_MS = 20_000;

/** Evaluates an expression where the extension's own script runs on a web page, apart from the page's scripts. */
export async function inContentScript(page: Page, expression: string): Promise<unknown> {
  const devTools = await page.context().newCDPSession(page);
  // A tab that has just been opened runs it a moment later.
  const contextId = new Promise<number>((found) => {
    devTools.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.origin.startsWith('chrome-extension://')) found(context.id);
    });
  });
  await devTools.send('Runtime.enable');
  const { result, exceptionDetails } = await devTools.send('Runtime.evaluate', {
    expression,
    contextId: await Promise.race([contextId, missing()]),
    awaitPromise: true,
    returnByValue: true,
  });
  await devTools.detach();
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

async function missing(): Promise<never> {
  await later(PATIENCE_MS, undefined, { ref: false });
  throw new Error('The extension has no script on this page.');
}
