import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../core/account/account-record';
import type { ConnectTab } from '../../navigation/routes';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { enter } from '../../navigation/view/router';
import { fieldsOf, listOf } from '../../shared/records';
import { follow } from '../../shared/view/follow';
import { html, show } from '../../shared/view/render';
import { connections, loadList, onConnections } from './connections';
import { frameHead } from './frame-head';
import { frameTabs } from './frame-tabs';
import { say } from './message-line';
import type { Flow, FlowPill, Panel } from './panel';
import './frame.css';

type PanelName = ConnectTab | Flow;

const state: {
  region: HTMLElement | null;
  panels: Record<PanelName, Panel> | null;
  tab: ConnectTab;
  flow: Flow | null;
  flowPill: FlowPill | null;
  counts: Partial<Record<ConnectTab, number>>;
  /** The account's invoices stay on this device. */
  isOnDevice: boolean;
} = { region: null, panels: null, tab: 'systems', flow: null, flowPill: null, counts: {}, isOnDevice: false };

/** Mounts the panels; false without the Connect view. `listFirst` hands on the codes that the tab of codes shows first. */
export function installFrame(
  page: Document,
  panels: Record<PanelName, Panel>,
  listFirst: (codes: readonly string[]) => void,
): boolean {
  state.region = page.getElementById('connect-view');
  if (!state.region) return false;
  state.panels = panels;
  paint();
  for (const [name, panel] of Object.entries(panels)) {
    panel.install(page.getElementById(`cx-panel-${name}`)!.firstElementChild as HTMLElement);
  }
  follow([KEY_ACCOUNT], ({ [KEY_ACCOUNT]: account }) => {
    state.isOnDevice = isCustomerLocalAccount(account);
    paint();
  });
  onConnections(() => {
    const { list } = connections;
    if (!list) return;
    state.counts.systems = listOf(list.catalog).length;
    setCodesCount(fieldsOf(list.stats).unmapped_codes);
  });
  pageNeighbours.connect = {
    showTab,
    dropSecrets: () => panels.api.leave?.(),
    stopPoll: () => panels.woo.leave?.(),
    listFirst,
  };
  return true;
}

/** Opens the set-up of a system; `renew` replaces an authorisation that the shop no longer takes. */
export async function openFlow(flow: Flow, renew = false): Promise<void> {
  state.flow = flow;
  state.flowPill = null;
  say('');
  paint();
  state.region?.querySelector<HTMLElement>('#cx-crumb-back')?.focus();
  if (!connections.list) await loadList(true);
  if (state.flow === flow) state.panels?.[flow].open(renew);
}

/** Shows the state of the connection that the open flow sets up. */
export function setFlowPill(pill: FlowPill | null): void {
  state.flowPill = pill;
  paint();
}

/** How many of the owner's codes have no item code yet. */
export function setCodesCount(count: unknown): void {
  state.counts.codes = Number(count) || 0;
  paint();
}

function showTab(tab: ConnectTab): void {
  state.tab = tab;
  state.flow = null;
  say('');
  paint();
  state.panels?.[tab].open();
}

function paint(): void {
  const { region, tab, flow, flowPill, counts, isOnDevice } = state;
  if (!region) return;
  const shown = flow ?? tab;
  // The view router alone decides whether the whole view is in sight.
  const { hidden } = region;
  show(
    region,
    html`${frameHead(tab, flow, flowPill, isOnDevice, () => enter('systems'))} ${frameTabs(tab, counts, flow !== null)}
      <p id="cx-msg" class="cx-msg" role="alert" hidden></p>
      ${(['systems', 'upload', 'codes', 'api', 'settings'] as const).map(
        (name) => html`<div
          id="cx-panel-${name}"
          role="tabpanel"
          aria-labelledby="cx-tab-${name}"
          ?hidden=${name !== shown}
        ><div class="cx-panel"></div></div>`,
      )}
      ${(['odoo', 'woo'] as const).map(
        (name) => html`<section id="cx-panel-${name}" aria-labelledby="cx-title" ?hidden=${name !== shown}>
          <div class="cx-panel"></div>
        </section>`,
      )}`,
  );
  region.hidden = hidden;
}
