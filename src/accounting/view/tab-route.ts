import { navigate } from '../../navigation/view/router';
import { quietly } from '../../shared/quietly';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { KEY_ACC_TAB } from '../records';
import { ACC_TABS, isTabId, subInAddress, subOf, type TabId } from '../tabs';
import { TABS } from './tabs';
import { workspace } from './workspace';

let chosen: TabId = 'overview';
/** Each tab is left on its inner tab. */
const subs: Partial<Record<TabId, string>> = {};

/** Has to end before the router asks what to show when the address names no tab. */
export async function readLastTab(): Promise<void> {
  const stored = await storedRecord(KEY_ACC_TAB).catch(() => undefined);
  if (stored && isTabId(stored)) chosen = stored;
}

/** Payroll is there for companies that have employees. */
export function hasTab(tab: TabId): boolean {
  return tab in TABS && (tab !== 'payroll' || workspace.books?.records.prefs.hasEmployees !== false);
}

export function shownTab(): TabId {
  return hasTab(chosen) ? chosen : (Object.keys(ACC_TABS) as TabId[]).find(hasTab)!;
}

export function shownSub(tab = shownTab()): string {
  return subs[tab] ?? subOf(tab, '');
}

/** Goes to a tab, by default to the inner tab that it was left on. Another one begins at its top. */
export function openTab(tab: TabId, sub = shownSub(tab)): void {
  if (tab !== shownTab()) scrollTo(0, 0);
  navigate('accounting', { sub: tab, sub2: subInAddress(tab, sub) });
}

/** Goes to the tab that stands in for one that the company on show doesn't have, in the address, too. */
export function leaveMissingTab(): void {
  if (!hasTab(chosen)) navigate('accounting', { sub: shownTab(), replaceHash: true });
}

/** Shows what an address names; an empty tab means the one shown last. Returns what the address then names. */
export function showRoute(tab: string, sub: string): { sub: string; sub2: string } {
  if (tab) {
    chosen = isTabId(tab) ? tab : 'overview';
    subs[chosen] = subOf(chosen, sub);
    quietly(() => storageSet(localArea(), { [KEY_ACC_TAB]: chosen }));
  }
  return { sub: shownTab(), sub2: subInAddress(shownTab(), shownSub()) };
}
