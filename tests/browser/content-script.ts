import type { Page } from 'playwright-core';

/** Evaluates an expression where the extension's own script runs on a web page, apart from the page's scripts. */
export async function inContentScript(page: Page, expression: string): Promise<unknown> {
  const devTools = await page.context().newCDPSession(page);
  const contexts: { id: number; origin: string }[] = [];
  devTools.on('Runtime.executionContextCreated', ({ context }) => contexts.push(context));
  await devTools.send('Runtime.enable');
  const ours = contexts.find(({ origin }) => origin.startsWith('chrome-extension://'));
  if (!ours) throw new Error('The extension has no script on this page.');
  const { result, exceptionDetails } = await devTools.send('Runtime.evaluate', {
    expression,
    contextId: ours.id,
    awaitPromise: true,
    returnByValue: true,
  });
  await devTools.detach();
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}
