/*
 * Builds the hub tab: the verdict, the profile card, one of four lists, the detail drawer and the
 * tax cards. The outer function runs followConnection once and returns the painter, which reads
 * the records, the chosen sub-tab and the shared filters afresh on each repaint. Guards around the
 * lists and the cards skip their templates while their inputs are the same. Without a snapshot the
 * list gives way to a hint.
 */
import { guard } from 'lit-html/directives/guard.js';
import { choice } from '../../accounting/view/parts/choice';
import type { CreateTab } from '../../accounting/view/work';
import { html, type TemplateResult } from '../../shared/view/render';
import { unreadAlerts } from '../position/alert-state';
import type { SapSnapshot } from '../position/snapshot';
import { actionList } from './action-list';
import { alertList } from './alert-list';
import { bundleSearch } from './bundle-search';
import { calibrationCard } from './calibration-card';
import { followConnection } from './connection';
import { filters } from './filters';
import { paymentsList } from './payments-list';
import { type Position, positionToday } from './position-of';
import { profileCard } from './profile-card';
import { returnDetail } from './return-detail';
import { returnsList } from './returns-list';
import { latestProgress } from './sync-progress';
import { taxCards } from './tax-cards';
import { verdictBanner } from './verdict-banner';
import './hub.css';

/**
 * The keys are also the sub-tab keys given to openTab, and tabTexts and HINTS use the same four. A
 * new list needs an entry in each.
 */
const LISTS = { action: actionList, returns: returnsList, payments: paymentsList, alerts: alertList };

/** Where the company stands with the tax authority: the verdict, what is open, and the proof. */
export const coreTaxation: CreateTab = (work) => {
  followConnection();
  return () => {
    const { sapAlertState: alertState } = work.books.records;
    // positionToday hands back the same object while the records and the day count are unchanged,
    // which is what lets the guards below hold.
    const snapshot = positionToday(work.books.records);
    const sub = work.sub as keyof typeof LISTS;
    const tabs = choice({
      ...{ id: 'acc-sap-subtabs', label: 'أقسام ملف ساب', data: 'sapsub', buttonIds: 'acc-sap-tabbtn-' },
      options: tabTexts(snapshot, snapshot ? unreadAlerts(snapshot.alerts, alertState).length : 0),
      chosen: sub,
      choose: (key) => work.openTab('sap', key),
    });
    const position: Position | null = snapshot && { snapshot, alertState, year: work.periods.sapYear };
    // A key press in the search leaves all else as it stands.
    const { group, account, alerts } = filters;
    const isReading = latestProgress()?.running;
    // The guard compares these one by one by identity. Whatever a list's output depends on has to
    // be here, or a change to it would not show until something else changes.
    const shown = [snapshot, alertState, work.periods.sapYear, sub, group, account, alerts, isReading];
    return html`${verdictBanner(work)}${profileCard(work)}
      <section class="card">
        <div class="acc-bar acc-tabbar">${tabs}</div>
        ${guard(shown, () => (position ? LISTS[sub](work, position) : nothingYet(sub)))}
        ${snapshot && bundleSearch(work, snapshot)}
      </section>
      ${returnDetail(work)}
      ${guard([snapshot], () => snapshot && html`${taxCards(work, snapshot)}${calibrationCard(work, snapshot.calibration)}`)}`;
  };
};

function tabTexts(snapshot: SapSnapshot | null, unread: number): Record<keyof typeof LISTS, string> {
  // A count that is missing or 0 leaves the text bare, so no "(0)" appears; a count of 3 adds "
  // (3)".
  const counted = (text: string, count = 0) => (count > 0 ? `${text} (${count})` : text);
  return {
    action: counted('المطلوب عمله الآن', snapshot?.summary.openObligations),
    returns: counted('سجل الإقرارات بالأرقام', snapshot?.summary.closedPeriodsCount),
    payments: 'المدفوعات والأرصدة',
    alerts: counted('التنبيهات والخطابات', unread),
  };
}

const HINTS = {
  action: [
    'acc-sap-obligations-list',
    'لم تُسحب بيانات بوابة ساب بعد. افتحها ثم اضغط «تحديث من ساب ↻» ليتم سحب كل إقراراتك وأرصدتك تلقائياً.',
  ],
  returns: [
    'acc-sap-returns-table',
    'سيظهر هنا سجل كل إقراراتك السابقة بأرقامها الرسمية فور التحديث من ساب.',
  ],
  payments: ['acc-sap-cash-history', 'ستظهر هنا كل إيصالات السداد النقدي المؤرخة فور التحديث من ساب.'],
  alerts: ['acc-sap-alerts-list', 'ستظهر هنا كل خطابات المأمورية الرسمية (PDF) وإشعارات ساب فور التحديث.'],
};

function nothingYet(sub: keyof typeof HINTS): TemplateResult {
  // The hint takes an id of its own for each sub-tab; the one for payments is the same id that the
  // payments list gives its receipts.
  const [id, text] = HINTS[sub];
  return html`<div id=${id}><p class="cx-hint">${text}</p></div>`;
}
