/*
 * Draws the alerts of a position with a filter bar, a button that marks them all as read, and one
 * row for each alert. The chosen filter lives in the shared `filters` object, so choosing one
 * needs a repaint to show. Whether an alert is read isn't part of the alert: it comes from the
 * alert state, which the buttons change through `alert-marks`.
 */
import { choice } from '../../accounting/view/parts/choice';
import { withKeys } from '../../accounting/view/parts/keys';
import type { Work } from '../../accounting/view/work';
import { ltr } from '../../shared/view/ltr';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { isRead, unreadAlerts } from '../position/alert-state';
import type { SapAlert } from '../position/alerts';
import { actionRow } from './action-row';
import { markAlert, markAllRead } from './alert-marks';
import { documentButton } from './document-button';
import { filters } from './filters';
import type { Position } from './position-of';

/**
 * The keys are the values that `filters.alerts` can be given here. Each one except `all` needs an
 * entry of the same name in `shown`, or it would list everything.
 */
const FILTERS = {
  all: 'الكل',
  letters: 'الخطابات الرسمية (PDF)',
  unread: 'غير مقروء',
  urgent: 'عاجل ومرتفع',
};
/**
 * Typed `as const` so that the values stay exact tone names instead of plain strings. Medium and
 * info look the same here; the row's level tells them apart.
 */
const TONES = { critical: 'bad', high: 'wait', medium: 'ready', info: 'ready' } as const;

/** Letters of the tax office, notices of the portal, and what was found in its data. */
export function alertList(work: Work, { snapshot, alertState }: Position): TemplateResult {
  const { alerts } = snapshot;
  // Serves both the filter and the button for marking all. That button depends on unread alerts in
  // the whole list, and marks the whole list, whatever filter is chosen.
  const unread = unreadAlerts(alerts, alertState);
  const shown: Record<string, readonly SapAlert[]> = {
    letters: alerts.filter(({ downloadablePdf }) => downloadablePdf),
    unread,
    urgent: alerts.filter(({ severity }) => severity === 'critical' || severity === 'high'),
  };
  // `all` has no entry above and falls through to the full list, in the snapshot's order.
  const list = shown[filters.alerts] ?? alerts;
  return html`<div id="acc-sap-sub-alerts">
    <div class="acc-bar">
      ${choice({
        ...{ id: 'acc-sap-alert-filter', label: 'التنبيهات المعروضة', data: 'alertfilter', options: FILTERS },
        chosen: filters.alerts,
        choose: (key) => {
          filters.alerts = key;
          work.repaint();
        },
      })}
      ${
        unread.length > 0
          ? html`<button type="button" id="acc-sap-mark-all-read" class="quiet" @click=${() => markAllRead(work, alerts)}>تحديد الكل كمقروء ✓</button>`
          : nothing
      }
    </div>
    <div id="acc-sap-alerts-list" class="acc-rows">${
      list.length > 0
        ? list.map((alert) => alertRow(work, alert, isRead(alertState, alert.id)))
        : html`<p class="cx-hint">لا توجد تنبيهات أو خطابات مطابقة لهذا الفلتر حالياً.</p>`
    }</div>
  </div>`;
}

/**
 * A document button needs both the PDF flag and a document id, because the id is what the portal
 * is asked for. The second button writes the opposite of the present mark, so the same button
 * takes a review back.
 */
function alertRow(work: Work, alert: SapAlert, isReadAlready: boolean): TemplateResult {
  const { id, severity, title, sourceLabelAr, date, message, downloadablePdf, documentId } = alert;
  return actionRow({
    level: severity === 'info' ? 'none' : severity,
    isRead: isReadAlready,
    title: withKeys(title || 'تنبيه من المصلحة'),
    state: pill(sourceLabelAr || 'ساب', TONES[severity]),
    note: html`${date ? html`${ltr(date)} · ` : nothing}${withKeys(message)}`,
    buttons: html`${
      downloadablePdf && documentId
        ? documentButton(work, 'تنزيل الخطاب PDF', { bundleId: documentId, kind: 'correspondence_pdf' })
        : nothing
    }<button type="button" class="quiet" @click=${() => markAlert(work, id, !isReadAlready)}>${
      isReadAlready ? 'إعادة كغير مقروء' : 'تمت المراجعة ✓'
    }</button>`,
  });
}
