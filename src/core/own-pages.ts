import { platform } from '../shared/platform';

/** The main page. */
export const APP_PAGE = 'app.html';
export const WELCOME_PAGE = 'welcome.html';

/**
 * Brings the tab that shows a page of the extension to the front, wherever in that page it is, or
 * opens one. The name may carry a hash route, which only a new tab follows.
 */
export async function openOwnPage(name: string): Promise<'focused' | 'opened'> {
  const url = platform.runtime.getURL(name);
  const tab = await tabShowing(pageOf(url));
  if (!tab) {
    await platform.tabs.create({ url, active: true });
    return 'opened';
  }
  await platform.tabs.update(tab.tabId, { active: true });
  if (tab.windowId >= 0) await platform.windows.update(tab.windowId, { focused: true });
  return 'focused';
}

/** Looks among the extension's own contexts, since seeing tabs takes a permission that it doesn't have. */
async function tabShowing(page: string) {
  const contexts = await platform.runtime.getContexts({ contextTypes: ['TAB'] });
  return contexts.find(({ documentUrl, tabId }) => tabId >= 0 && pageOf(documentUrl ?? '') === page);
}

function pageOf(url: string): string {
  return url.replace(/[?#].*$/s, '');
}
