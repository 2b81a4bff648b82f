import { portalFetch } from '../portal/calls/portal-call';
import {
  closeTempPortalTab,
  ensureLoggedInPortal,
  type NoPortalTab,
  type PortalWorkTab,
} from '../portal/work/logged-in-tab';
import { pause } from '../shared/pause';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { sessionArea, storageGet, storageSet } from '../shared/storage';
import { waitForTabComplete } from '../shared/tabs';

/** The tab that was opened for the present sync; a sync that is cut off leaves it behind. */
const KEY_SYNC_TAB = 'quorvalen_archive_sync_tab';

declare module '../shared/storage' {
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

function remember(tab: { tabId: number; openedByUs: boolean }): void {
  const area = sessionArea();
  if (area && tab.openedByUs) quietly(() => storageSet(area, { [KEY_SYNC_TAB]: tab.tabId }));
}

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
  remember(temporary);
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
      if (next.openedByUs && !temporary.openedByUs) {
        Object.assign(temporary, { tabId: next.tabId, openedByUs: true });
        remember(temporary);
      }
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
