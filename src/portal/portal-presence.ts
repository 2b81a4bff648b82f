import { KEY_PORTAL_RIN_VERIFIED } from '../company/records';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { TAX_PORTAL } from '../shared/settings';
import { localArea, storageGet, storageSet } from '../shared/storage';
import { KEY_PORTAL_ACTIVITY } from './tasks/activity-record';

export interface PortalPresence {
  open: boolean;
  loggedIn: boolean;
}

export interface PortalLiveRecord extends PortalPresence {
  at: number;
}

export const KEY_PORTAL_LIVE = 'quorvalen_portal_live';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_PORTAL_LIVE]: PortalLiveRecord;
  }
}

/** Whether a page of the tax portal is one that only a logged-in taxpayer sees. */
export function isLoggedInPage(address: string): boolean {
  return address.startsWith(`${TAX_PORTAL.origin}/`) && !/\/login(?!\w)/i.test(address);
}

/** Whether the tax portal is open in this browser, and logged in; nothing is known as not open. */
export async function readPortalTabs(): Promise<PortalPresence> {
  const tabs = await platform.tabs.query({ url: `${TAX_PORTAL.origin}/*` }).catch(() => []);
  return { open: tabs.length > 0, loggedIn: tabs.some((tab) => isLoggedInPage(tab.url ?? '')) };
}

export function notePortalLive({ open, loggedIn }: PortalPresence): void {
  quietly(() => storageSet(localArea(), { [KEY_PORTAL_LIVE]: { open, loggedIn, at: Date.now() } }));
}

/** As `readPortalTabs`, and counts the portal as logged in once the extension has worked on it. */
export async function readPortalPresence() {
  const { open, loggedIn } = await readPortalTabs();
  const signs = [KEY_PORTAL_ACTIVITY, KEY_PORTAL_RIN_VERIFIED] as const;
  const stored = await storageGet(localArea(), signs).catch(() => ({}));
  const reached = Object.keys(stored).length > 0;
  return { ok: true as const, portalOpen: open, portalLoggedIn: loggedIn || reached };
}
