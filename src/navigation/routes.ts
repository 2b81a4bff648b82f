/** Where in the main page the owner is, as the address's fragment names it. */

const VIEWS = ['queue', 'remote', 'accounting', 'backup', 'connect'] as const;
export type View = (typeof VIEWS)[number];

const CONNECT_TABS = ['systems', 'upload', 'codes', 'api', 'settings'] as const;
export type ConnectTab = (typeof CONNECT_TABS)[number];

export interface Route {
  view: View;
  /** The accounting or Connect tab, then the tab's inner tab; empty when not named. */
  sub: string;
  sub2: string;
}

/** Any other name means the queue. */
export function viewOf(name: unknown): View {
  return VIEWS.find((view) => view === name) ?? 'queue';
}

export function connectTabOf(name: unknown): ConnectTab | undefined {
  return CONNECT_TABS.find((tab) => tab === name);
}

/** Null for a fragment that names no view: other parts of the page may use it for their own. */
export function parseRoute(fragment: string): Route | null {
  const [first = '', sub = '', sub2 = ''] = fragment.replace(/^#/, '').trim().split('/');
  if (first === 'codes') return { view: 'connect', sub: 'codes', sub2: '' };
  if (first === 'settings') return { view: 'connect', sub: sub || 'systems', sub2: '' };
  const view = VIEWS.find((known) => known === first);
  return view ? { view, sub, sub2 } : null;
}

export function routeText({ view, sub, sub2 }: Route): string {
  if (view === 'queue' || !sub) return view;
  return sub2 ? `${view}/${sub}/${sub2}` : `${view}/${sub}`;
}
