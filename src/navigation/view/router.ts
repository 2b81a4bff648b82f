import { quietly } from '../../shared/quietly';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { html, show } from '../../shared/view/render';
import { type ConnectUi, connectUiOf, KEY_CONNECT_UI } from '../connect-ui';
import {
  type ConnectTab,
  connectTabOf,
  parseRoute,
  type Route,
  routeText,
  type View,
  viewOf,
} from '../routes';
import { pageNeighbours } from './page-neighbours';

interface AddressOptions {
  /** Leaves the address alone. */
  skipHash?: boolean;
  /** Changes the present history entry in place of adding one. */
  replaceHash?: boolean;
}

interface ViewOptions extends AddressOptions {
  sub?: string;
  sub2?: string;
}

const NAVIGATION = [
  { key: 'queue', text: 'طابور الفواتير', go: () => showView('queue') },
  { key: 'accounting', text: 'المحاسبة والضرائب', go: () => showView('accounting') },
  { key: 'codes', text: 'أكواد الأصناف', go: () => open('codes') },
  { key: 'settings', text: 'الربط والإعدادات', go: () => open('systems') },
  { key: 'remote', text: 'الفلاشة عن بُعد', go: () => showView('remote') },
  { key: 'backup', text: 'النسخ الاحتياطي والمزامنة', go: () => showView('backup') },
] as const;
type NavigationKey = (typeof NAVIGATION)[number]['key'];

const CONTAINERS: Record<View, string> = {
  queue: 'queue-view',
  remote: 'remote-view',
  accounting: 'accounting-view',
  backup: 'backup-view',
  connect: 'connect-view',
};

/** The shown view and the choices of the Connect screens; null until the page has installed its views. */
let ui: ConnectUi | null = null;

/** Shows the queue, then the view that the address or the last visit names. */
export async function install(page: Document): Promise<boolean> {
  if (!page.getElementById(CONTAINERS.connect)) return false;
  markNavigation('queue');
  ui = connectUiOf(await storedRecord(KEY_CONNECT_UI).catch(() => undefined));
  const route = parseRoute(location.hash);
  if (route) goTo(route, { replaceHash: true });
  else if (ui.view === 'connect') open(ui.tab, { replaceHash: true });
  else showView(ui.view, { replaceHash: true });
  // Every history entry of the page has its own fragment, so a step through them is seen here too.
  addEventListener('hashchange', () => {
    const next = parseRoute(location.hash);
    if (next) goTo(next, { skipHash: true });
  });
  return true;
}

/** Shows one of the main views; any other name means the queue. */
export function navigate(view: string, options: ViewOptions = {}): void {
  showView(viewOf(view), options);
}

/** Shows the Connect screens on a tab, else on the one shown last. */
export function open(tab?: string, options: AddressOptions = {}): void {
  if (!ui) return;
  showView('connect', { skipHash: true });
  enter(tab ?? ui.tab, options);
}

/** Shows the owner's codes that have no item code yet, these before the others. */
export function openCodes(codes: readonly string[]): void {
  pageNeighbours.connect?.listFirst(codes);
  open('codes');
}

/** Switches the tab of the Connect screens. */
export function enter(tab: string, options: AddressOptions = {}): void {
  if (!ui) return;
  ui.tab = connectTabOf(tab) ?? 'systems';
  const { connect } = pageNeighbours;
  connect?.stopPoll();
  if (ui.tab !== 'api') connect?.dropSecrets();
  if (ui.view === 'connect') {
    markNavigation(navigationKeyOf(ui.tab));
    writeAddress({ view: 'connect', sub: ui.tab, sub2: '' }, options);
  }
  saveUi(ui);
  connect?.showTab(ui.tab);
}

/** The choices that the Connect screens were left with; null while the page is still reading them. */
export function connectChoices(): Readonly<ConnectUi> | null {
  return ui;
}

export function keepChoices(changed: Partial<Pick<ConnectUi, 'codesFilter' | 'codesQ' | 'sample'>>): void {
  if (ui) saveUi(Object.assign(ui, changed));
}

/** A route from the address: what is in the address already is not written again. */
function goTo({ view, sub, sub2 }: Route, options: AddressOptions): void {
  if (view === 'connect') open(sub || undefined, options);
  else showView(view, { sub, sub2, skipHash: true });
}

function showView(view: View, options: ViewOptions = {}): void {
  if (!ui) return;
  // Another view begins at its top, however far down the one before was read.
  if (ui.view !== view) scrollTo(0, 0);
  const pressed = document.activeElement?.closest('.view');
  ui.view = view;
  for (const [name, id] of Object.entries(CONTAINERS)) {
    const container = document.getElementById(id);
    if (container) container.hidden = name !== view;
  }
  // What was pressed went with its view: the keyboard goes on in the new one.
  if (pressed?.matches('[hidden]')) document.getElementById(CONTAINERS[view])?.focus();
  document.body.dataset.view = view;
  markNavigation(view === 'connect' ? navigationKeyOf(ui.tab) : view);
  if (view !== 'connect') {
    pageNeighbours.connect?.dropSecrets();
    pageNeighbours.connect?.stopPoll();
  }
  writeAddress({ view, ...refresh(view, ui.tab, options) }, options);
  saveUi(ui);
}

/** Lets the view's owner bring it up to date; answers the tabs that it shows. */
function refresh(view: View, connectTab: ConnectTab, { sub = '', sub2 = '' }: ViewOptions) {
  const { accounting, remoteToken, backup } = pageNeighbours;
  if (view === 'connect') return { sub: connectTab, sub2: '' };
  if (view === 'accounting') return accounting?.show(sub, sub2) ?? { sub: sub || 'overview', sub2 };
  if (view === 'remote') remoteToken?.refreshUi();
  if (view === 'backup') backup?.refreshUi();
  return { sub: '', sub2: '' };
}

function navigationKeyOf(tab: ConnectTab): NavigationKey {
  return tab === 'codes' ? 'codes' : 'settings';
}

function markNavigation(marked: NavigationKey): void {
  const region = document.getElementById('main-nav');
  if (!region) return;
  show(
    region,
    html`${NAVIGATION.map(
      ({ key, text, go }) => html`<button
        type="button"
        id="nav-${key}"
        aria-current=${key === marked ? 'page' : 'false'}
        @click=${() => go()}
      >${text}</button>`,
    )}`,
  );
  region.querySelector('[aria-current="page"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

function writeAddress(route: Route, { skipHash, replaceHash }: AddressOptions): void {
  const fragment = `#${routeText(route)}`;
  if (skipHash || location.hash === fragment) return;
  quietly(() => history[replaceHash ? 'replaceState' : 'pushState'](null, '', fragment));
}

function saveUi(record: ConnectUi): void {
  quietly(() => storageSet(localArea(), { [KEY_CONNECT_UI]: record }));
}
