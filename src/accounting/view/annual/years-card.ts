import { cardHead } from '../../../shared/view/card';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { PeriodBucket } from '../../../tax-engine/summaries/period-bucket';
import { exportButton } from '../parts/export-button';
import { figure } from '../parts/money';
import { table } from '../parts/table';
import type { Work } from '../work';

/** All years beside each other; a press on one shows it in every tab. */
export function yearsCard(work: Work, years: readonly PeriodBucket[]): TemplateResult {
  return html`<section class="card">
    ${cardHead({
      title: 'المقارنة السنوية الشاملة (كل السنوات المسحوبة)',
      note: 'اضغط على أي سنة لتطبيقها فوراً على النظام المحاسبي',
      actions: exportButton({
        ...{ id: 'acc-ledger-months-export', text: 'تصدير جدول الشهور', kind: 'CSV' },
        file: () => work.books.ask('yearMonthsFile', work.periods.annualYear),
      }),
    })}
    <div id="acc-annual-years-table">${
      years.length ? yearTable(work, years) : html`<p class="cx-hint">لا توجد بيانات سنوية مسحوبة بعد.</p>`
    }</div>
  </section>`;
}

function yearTable(work: Work, years: readonly PeriodBucket[]): TemplateResult {
  const show = ({ key }: PeriodBucket) => {
    work.choosePeriod(key === String(new Date().getFullYear()) ? 'this_year' : `year:${key}`);
    work.openTab('overview');
  };
  return table<PeriodBucket>({
    entries: years,
    keyOf: ({ key }) => key,
    open: show,
    columns: [
      { title: 'السنة', cell: 'own', value: ({ label }) => label },
      { title: 'المبيعات', cell: 'amount', value: ({ salesNetTotal }) => figure(salesNetTotal) },
      { title: 'المشتريات', cell: 'amount', value: ({ purchNetTotal }) => figure(purchNetTotal) },
      { title: 'دائن مبيعات', cell: 'amount', value: ({ salesCreditNet }) => figure(salesCreditNet) },
      { title: 'ق.م.ض مخرجات', cell: 'amount', value: ({ outputVat }) => figure(outputVat) },
      { title: 'ق.م.ض مدخلات', cell: 'amount', value: ({ inputVat }) => figure(inputVat) },
      { title: 'صافي ق.م.ض', cell: 'amount sum', value: ({ netVat }) => figure(netVat) },
      { title: 'المستندات', cell: 'count', value: ({ totalDocs }) => totalDocs },
    ],
  });
}
