/*
 * Draws a card that tells the owner which settings were taken from earlier returns. Most facts
 * come from the calibration, but the entity comes from the stored preferences, and the wages fact
 * compares the portal with the books. Nothing here changes a setting; the button only leads to the
 * annual return.
 */
import { money } from '../../accounting/view/parts/money';
import type { Work } from '../../accounting/view/work';
import { counted } from '../../shared/arabic-count';
import { cardHead } from '../../shared/view/card';
import { type Fact, facts } from '../../shared/view/facts';
import { ltr } from '../../shared/view/ltr';
import { html, nothing } from '../../shared/view/render';
import type { SapCalibration } from '../position/calibration';

/**
 * A type that isn't listed here is shown by its own key.
 */
const ENTITIES: Record<string, string> = {
  natural_101: 'شخص طبيعي — نموذج 101',
  natural_105: 'شخص طبيعي — نموذج 105',
  corp_102: 'شركة — نموذج 102',
  corp_106: 'شركة أموال — نموذج 106',
};

/**
 * Arabic words a count differently for one, two, few and many, so `counted` is given all the
 * forms.
 */
const EARLIER_RETURNS = ['إقرار سابق', 'إقرارين سابقين', 'إقرارات سابقة', 'إقراراً سابقاً'] as const;

/** Which of the books' settings were found in the company's own returns. */
export function calibrationCard(work: Work, calibration: SapCalibration) {
  if (!calibration.calibrated) return nothing;
  const { activityName, archiveParsedCount, annualHistory, vatHistory } = calibration;
  // A count of 0 also falls back to the histories: with 2 annual and 9 VAT entries the card says
  // 11.
  const read = archiveParsedCount || annualHistory.length + vatHistory.length;
  const year = new Date().getFullYear();
  // The year is chosen first, so that the tab opens on it.
  const openAnnual = () => {
    work.choosePeriod(`annyear:${year}`);
    work.openTab('annual');
  };
  return html`<section id="acc-sap-calibration-card" class="card">
    ${cardHead({
      title: `تم ضبط إعدادات سنة ${year} تلقائياً من تاريخ إقراراتك على ساب ✓`,
      note: html`<span id="acc-sap-cal-sub">${activityName ? `النشاط المسجل: ${activityName} · ` : ''}تمت قراءة ${counted(read, EARLIER_RETURNS)} وضبط إعدادات ${year} تلقائياً.</span>`,
      ...(work.hasTab('annual') && {
        actions: html`<button type="button" id="acc-sap-goto-annual-btn" class="quiet" @click=${openAnnual}>مراجعة إقرار ${year} المضبوط ←</button>`,
      }),
    })}
    <div class="card-body">${facts([entityFact(work), ...factsOf(calibration), ...payrollFact(work, calibration)], 'acc-sap-cal-grid')}</div>
  </section>`;
}

/**
 * An assumed entity is told as unknown even though a type is stored, so that a guess isn't taken
 * for something the portal said.
 */
function entityFact(work: Work): Fact {
  const { entityType, isEntityAssumed } = work.books.records.prefs;
  const name = isEntityAssumed ? 'غير معروف — حدّده في الإقرار السنوي' : (ENTITIES[entityType] ?? entityType);
  return [`الكيان ونموذج ${new Date().getFullYear()}`, name];
}

function factsOf(calibration: SapCalibration): Fact[] {
  const { profitMethod, grossProfitRatePct, vatFrequency } = calibration;
  const { latestVatPeriodKey, latestVatCarryForward } = calibration;
  const methods: Record<string, string> = {
    gross_margin_307: `نسبة ربح تقديرية ${grossProfitRatePct}% (جدول 5A)`,
    prof_10pct_510: 'مهن حرة (خصم 10%)',
  };
  // The accounting method is always told: any method without a text of its own counts as regular
  // accounts.
  const found: Fact[] = [['نظام المحاسبة', methods[profitMethod] ?? 'حسابات منتظمة']];
  if (vatFrequency)
    found.push(['دورية القيمة المضافة', vatFrequency === 'quarterly' ? 'ربع سنوي (قانون 6/2025)' : 'شهري']);
  // The carried-forward credit is shown only with the period it comes from; without that period
  // the amount is left out.
  if (latestVatPeriodKey)
    found.push([
      'رصيد دائن ق.م.ض المرحّل',
      html`${money(latestVatCarryForward)} (من ${ltr(latestVatPeriodKey)})`,
    ]);
  return found;
}

/** The books go on with wages that the portal knows nothing of any more. */
function payrollFact(work: Work, { hasEmployees, payrollEndedDate }: SapCalibration): Fact[] {
  const { prefs, employees } = work.books.records;
  // `hasEmployees` must be exactly false: undefined means that the portal told nothing, which is
  // no contradiction. The fact appears only if the books also have wages switched on and at least
  // one employee.
  if (hasEmployees !== false || !prefs.hasEmployees || employees.length === 0) return [];
  const state = payrollEndedDate
    ? html`تسجيلها على ساب انتهى في ${ltr(payrollEndedDate)}`
    : 'غير مسجّلة على ساب';
  return [['المرتبات', html`${state}، وبقيت في دفاترك لأن فيها موظفين`]];
}
