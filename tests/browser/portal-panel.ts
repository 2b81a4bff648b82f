import type { Page } from 'playwright-core';
import { inContentScript } from './content-script';

/** The extension's panel on the portal. Its shadow root is closed, so only the extension can look into it. */
export class PortalPanel {
  constructor(private readonly page: Page) {}

  /** What the panel shows; empty while there is none. */
  async text(): Promise<string> {
    return String(await this.evaluate("root.querySelector('section')?.innerText ?? ''"));
  }

  /** Clicks an element of the panel with the mouse. */
  async click(selector: string): Promise<void> {
    const place = await this.evaluate(
      `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(root.querySelector(${JSON.stringify(selector)}).getBoundingClientRect())`,
    );
    const [x, y] = place as [number, number];
    await this.page.mouse.click(x, y);
  }

  /** Evaluates an expression over the panel's `root`; empty text while there is no panel. */
  evaluate(expression: string): Promise<unknown> {
    return inContentScript(
      this.page,
      `(() => {
        const host = document.getElementById('quorvalen-portal-hud-host');
        const root = host && chrome.dom.openOrClosedShadowRoot(host);
        return root ? ${expression} : '';
      })()`,
    );
  }
}
