import {
  closeTempPortalTab,
  ensureLoggedInPortal,
  type NoPortalTab,
  type PortalWorkTab,
} from '../../logins/logged-in-tab';
import { isLoggedIn, type PortalResult } from '../../portal/calls/answers';
import { portalFetch, portalSession } from '../../portal/calls/portal-call';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { sessionArea, storageGet, storageSet } from '../../shared/storage';
import { loadTab } from '../../shared/tabs';

/** The tab that was opened for the present sync; a sync that is cut off leaves it behind. */
const KEY_SYNC_TAB = 'quorvalen_archive_sync_tab';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_SYNC_TAB]: number;
  }
}

/** A tab that an earlier sync left behind is ours as well, unless the owner has come to it since. */
export async function withOwnership(found: PortalWorkTab): Promise<PortalWorkTab> {
  const area = sessionArea();
  if (!area || found.openedByUs) return found;
  const { [KEY_SYNC_TAB]: left } = await storageGet(area, [KEY_SYNC_TAB]).catch(
    () => ({}) as { [KEY_SYNC_TAB]?: number },
  );
  if (left !== found.tabId) return found;
  const tab = await platform.tabs.get(left).catch(() => null);
  return { ...found, openedByUs: tab?.active === false };
}

function remember(tabId: number | undefined): void {
  const area = sessionArea();
  if (area && tabId !== undefined) quietly(() => storageSet(area, { [KEY_SYNC_TAB]: tabId }));
}

/** The portal tab that a sync works in; another one may take its place when the login was lost. */
export interface PortalTab {
  taxRin: string;
  /** Answers as without a login when somebody else has logged in meanwhile: his documents belong elsewhere. */
  fetchPortal(method: 'GET', path: string): Promise<PortalResult>;
  /** Logs in again; false when that failed, or when somebody else is logged in now. */
  renew(): Promise<boolean>;
  /** Why the login could not be renewed. */
  failure: NoPortalTab | null;
  /** Closes the tab if it was opened for this work; the owner's own stays. */
  close(): Promise<boolean>;
}

export function portalTab(found: PortalWorkTab, mayOpen: boolean | 'unseen'): PortalTab {
  let { tabId } = found;
  let opened = found.openedByUs ? tabId : undefined;
  remember(opened);
  const { taxRin } = found.session;
  const tab: PortalTab = {
    taxRin,
    failure: null,
    async fetchPortal(method, path) {
      const answer = await portalFetch(tabId, method, path);
      const session = await portalSession(tabId);
      return isLoggedIn(session) && session.taxRin !== taxRin ? { state: 'expired' } : answer;
    },
    async renew() {
      // Only a page that loads anew is led to the login; what the owner has open is left as it is.
      if (opened !== undefined) await loadTab(opened);
      const next = await ensureLoggedInPortal({ mayOpen, ownTabId: opened });
      if (!next.ok) {
        tab.failure = next;
        return false;
      }
      ({ tabId } = next);
      if (next.openedByUs) {
        opened = tabId;
        remember(opened);
      }
      return next.session.taxRin === taxRin;
    },
    close: async () => opened !== undefined && closeTempPortalTab({ tabId: opened, openedByUs: true }),
  };
  return tab;
}
