import { platform } from '../shared/platform';
import { focusTabQuiet } from '../shared/tabs';
import { formerPinEntry, openPinEntry } from './host-update/pin-entries';

/** What the worker puts before the owner by itself would get the rest of a PIN that he is typing elsewhere. */
export async function mayShowTab(): Promise<boolean> {
  return !(openPinEntry() ?? (await formerPinEntry()));
}

export async function showTab(tabId: number): Promise<void> {
  if (await mayShowTab()) await focusTabQuiet(tabId);
}

/** Opens a page of a portal, before the owner or behind what he looks at; undefined where the browser opens none. */
export async function openPortalTab(url: string, isSeen: boolean): Promise<number | undefined> {
  const active = isSeen && (await mayShowTab());
  const tab = await platform.tabs.create({ url, active }).catch(() => null);
  return tab?.id;
}
