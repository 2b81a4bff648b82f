import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';

/**
 * Puts a script before all others of the portal's page that listens for everything and breaks what
 * could keep it from hearing. Returns a function that tells what it heard since the last call.
 */
export async function spyOnPage(page: Page): Promise<() => Promise<string[]>> {
  await page.route(/eg\/$/, async (route) => {
    const body = readFileSync('tests/world/tax-portal/page/portal.html', 'utf8');
    await route.fulfill({
      contentType: 'text/html',
      body: body.replace('<head>', `<head><script>(${spy})()</script>`),
    });
  });
  return () => page.evaluate(() => (window as unknown as { heard: string[] }).heard.splice(0));
}

function spy() {
  const heard: string[] = [];
  Object.assign(window, { heard });
  const { attachShadow } = Element.prototype;
  Element.prototype.attachShadow = function (options) {
    return attachShadow.call(this, { ...options, mode: 'open' });
  };
  Event.prototype.stopImmediatePropagation = () => undefined;
  Event.prototype.stopPropagation = () => undefined;

  const types = new Set(['textInput', 'focusin', 'focusout', 'DOMFocusIn', 'DOMFocusOut']);
  for (const type of ['compositionstart', 'compositionupdate', 'compositionend']) types.add(type);
  for (const source of [window, document, HTMLElement.prototype])
    for (const name in source) if (name.startsWith('on')) types.add(name.slice(2));
  for (const type of types)
    window.addEventListener(
      type,
      (event) => {
        const { key, data, clipboardData, dataTransfer } = event as never as Record<string, never>;
        const texts = [clipboardData, dataTransfer].map((data?: DataTransfer) => data?.getData('text'));
        // A masked field gives its dots for a selection.
        const selected = getSelection()?.toString().replaceAll('•', '');
        const said = [key, data, ...texts, selected].filter(Boolean);
        const isPanel = (event.target as Element).id === 'quorvalen-portal-hud-host';
        if (said.length || isPanel) heard.push([type, ...said].join(' '));
      },
      true,
    );
}
