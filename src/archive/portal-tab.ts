import { portalFetch } from '../portal/calls/portal-call';
import {
  closeTempPortalTab,
  ensureLoggedInPortal,
  type NoPortalTab,
  type PortalWorkTab,
} from '../portal/work/logged-in-tab';
import { pause } from '../shared/pause';
import { platform } from '../shared/platform';
import { waitForTabComplete } from '../shared/tabs';

/** The portal tab that a sync works in; another one may take its place when the login was lost. */
export interface PortalTab {
  taxRin: string;
  fetchPortal(method: 'GET', path: string): ReturnType<typeof portalFetch>;
  /** Logs in again; false when that failed, or when somebody else is logged in now. */
  renew(): Promise<boolean>;
  /** Why the login could not be renewed. */
  failure: NoPortalTab | null;
  /** Closes the tab if it was opened for this work; the owner's own stays. */
  close(): Promise<boolean>;
}

export function portalTab(found: PortalWorkTab, mayOpen: boolean): PortalTab {
  let { tabId } = found;
  const temporary = { tabId, openedByUs: found.openedByUs };
  const { taxRin } = found.session;
  const tab: PortalTab = {
    taxRin,
    failure: null,
    fetchPortal: (method, path) => portalFetch(tabId, method, path),
    async renew() {
      // Only a page that loads anew is led to the login; what the owner has open is left as it is.
      if (temporary.openedByUs) await reload(temporary.tabId);
      const next = await ensureLoggedInPortal({ mayOpen });
      if (!next.ok) {
        tab.failure = next;
        return false;
      }
      if (next.openedByUs && !temporary.openedByUs) Object.assign(temporary, next);
      ({ tabId } = next);
      return next.session.taxRin === taxRin;
    },
    close: () => closeTempPortalTab(temporary),
  };
  return tab;
}

async function reload(tabId: number): Promise<void> {
  await platform.tabs.reload(tabId).catch(() => undefined);
  // The page may count as loaded before it has begun to load again.
  await pause(800);
  await waitForTabComplete(tabId);
}
