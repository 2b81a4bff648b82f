import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { formName } from '../../../tax-engine/annual/entity-regimes';
import type { ProfitMethod } from '../../../tax-engine/annual/profit-method';
import { utcDate } from '../../../tax-engine/periods';
import type { AnnualReturn } from '../../figures/annual-return';
import { money } from '../parts/money';
import '../parts/lines.css';

/** From the year's sales to what is to be paid. */
export function statement(year: AnnualReturn): TemplateResult {
  return html`<section class="card acc-statement">
    <table class="acc-table acc-lines"><tbody>
      ${line('إجمالي المبيعات', money(year.grossSales))}
      ${less('مردودات / إشعارات دائنة مبيعات', year.salesReturns)}
      ${line(`صافي المبيعات / الإيرادات السنوية (${year.year})`, money(year.netSales))}
      ${PROFIT[year.profitMethod](year)}
      ${line('الوعاء الضريبي الخاضع للضريبة (بند 105)', money(year.taxableProfit))}
      ${line(`ضريبة الدخل المستحقة (${formName(year.normalRegime)})`, money(year.normalRegime.tax))}
      ${less('رصيد الخصم تحت حساب الضريبة (T4 على مبيعاتك — بند 115)', year.salesWhtCredit)}
      ${total('صافي ضريبة الدخل واجبة السداد (بند 122)', year.netTaxAfterWhtCredit)}
      ${line('المساهمة التكافلية للتأمين الصحي الشامل 2.5‰ (بند A_079)', money(year.solidarityContribution))}
      ${total('الإجمالي النهائي للسداد (ضريبة الدخل + المساهمة التكافلية)', year.totalTaxAndSolidarity)}
    </tbody></table>
  </section>`;
}

/** How the profit came about. */
const PROFIT: Record<ProfitMethod, (year: AnnualReturn) => TemplateResult> = {
  gross_margin_307: (year) => html`
    ${line('طريقة الحساب (مطابقة لساب)', year.profitMethodLabelAr, 'text')}
    ${total(`مجمل وصافي الربح التقديري (بند 308 / 320 = ${year.grossProfitRatePct}%)`, year.netProfit)}
    ${line('(للمقارنة) صافي الربح الدفتري الفعلي (بعد المشتريات والمصروفات)', money(year.booksNetProfit))}`,
  prof_10pct_510: (year) => html`
    ${less('خصم 10% مقابل التكاليف والمصروفات (جدول 6A بند 510)', year.deemedExpenses)}
    ${total('صافي الإيراد المهني الخاضع للضريبة (بند 516 / 103)', year.netProfit)}`,
  books: (year) => html`
    ${less(`المشتريات (البوابة + اليدوي والاستيراد${year.purchasedAssets ? '، من غير الأصول الثابتة' : ''})`, year.portalPurchases)}
    ${less('الإيجارات والمصروفات الدورية (متكررة + عادية)', year.manualExpensesTotal)}
    ${less('الإهلاك الضريبي للأصول الثابتة (مادة 25/27)', year.taxDepreciationTotal)}
    ${less('المرتبات وحصة الشركة في التأمينات', year.payrollTotal)}
    ${total(`صافي الربح المحاسبي${isRunning(year) ? ' (المبيعات حتى اليوم، والإيجارات والمرتبات للسنة كلها)' : ''}`, year.netProfit)}
    ${less('خسائر مرحّلة مخصومة (مادة 29)', year.carryForwardLossUsed)}`,
};

const isRunning = ({ year }: AnnualReturn) => year === utcDate().slice(0, 4);

function line(label: string, value: unknown, cell = 'amount', row = ''): TemplateResult {
  return html`<tr class=${row || nothing}><th scope="row">${label}</th><td class=${cell}>${value}</td></tr>`;
}

function less(label: string, amount: number): TemplateResult {
  return line(label, money(amount, '− '));
}

function total(label: string, amount: number): TemplateResult {
  const value = amount < 0 ? html`<span class="is-loss">${money(amount)}</span>` : money(amount);
  return line(label, value, 'amount', 'acc-total-row');
}
