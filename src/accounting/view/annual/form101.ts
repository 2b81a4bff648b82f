import { type Fact, facts } from '../../../shared/view/facts';
import { html, nothing } from '../../../shared/view/render';
import type { AnnualReturn } from '../../figures/annual-return';
import { figure } from '../parts/money';

/** The boxes of Form 101, ready to be copied. */
export function form101({ year, profitMethod, form101Boxes: boxes }: AnnualReturn) {
  if (!boxes || profitMethod !== 'gross_margin_307') return nothing;
  const cells: Fact[] = [
    ['بند 304 (قائمة الإيرادات)', figure(boxes.box304_dailyRevenue)],
    ['بند 305 (أيام العمل)', boxes.box305_workDays],
    ['بند 306 (الإيرادات السنوية)', figure(boxes.box306_annualRevenue)],
    ['بند 307 (نسبة مجمل الربح)', `${boxes.box307_grossProfitPct}%`],
    ['بند 308 / 320 (صافي الربح)', figure(boxes.box320_netCommercial)],
    ['بند 102 / 105 (مجموع الدخل)', figure(boxes.box105_totalNetIncome)],
    ['بند 110 / 113 (الضريبة)', figure(boxes.box110_taxDue)],
    ['بند 122 (الرصيد المستحق)', figure(boxes.box122_netPayable)],
    ['المساهمة التكافلية 2.5‰', figure(boxes.boxA079_solidarity25pm)],
  ];
  return html`<section class="card acc-boxes">
    <h3>أرقام بنود إقرار ساب (نموذج 101 — PTF1) لسنة ${year} جاهزة للمراجعة والنقل بنفس نظام السنين السابقة:</h3>
    ${facts(cells)}
  </section>`;
}
