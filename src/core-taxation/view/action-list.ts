/*
 * Draws the list of what the company has to do: open returns for the chosen year, then
 * certificates and reminders of the tax office. Both kinds are obligations from the snapshot and
 * end up as rows of `actionRow`, but they are graded differently: a late return is critical, a
 * lapsed certificate is not. An empty list of returns is called good news only when the reading is
 * complete and recent enough. Buttons lead into the books' own tabs or change a mark in the alert
 * state.
 */
import type { TabId } from '../../accounting/tabs';
import { withKeys } from '../../accounting/view/parts/keys';
import type { Work } from '../../accounting/view/work';
import { ltr } from '../../shared/view/ltr';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { isRead } from '../position/alert-state';
import { lateBy, timeLeft } from '../position/days';
import { isSure } from '../position/doubts';
import type { SapObligation } from '../position/obligations';
import { isUnknown } from '../position/stale-parts';
import { actionRow } from './action-row';
import { markAlert } from './alert-marks';
import type { Position } from './position-of';

/** What is to be done now: returns first, then certificates and notices. */
export function actionList(work: Work, position: Position): TemplateResult {
  return html`<div id="acc-sap-sub-action">
    <h3 class="acc-sub">الإقرارات المفتوحة أو المطلوب تقديمها</h3>
    <div id="acc-sap-obligations-list" class="acc-rows">${openReturns(work, position)}</div>
    ${certificates(work, position)}
  </div>`;
}

function openReturns(work: Work, { snapshot, year }: Position) {
  const open = snapshot.obligations.filter(({ isClosed }) => !isClosed);
  // A return without a period key is shown under every year, so that it can't drop out of sight.
  // With the year 2025 chosen, the others stay when their key starts with 2025.
  const shown = open.filter(({ periodKey }) => year === 'all' || !periodKey || periodKey.startsWith(year));
  // Five open returns of which three are shown leave 2, and the owner is told that these are in
  // other years.
  const others = open.length - shown.length;
  const elsewhere = others > 0 ? `التزامات في سنوات أخرى: ${others} — اختر «كل السنوات» لعرضها` : '';
  if (shown.length > 0)
    return html`${shown.map((obligation) => openReturn(work, obligation))}${
      elsewhere && html`<p class="note">${elsewhere}.</p>`
    }`;
  // Nothing found in an incomplete or old reading doesn't prove that nothing is open, so this has
  // to come before the two reassuring texts below.
  if (!isSure(snapshot, new Date()))
    return html`<p class="note" data-tone="wait">لم تظهر إقرارات مفتوحة${
      year === 'all' ? '' : ` لسنة ${year}`
    }، لكن القراءة غير مكتملة أو قديمة — أعد التحديث للتأكد.${elsewhere && ` ${elsewhere}.`}</p>`;
  return year === 'all'
    ? html`<p class="note" data-tone="ok">✓ ممتاز! لا توجد أي إقرارات ضريبية مفتوحة أو متأخرة على الأوعية السارية في ساب حالياً.</p>`
    : html`<p class="note">✓ لا توجد إقرارات مفتوحة لسنة ${year}${elsewhere && ` (${elsewhere})`}.</p>`;
}

/**
 * An urgency that isn't listed here gives the level `none` in `openReturn`.
 */
const LEVELS: Record<string, string> = { overdue: 'critical', urgent: 'high', soon: 'medium' };

function openReturn(work: Work, obligation: SapObligation): TemplateResult {
  const { urgency, shortLabelAr, formName, periodLabelAr, dueDate, revenueTypeDesc, statusText } = obligation;
  const prepare = preparing(work, obligation);
  return actionRow({
    level: LEVELS[urgency] ?? 'none',
    title: [shortLabelAr || formName, periodLabelAr].filter(Boolean).join(' — '),
    state: deadline(obligation),
    note: html`${dueDate ? html`الموعد النهائي: ${ltr(dueDate)}` : 'بدون موعد محدد'}${rest(revenueTypeDesc, statusText)}`,
    buttons: prepare
      ? html`<button type="button" @click=${prepare}>تجهيز الإقرار في كورفالين ←</button>`
      : nothing,
  });
}

/**
 * For an overdue return the sign is dropped: -3 days is told as 3 days late, and a missing number
 * as 0. A return that isn't overdue and has no day count is simply called open for filing.
 */
function deadline({ urgency, daysLeft }: SapObligation): TemplateResult {
  if (urgency === 'overdue') return pill(lateBy(Math.abs(daysLeft ?? 0)), 'bad');
  const text = daysLeft === null ? 'مفتوح للتقديم' : timeLeft(daysLeft);
  return pill(text, urgency === 'urgent' || urgency === 'soon' ? 'wait' : 'ready');
}

/**
 * Empty parts are left out before the separator is added, so a missing description leaves no stray
 * dot in the note.
 */
function rest(...parts: (string | undefined)[]) {
  return parts.filter(Boolean).map((part) => html` · ${withKeys(part!)}`);
}

/**
 * `satisfies` has the compiler check that each name is a real tab, while the wider type lets
 * `includes` take any category.
 */
const PREPARED: readonly string[] = ['vat10', 'wht41', 'annual'] satisfies TabId[];

/** Opens the books' tab of a return on its period; null for a return that the books don't prepare. */
function preparing(work: Work, { category, periodKey }: SapObligation): (() => void) | null {
  // The cast proves nothing by itself; the next line does, by turning away categories that aren't
  // prepared or whose tab these books don't have.
  const tab = category as TabId;
  if (!PREPARED.includes(tab) || !work.hasTab(tab)) return null;
  // The period is chosen before the tab opens, so the tab starts on it. An annual return passes
  // only the first four characters of its key, such as `annual:2024`; the others pass the whole
  // key. Without a key the tab opens on the period it had.
  return () => {
    // The other tabs, and this list, keep their period.
    if (periodKey) work.choosePeriod(`${tab}:${tab === 'annual' ? periodKey.slice(0, 4) : periodKey}`);
    work.openTab(tab);
  };
}

/**
 * The section is left out when there are no reminders, and also when the filing obligations
 * couldn't be read. Marks use the key `cert:` plus the reminder's id, which keeps them apart from
 * the alerts' ids in the same alert state.
 */
function certificates(work: Work, { snapshot, alertState }: Position) {
  const reminders = snapshot.certificateReminders;
  if (reminders.length === 0 || isUnknown(snapshot, 'FilingObligations')) return nothing;
  return html`<section id="acc-sap-certs-section">
    <h3 class="acc-sub">البطاقة الضريبية والشهادات الرسمية</h3>
    <p class="note">تواريخ صلاحية البطاقة الضريبية وشهادة القيمة المضافة وتذكيرات الاستلام الإدارية من المأمورية (ليست إقرارات متأخرة).</p>
    <div id="acc-sap-certs-list" class="acc-rows">${reminders.map((reminder) => {
      const key = `cert:${reminder.id}`;
      return certificate(work, reminder, key, isRead(alertState, key));
    })}</div>
  </section>`;
}

function certificate(work: Work, reminder: SapObligation, key: string, isArchived: boolean): TemplateResult {
  const { kind, urgency, formName, dueDate, revenueTypeDesc, statusText, dismissible } = reminder;
  const isCertificate = kind === 'certificate_validity';
  // Only validity dates get a level, and at most `high`. Any other reminder stays at `none`,
  // however urgent it says it is.
  const levels: Record<string, string> = { overdue: 'high', soon: 'medium' };
  return actionRow({
    level: (isCertificate && levels[urgency]) || 'none',
    isRead: isArchived,
    title: formName || 'شهادة / بطاقة ضريبية',
    state: isCertificate
      ? validity(reminder)
      : pill(isArchived ? 'تمت الأرشفة ✓' : 'تذكير إداري من المأمورية', 'muted'),
    note: html`${dueDate ? html`التاريخ المسجل: ${ltr(dueDate)}` : nothing}${rest(revenueTypeDesc, statusText)}`,
    buttons: dismissible
      ? html`<button type="button" class="quiet" @click=${() => markAlert(work, key, !isArchived)}>${
          isArchived ? 'إظهار مجدداً' : 'تم الاستلام / أرشفة ✓'
        }</button>`
      : nothing,
  });
}

function validity({ daysLeft, urgency }: SapObligation): TemplateResult {
  const tone = urgency === 'overdue' ? 'bad' : urgency === 'soon' ? 'wait' : 'ok';
  // The last day, 0, still counts as valid. The text follows the day count and the colour follows
  // the urgency, so the two are decided separately.
  const isValid = daysLeft !== null && daysLeft >= 0;
  return pill(isValid ? `سارية · ${timeLeft(daysLeft)}` : 'تحتاج إلى تجديد', tone);
}
