/*
 * Puts the codes tab together: the parts share one CodesState, one CodeMap and one NewCode, and a
 * change in them ends in the same `paint`, which draws the whole template anew. `install` only
 * hands over the region; the first `open` starts the subscriptions, and each `open` paints and
 * then loads the codes. `showFirst` just prepares the state, so it has to come before `open` for
 * the tab to land on the wanted row. Stored requests and events flow in through `follow` and are
 * painted as they change.
 */
import { KEY_COMPANY_PROFILE } from '../../../company/company-profile';
import { ownRecord } from '../../../company/own-records';
import type { Panel } from '../../../connect/view/panel';
import { loadOfficialData } from '../../../documents/catalog/load';
import { counted, ITEMS } from '../../../shared/arabic-count';
import { banner } from '../../../shared/view/banner';
import { follow, onChangeWhere } from '../../../shared/view/follow';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { KEY_LOCAL_ITEM_MAP } from '../../item-map';
import { type PortalRow, portalRows } from '../../portal-rows';
import { KEY_CODE_EVENTS, KEY_CODE_REQUESTS, stateOf } from '../../requests/records';
import { createActivities } from './activities';
import { CodeMap } from './code-map';
import { createCodeMapCard } from './code-map-card';
import { CodesState, type Subtab } from './codes-state';
import { decisionsBanner } from './decisions-banner';
import { NewCode } from './new-code';
import { createNewCodeCard } from './new-code-card';
import { createPortalCodes } from './portal-codes-card';
import { createPortalRead } from './portal-read';
import { createReadyItems } from './ready-items-card';
import './codes-tab.css';

/**
 * The order here is the order of the buttons and panels. The key also makes their element ids and
 * picks the panel to draw.
 */
const SUBTABS: readonly [Subtab, string][] = [
  ['quick', '1. إضافة سريعة حسب نشاطك'],
  ['status', '2. أكوادي وحالة الموافقة'],
  ['manual', '3. إضافة صنف خاص / دليل عالمي'],
];

/** The codes tab of the Connect view, with a way to open it for product codes that wait. */
export function createCodesTab(): Panel & { showFirst(codes: readonly string[]): void } {
  let region: HTMLElement | null = null;
  /** Nothing is read or drawn for an owner who never comes here. */
  let isOpened = false;
  // Set by `showFirst` and used up by `open`: it keeps the last visit's choices from coming back
  // and sends the focus to the product that waits.
  let cameForCodes = false;

  // Reaches for parts that are created further down. Until `start` sets `isOpened`, a call does
  // nothing, so they may be handed `paint` before all of them exist.
  const paint = () => {
    if (region && isOpened) show(region, template());
  };
  const state = new CodesState(paint);
  const codes = new CodeMap(paint);
  const portal = createPortalRead(state);
  const quick = [
    createActivities(state, () => portal.button('cx-portal-codes-sync', 'قراءة نشاطي وأكوادي من البوابة')),
    createReadyItems(state),
  ];
  const portalCodes = createPortalCodes(state, () =>
    portal.button('cx-portal-codes-sync2', 'تحديث الحالة الآن'),
  );
  const newCode = new NewCode(paint, () => codes.load());
  const codeMap = createCodeMapCard(codes, state, newCode);
  const newCodeCard = createNewCodeCard(state, newCode);

  function template(): TemplateResult {
    const rows = portalRows(state.portal);
    // `codes.view` searches at each read, so it is read once per paint and shared by the alert and
    // the list.
    const products = codes.view;
    // All three panels are drawn at each paint and the unchosen ones merely hidden, so text typed
    // in a row form survives a change of subtab.
    const panels: Record<Subtab, () => unknown> = {
      quick: () => quick.map((card) => card()),
      status: () => [portalCodes(rows), codeMap(products, rows)],
      manual: newCodeCard,
    };
    return html`${waitingAlert(products.counts.unmapped, state)} ${decisionsBanner(state.events)} ${portal.card(rows)}
      ${subtabs(state, rows)}
      ${SUBTABS.map(
        ([key]) => html`<div id="cx-csub-${key}" class="codes-stack" ?hidden=${key !== state.subtab}>
          ${panels[key]()}
        </div>`,
      )}`;
  }

  const start = () => {
    isOpened = true;
    // `restore` would overwrite the filter and search that `showFirst` has just set.
    if (!cameForCodes) codes.restore();
    const reload = () => {
      // Without a map there is nothing to bring up to date: the first reading belongs to `open`,
      // and a failed one waits for the retry button or the next visit.
      if (codes.map !== null) void codes.load();
    };
    // The device's own map takes a decision up a moment after the owner is told of it.
    onChangeWhere((key) => key.startsWith(KEY_LOCAL_ITEM_MAP), reload);
    follow([KEY_CODE_REQUESTS, KEY_CODE_EVENTS], (stored) => {
      state.portal = stateOf(stored[KEY_CODE_REQUESTS]);
      const events = stored[KEY_CODE_EVENTS] ?? [];
      // Compares only the first event. Two empty lists have undefined on both sides and count as
      // no news; a list that was just emptied does count. The comparison must come before
      // `state.events` is replaced.
      const isNews = events[0]?.id !== state.events[0]?.id;
      state.events = events;
      paint();
      // What the authority decided shows beside the products, too.
      if (isNews) reload();
    });
    void ownRecord(KEY_COMPANY_PROFILE).then((profile) => {
      // A company without a stored profile starts with no activities.
      state.activities = profile?.activities ?? [];
      paint();
    });
    // The tab is drawn without waiting for the official data, then painted again once it is there.
    void loadOfficialData().then(paint);
  };

  return {
    install(given) {
      region = given;
    },
    // The first paint shows the tab while the request runs. The jump comes after `load`, since the
    // wanted row isn't there before the map is drawn, and the flag is cleared last so that the
    // next visit stays where it is.
    async open() {
      if (!isOpened) start();
      paint();
      await codes.load();
      if (cameForCodes) goTo(region?.querySelector<HTMLElement>('#cx-codes-list [data-focus]'));
      cameForCodes = false;
    },
    // Changes the state without painting; the new subtab shows at the next paint, which `open`
    // brings.
    showFirst(given) {
      codes.showFirst(given);
      state.subtab = 'status';
      cameForCodes = true;
    },
  };
}

/**
 * The row may be missing, for instance when its code is no longer unlinked; nothing happens then.
 * `preventScroll` keeps the focus from moving the row out of the centre again.
 */
function goTo(row: HTMLElement | null | undefined): void {
  row?.scrollIntoView({ block: 'center' });
  row?.querySelector('input')?.focus({ preventScroll: true });
}

/**
 * On the status subtab the button is left out, as the products to link are already in sight there.
 */
function waitingAlert(unmapped: number, state: CodesState): TemplateResult | typeof nothing {
  if (!unmapped) return nothing;
  return html`<section id="cx-codes-alert" aria-label="أصناف من غير كود">
    ${banner({
      tone: 'wait',
      title: `${counted(unmapped, ITEMS)} من غير كود EGS، وفواتيرك مستنية في الطابور`,
      text: 'اربط كل صنف مرة واحدة، أو اختار مجال شغلك وهنضيف الأكواد على البوابة بضغطة واحدة.',
      actions:
        state.subtab === 'status'
          ? undefined
          : html`<button type="button" id="cx-codes-alert-open" @click=${() => state.show('status')}>اربط الأصناف</button>`,
    })}
  </section>`;
}

function subtabs(state: CodesState, rows: readonly PortalRow[]): TemplateResult {
  return html`<div class="segments codes-subtabs" role="group" aria-label="خطوات أكواد الأصناف">
    ${SUBTABS.map(
      ([key, text]) => html`<button
        type="button"
        id="cx-csub-btn-${key}"
        aria-pressed=${key === state.subtab}
        @click=${() => state.show(key)}
      >${text}${key === 'status' && rows.length ? html` <bdi id="cx-codes-pill">${rows.length}</bdi>` : nothing}</button>`,
    )}
  </div>`;
}
