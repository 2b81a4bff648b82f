import { chain } from './chain';
import { platform } from './platform';

/** The main page. */
export const APP_PAGE = 'app.html';
export const WELCOME_PAGE = 'welcome.html';
export const HOW_TO_PAGE = 'how-it-works.html';
export const DEMO_PAGE = 'demo.html';
export const DEMO_PORTAL_PAGE = 'demo-portal.html';

/** A second press of a button must find the tab that the first one is about to open. */
const oneAtATime = chain();

/**
 * Brings the tab that shows a page of the extension to the front, wherever in that page it is, or
 * opens one. The name may carry a hash route, which only a new tab follows.
 */
export function openOwnPage(name: string): Promise<'focused' | 'opened'> {
  const url = platform.runtime.getURL(name);
  return oneAtATime(async () => {
    // The addresses of its own pages are the ones that the extension sees without a permission.
    const tabs = await platform.tabs.query({});
    const shown = tabs.find((tab) => pageOf(tab.pendingUrl || tab.url || '') === pageOf(url));
    if (shown?.id === undefined) {
      await platform.tabs.create({ url, active: true });
      return 'opened';
    }
    await platform.tabs.update(shown.id, { active: true });
    await platform.windows.update(shown.windowId, { focused: true });
    return 'focused';
  });
}

function pageOf(url: string): string {
  return url.replace(/[?#].*$/s, '');
}
