import { platform } from '../../shared/platform';
import { TAX_PORTAL } from '../../shared/settings';
import { isLoggedIn, type LoggedIn } from './answers';
import { portalSession } from './portal-call';

export const PORTAL_URL = `${TAX_PORTAL.origin}/`;
/** The portal's list of documents. */
export const PORTAL_DOCS_URL = `${TAX_PORTAL.origin}/documents`;

export interface OpenTab {
  id: number;
  active: boolean;
}

/** The open tabs on the portal's own pages, its login page apart. */
export async function portalTabs(): Promise<OpenTab[]> {
  const tabs = await platform.tabs.query({ url: `${PORTAL_URL}*` }).catch(() => []);
  return tabs.flatMap(({ id, active }) => (id === undefined ? [] : [{ id, active }]));
}

/** The first of the open tabs whose page is logged in. */
export async function loggedInTab(): Promise<{ tabId: number; session: LoggedIn } | null> {
  for (const { id } of await portalTabs()) {
    const session = await portalSession(id);
    if (isLoggedIn(session)) return { tabId: id, session };
  }
  return null;
}
