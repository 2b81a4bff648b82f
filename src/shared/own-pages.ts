import { chain } from './chain';
import { platform } from './platform';
import { waitForTabComplete } from './tabs';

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
    const shown = (await runningPage(url)) ?? (await sleepingPage(url));
    if (shown?.tabId === undefined) {
      const { id } = await platform.tabs.create({ url, active: true });
      if (id !== undefined) await waitForTabComplete(id);
      return 'opened';
    }
    await platform.tabs.update(shown.tabId, { active: true });
    await platform.windows.update(shown.windowId, { focused: true });
    return 'focused';
  });
}

interface ShownPage {
  tabId: number | undefined;
  windowId: number;
}

async function runningPage(url: string): Promise<ShownPage | undefined> {
  const pages = await platform.runtime.getContexts({ contextTypes: ['TAB'] });
  return pages.find(({ documentUrl }) => pageOf(documentUrl) === pageOf(url));
}

/** A page that the browser has put to sleep is a mere tab; some versions hide its address. */
async function sleepingPage(url: string): Promise<ShownPage | undefined> {
  const tabs = await platform.tabs.query({});
  const tab = tabs.find((tab) => pageOf(tab.pendingUrl || tab.url) === pageOf(url));
  return tab && { tabId: tab.id, windowId: tab.windowId };
}

function pageOf(url = ''): string {
  return url.replace(/[?#].*$/s, '');
}
