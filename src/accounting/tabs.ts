/** The tabs of the books by their names in the page's address, with the inner tabs of some; the first one opens. */
export const ACC_TABS = {
  overview: [],
  ledger: [],
  vat10: ['sales', 'purchases'],
  wht41: [],
  expenses: ['recurring', 'forecast', 'assets'],
  books: ['parties', 'trial'],
  payroll: [],
  annual: [],
  sap: ['action', 'returns', 'payments', 'alerts'],
  settings: [],
  cpa: [],
} as const satisfies Record<string, readonly string[]>;

export type TabId = keyof typeof ACC_TABS;

export function isTabId(name: string): name is TabId {
  return Object.hasOwn(ACC_TABS, name);
}

/** The inner tab of that name, else the tab's first; empty for a tab without any. */
export function subOf(tab: TabId, name: string): string {
  const subs: readonly string[] = ACC_TABS[tab];
  return subs.includes(name) ? name : (subs[0] ?? '');
}

/** The inner tab as the address names it: the first one goes without saying. */
export function subInAddress(tab: TabId, sub: string): string {
  return sub === subOf(tab, '') ? '' : sub;
}
