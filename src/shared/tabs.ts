import { pause } from './pause';
import { platform } from './platform';

/** Puts the tab before the owner; a tab that is gone stays gone. */
export async function focusTabQuiet(tabId: number): Promise<void> {
  await platform.tabs.update(tabId, { active: true }).catch(() => undefined);
}

/** A tab that does not say that it still loads has loaded. */
export function hasLoaded({ status }: chrome.tabs.Tab): boolean {
  return (status ?? 'complete') === 'complete';
}

/** Takes the tab to an address, or loads its page anew, and waits until it is there. */
export async function loadTab(tabId: number, url?: string): Promise<void> {
  const going = url ? platform.tabs.update(tabId, { url }) : platform.tabs.reload(tabId);
  await going.then(
    () => waitForNewPage(tabId),
    () => undefined,
  );
}

/** For a tab that was just sent somewhere: it may still count as loaded before it has left. */
export async function waitForNewPage(tabId: number): Promise<void> {
  await pause(800);
  await waitForTabComplete(tabId);
}

const LOOK_MS = 250;

/** False when the tab still loads after the time, or was closed. */
export async function waitForTabComplete(tabId: number, timeoutMs = 15_000): Promise<boolean> {
  const end = Date.now() + timeoutMs;
  while (true) {
    const tab = await platform.tabs.get(tabId).catch(() => null);
    if (!tab || hasLoaded(tab)) return tab !== null;
    if (Date.now() >= end) return false;
    await pause(LOOK_MS);
  }
}
