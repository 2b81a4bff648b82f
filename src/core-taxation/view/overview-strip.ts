/*
 * Condenses the tax position into a banner with one pill, one line of counts and two buttons. The
 * position of today and the alert state go through stateOf for the pill and its tone, and through
 * countsOf for the line below. The same tone decides whether the open button is filled, so both
 * follow from one judgement. Without a position an invitation takes the place of the counts.
 */
import type { Work } from '../../accounting/view/work';
import { CORE_TAX_PORTAL } from '../../shared/settings';
import { pill, type Tone } from '../../shared/view/pill';
import { html, type TemplateResult } from '../../shared/view/render';
import { type SapAlertState, unreadAlerts } from '../position/alert-state';
import type { SapSnapshot } from '../position/snapshot';
import { computeExecutiveStatus } from '../position/verdict';
import { ageText } from './age';
import { positionToday } from './position-of';
import { startSync } from './start-sync';

/** The company's taxes in one line, for the overview of its books. Its button is filled only when something is due. */
export function overviewStrip(work: Work): TemplateResult {
  const { sapAlertState } = work.books.records;
  const position = positionToday(work.books.records);
  const [text, tone] = stateOf(position, sapAlertState);
  const open = () => work.openTab('sap');
  // Opens the tab first, so the owner is already there when the reading starts.
  const sync = () => {
    open();
    return startSync(work);
  };
  return html`<section id="acc-overview-sap-strip" class="banner acc-strip" data-tone=${tone}>
    <div class="banner-text">
      <h3>متابعة بوابة ساب (الالتزامات والتنبيهات والإقرارات المغلقة) <span id="acc-ov-sap-pill">${pill(text, tone)}</span></h3>
      <p id="acc-ov-sap-sub">${position ? countsOf(position, sapAlertState) : invitation()}</p>
    </div>
    <div class="row">
      <button type="button" id="acc-ov-sap-sync" class="quiet" @click=${sync}>تحديث من ساب ↻</button>
      <button type="button" id="acc-ov-sap-open" class=${tone === 'bad' ? 'primary' : ''} @click=${open}>عرض ملف ساب</button>
    </div>
  </section>`;
}

/**
 * The first match wins, from most to least pressing. With 2 overdue obligations and 500 in open
 * claims, the pill names the 2 overdue ones and leaves the claims out.
 */
function stateOf(snapshot: SapSnapshot | null, alertState: SapAlertState): [string, Tone] {
  if (!snapshot) return ['لم يتم التحديث بعد', 'muted'];
  const { overdueObligations, openClaimsAmount, openObligations } = snapshot.summary;
  const unread = unreadAlerts(snapshot.alerts, alertState).length;
  if (overdueObligations > 0) return [`التزامات متأخرة: ${overdueObligations}`, 'bad'];
  if (openClaimsAmount > 0) return ['مطالبات مفتوحة', 'bad'];
  if (openObligations > 0 || unread > 0)
    return [`التزامات مفتوحة: ${openObligations} · تنبيهات: ${unread}`, 'wait'];
  // Reached only with nothing overdue, claimed, open or unread. The verdict may still withhold its
  // ok, and then its own badge and tone are shown instead of the reassuring text.
  const { tone, badgeAr } = computeExecutiveStatus(snapshot, alertState, new Date());
  return tone === 'ok' ? ['محدّث ومستقر ✓', 'ok'] : [badgeAr, tone];
}

function countsOf({ summary, alerts, syncedAt }: SapSnapshot, alertState: SapAlertState): string {
  const { closedPeriodsCount, filedBundles, openObligations } = summary;
  return [
    `فترات مغلقة: ${closedPeriodsCount} (نماذج مقدَّمة: ${filedBundles})`,
    `التزامات مفتوحة: ${openObligations}`,
    `تنبيهات غير مقروءة: ${unreadAlerts(alerts, alertState).length}`,
    ageText(syncedAt),
  ].join(' · ');
}

function invitation(): TemplateResult {
  // Only the host is shown, without the scheme.
  const { host } = new URL(CORE_TAX_PORTAL.workspaceOrigin);
  return html`اسحب إقراراتك السابقة والمفتوحة وتنبيهاتك من ساب (<bdi dir="ltr">${host}</bdi> ← الخدمات الضريبية) بقراءة هادئة وآمنة بدون ضغط.`;
}
