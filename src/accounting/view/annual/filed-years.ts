import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { formName } from '../../../tax-engine/annual/entity-regimes';
import type { AnnualReturn } from '../../figures/annual-return';
import { figure } from '../parts/money';
import { table } from '../parts/table';
import type { Work } from '../work';

interface FiledYear {
  title: string;
  form: string;
  method: string;
  revenue: number;
  profit: number;
  tax: number;
  solidarity: number;
  total: number;
  bundle: unknown;
  isRunning?: boolean;
}

/** Earlier returns as the core-taxation portal has them, under the year that is still to be filed. */
export function filedYears(work: Work, year: AnnualReturn) {
  const history = work.books.records.sapSnapshot?.calibration.annualHistory ?? [];
  if (!history.length) return nothing;
  const thisYear = new Date().getFullYear();
  const filed = history.map(
    (entry): FiledYear => ({
      title: `${entry.year || '—'}${entry.isAmended ? ' (معدّل)' : ''}`,
      form: `نموذج ${entry.formCode || entry.formTypeId || ''} ✓`,
      method: methodOf(entry, 'حسابات منتظمة'),
      revenue: entry.grossRevenue,
      profit: entry.netProfit,
      tax: entry.netPayable,
      solidarity: entry.solidarityContribution,
      total: entry.totalTaxAndSolidarity,
      bundle: entry.bundleId ? ltr(entry.bundleId) : '—',
    }),
  );
  return html`<section id="acc-annual-sap-history-card" class="card">
    ${cardHead({
      title: `إقرارات الدخل السنوية المسحوبة من ساب (السنوات السابقة مقابل ${thisYear})`,
      note: `أرقامك الرسمية المقدَّمة على بوابة ساب (الإيرادات، نسبة الربح، صافي الربح، الضريبة، المساهمة التكافلية 2.5‰) — أساس الضبط التلقائي لـ ${thisYear}`,
    })}
    <div id="acc-annual-sap-history-table">${yearTable(year.filed ? filed : [running(year), ...filed])}</div>
  </section>`;
}

function running(year: AnnualReturn): FiledYear {
  return {
    title: `${year.year} (جاري)`,
    form: `${formName(year.normalRegime)} · كورفالين`,
    method: methodOf(year, 'حسابات فعلية'),
    revenue: year.netSales,
    profit: year.netProfit,
    tax: year.netTaxAfterWhtCredit,
    solidarity: year.solidarityContribution,
    total: year.totalTaxAndSolidarity,
    bundle: 'جاري',
    isRunning: true,
  };
}

function methodOf(
  { profitMethod, grossProfitRatePct }: { profitMethod: string; grossProfitRatePct: number },
  ofBooks: string,
): string {
  if (profitMethod === 'gross_margin_307') return `نسبة ربح ${grossProfitRatePct}% (307)`;
  return profitMethod === 'prof_10pct_510' ? 'مهن حرة 10%' : ofBooks;
}

function yearTable(years: readonly FiledYear[]): TemplateResult {
  return table<FiledYear>({
    entries: years,
    keyOf: ({ title }) => title,
    rowClass: ({ isRunning }) => (isRunning ? 'acc-total-row' : ''),
    columns: [
      { title: 'السنة', cell: 'own', value: ({ title }) => title },
      { title: 'النموذج', cell: 'text', value: ({ form }) => form },
      { title: 'طريقة المحاسبة', cell: 'text', value: ({ method }) => method },
      { title: 'الإيرادات', cell: 'amount', value: ({ revenue }) => figure(revenue) },
      { title: 'صافي الربح', cell: 'amount', value: ({ profit }) => figure(profit) },
      { title: 'الضريبة', cell: 'amount', value: ({ tax }) => figure(tax) },
      { title: 'المساهمة 2.5‰', cell: 'amount', value: ({ solidarity }) => figure(solidarity) },
      { title: 'الإجمالي', cell: 'amount sum', value: ({ total }) => figure(total) },
      { title: 'حزمة ساب', cell: 'id', value: ({ bundle }) => bundle },
    ],
  });
}
