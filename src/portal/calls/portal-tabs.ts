import { platform } from '../../shared/platform';
import { TAX_PORTAL } from '../../shared/settings';
import { waitForTabComplete } from '../../shared/tabs';
import { isLoggedIn, type LoggedIn } from './answers';
import { portalSession } from './portal-call';

export const PORTAL_URL = `${TAX_PORTAL.origin}/`;
/** The portal's list of documents. */
export const PORTAL_DOCS_URL = `${TAX_PORTAL.origin}/documents`;
/** The page to which the code on a printed e-receipt leads. */
export const receiptUrl = (uuid: string, issuedAt: string = '') =>
  `${TAX_PORTAL.origin}/receipts/search/${uuid}/share/${issuedAt}`;

export interface OpenTab {
  id: number;
  active: boolean;
}

/**
 * The open tabs on the portal's own pages, its login page apart. The browser puts tabs to sleep that
 * nobody looks at; where all of them sleep, one is woken.
 */
export async function portalTabs(): Promise<OpenTab[]> {
  const tabs = (await queryTabs()).filter(({ id }) => id !== undefined);
  const awake = tabs.filter(({ discarded }) => !discarded);
  const [sleeping] = awake.length ? [] : tabs;
  if (sleeping) await wake(sleeping.id!);
  return (sleeping ? [sleeping] : awake).map(({ id, active }) => ({ id: id!, active }));
}

const queryTabs = () => platform.tabs.query({ url: `${PORTAL_URL}*` }).catch(() => []);

async function wake(tabId: number): Promise<void> {
  await platform.tabs.reload(tabId).catch(() => undefined);
  await waitForTabComplete(tabId);
}

/** The first of the open tabs whose page is logged in. */
export async function loggedInTab(): Promise<{ tabId: number; session: LoggedIn } | null> {
  for (const { id } of await portalTabs()) {
    const session = await portalSession(id);
    if (isLoggedIn(session)) return { tabId: id, session };
  }
  return null;
}
