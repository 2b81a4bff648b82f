/*
 * Draws the head of the Connect view from what the frame passes in: the way back, logo, title,
 * pills and subtitle. An open flow takes precedence over the tab beneath it, for the words as well
 * as for the controls. The function holds no state; `closeFlow` and `navigate` lead out, and the
 * frame's next paint brings the new head.
 */
import type { ConnectTab } from '../../navigation/routes';
import { navigate } from '../../navigation/view/router';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { KINDS } from '../systems';
import { BETA_LABEL, BETA_NOTE } from '../texts';
import type { Flow, FlowPill } from './panel';

/**
 * The words for one tab or flow.
 */
interface Title {
  title: string;
  sub: string;
  /** What an account reads instead whose invoices stay on the device. */
  subOnDevice?: string;
  /**
   * Shows the beta pill and adds the beta note after the subtitle.
   */
  beta?: boolean;
}

/**
 * Keyed by tabs and flows together, so a new name in either type does not compile until it has its
 * words here.
 */
const TITLES: Record<ConnectTab | Flow, Title> = {
  systems: {
    title: 'ربط الأنظمة',
    sub: 'اربط نظام المبيعات مرة واحدة، والفواتير هتوصل طابور التوقيع لوحدها.',
    beta: true,
  },
  upload: {
    title: 'رفع ملف Excel',
    sub: 'ارفع ملف المبيعات، طابق الأعمدة مرة واحدة، والفواتير تدخل الطابور.',
    beta: true,
  },
  codes: {
    title: 'أكواد الأصناف',
    sub: 'اختار نشاطك وهنضيف الأكواد على البوابة بضغطة واحدة، أو تابع حالة الموافقة.',
  },
  api: {
    title: 'ربط API و Webhook',
    sub: 'لو عندك نظام خاص، ابعت فواتيره لكورفالين مباشرة. كلها بتستنى موافقتك، إلا لو سمحت بالاعتماد التلقائي.',
    subOnDevice:
      'فواتير حسابك بتفضل على الجهاز ده، واللي بيتبعت من هنا مش بيوصل طابوره. لو عندك نظام خاص، ارفع ملفه أو اربطه من «الأنظمة».',
    beta: true,
  },
  settings: {
    title: 'الإعدادات والضرائب والإيصال الإلكتروني',
    sub: 'اضبط ضريبة الحساب، إعدادات نقطة البيع (POS)، قواعد كل ربط، ومزامنة الأجهزة.',
  },
  odoo: {
    title: 'ربط Odoo',
    sub: 'بيانات الدخول مرة واحدة بس، وبعدها الفواتير المعتمدة توصل الطابور لوحدها.',
    beta: true,
  },
  woo: {
    title: 'ربط WooCommerce',
    sub: '3 خطوات وحوالي دقيقة. بعدها كل طلب مكتمل يوصل طابور التوقيع لوحده.',
    beta: true,
  },
};

/** Where the owner is in the Connect view, with the way back. */
export function frameHead(
  tab: ConnectTab,
  flow: Flow | null,
  flowPill: FlowPill | null,
  isOnDevice: boolean,
  closeFlow: () => void,
): TemplateResult {
  // An entry without `subOnDevice` falls back to its usual subtitle, so the choice below needs no
  // check; among these entries `api` alone has its own.
  const { title, sub: usual, subOnDevice = usual, beta = false } = TITLES[flow ?? tab];
  // With `api` open, an account on the device reads the second text; with `codes` it reads the
  // same one as everybody else.
  const sub = isOnDevice ? subOnDevice : usual;
  // The flow `woo` is listed in KINDS as `woocommerce`, while `odoo` has the same name in both.
  // Without a flow this is null, and the crumb name, logo and colour stay empty.
  const system = flow && KINDS[flow === 'woo' ? 'woocommerce' : flow];
  // Parts that do not apply are hidden, not left out, so their ids stay in the page; the frame
  // focuses cx-crumb-back right after it paints a flow. The flow pill needs both a flow and a
  // pill, because going back to a tab clears the flow but leaves the last pill in the frame's
  // state.
  return html`<header class="cx-head">
    <nav id="cx-crumbs" aria-label="المكان" ?hidden=${!flow}>
      <button type="button" id="cx-crumb-back" class="quiet small" @click=${closeFlow}>ربط الأنظمة</button>
      <span aria-hidden="true">/</span>
      <span id="cx-crumb-name">${system?.name}</span>
    </nav>
    <div class="cx-title">
      <span
        id="cx-flow-logo"
        class="system-logo"
        aria-hidden="true"
        style=${system ? `--system: ${system.color}` : nothing}
        ?hidden=${!flow}
      >${system?.logo}</span>
      <h2 id="cx-title">${title}</h2>
      <span id="cx-beta-pill" class="pill" data-tone="wait" ?hidden=${!beta}>${BETA_LABEL}</span>
      <span id="cx-flow-pill" class="pill" data-tone=${flowPill?.tone ?? nothing} ?hidden=${!flow || !flowPill}
        >${flowPill?.text}</span
      >
      <button type="button" id="cx-back" class="quiet" ?hidden=${!!flow} @click=${() => navigate('queue')}>
        ${icon('back')}رجوع لطابور الفواتير
      </button>
    </div>
    <p id="cx-sub">${beta ? `${sub} ${BETA_NOTE}` : sub}</p>
  </header>`;
}
