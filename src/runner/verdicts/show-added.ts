/*
 * Takes the tab to the portal's list, waits for it to load and marks the new documents.
 * `mayShowTab` decides only whether tab and window come to the front; the rest happens in either
 * case.
 */
import { mayShowTab } from '../../core/show-tab';
import { PORTAL_DOCS_URL, PORTAL_URL } from '../../portal/calls/portal-tabs';
import { pause } from '../../shared/pause';
import { platform } from '../../shared/platform';
import { hasLoaded } from '../../shared/tabs';
import type { AddedDocument } from '../entering/context';
import { markRows } from './mark-rows';

const RUN_NAV_DELAY_MS = 800;
const LOAD_LOOKS = 30;
const LOOK_MS = 1000;

/** Opens the portal's list of documents, if possible before the owner, with the new ones marked. False when that failed. */
export async function showAdded(tabId: number, added: readonly AddedDocument[]): Promise<boolean> {
  try {
    const isSeen = await mayShowTab();
    const tab = await platform.tabs.update(tabId, {
      url: PORTAL_DOCS_URL,
      ...(isSeen && { active: true }),
    });
    if (tab && isSeen) await platform.windows.update(tab.windowId, { focused: true }).catch(() => undefined);
    // Right after the update the tab may still report the old page as loaded.
    await pause(RUN_NAV_DELAY_MS);
    // Thirty looks, a second apart. If the list has not loaded by then, marking is tried anyway.
    for (let look = 0; look < LOAD_LOOKS; look++) {
      const loading = await platform.tabs.get(tabId);
      if (hasLoaded(loading) && loading.url?.startsWith(PORTAL_URL)) break;
      await pause(LOOK_MS);
    }
    await markRows(tabId, added);
    return true;
  } catch {
    return false;
  }
}
