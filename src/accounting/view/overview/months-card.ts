import { counted } from '../../../shared/arabic-count';
import { moneyText } from '../../../shared/money-text';
import { cardHead } from '../../../shared/view/card';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { Overview } from '../../figures/overview';
import { showAllOf } from '../ledger/filters';
import { withKeys } from '../parts/keys';
import { compactNum, figure } from '../parts/money';
import { table } from '../parts/table';
import type { Work } from '../work';

const INVOICES = ['فاتورة واحدة', 'فاتورتان', 'فواتير', 'فاتورة'] as const;

type Month = Overview['months'][number];

const HIGHEST_BAR = 90;
const LOWEST_BAR = 6;
/** For nothing, and for a month that gave more back than it took. */
const NO_BAR = 3;

/** Sales against purchases, month by month; each month leads to its documents. */
export function monthsCard(work: Work, { label, months }: Overview): TemplateResult {
  const open = ({ key }: Month) => {
    showAllOf('all');
    work.choosePeriod(`month:${key}`);
    work.openTab('ledger');
  };
  const { showEmptyMonths } = work.books.records.prefs;
  const rows = showEmptyMonths ? months : months.filter(({ totalDocs }) => totalDocs > 0);
  return html`<section class="card">
    ${cardHead({
      title: html`<span id="acc-overview-months-title">الأداء الشهري · ${withKeys(label)}</span>`,
      note: 'مقارنة المبيعات والمشتريات — اضغط على أي شهر لفتح فواتيره فوراً',
      actions: html`<div class="acc-legend"><span><i class="is-sale"></i>المبيعات</span><span><i class="is-purch"></i>المشتريات</span></div>`,
    })}
    ${chart(months, open)}
    <div id="acc-overview-months-table">${
      rows.length
        ? monthTable(rows, open)
        : html`<p class="cx-hint">لا توجد حركات مسجلة في «${withKeys(label)}». غيّر الفترة من أعلى الشاشة أو أضف فاتورة يدوياً أو اسحب فواتير البوابة.</p>`
    }</div>
  </section>`;
}

function chart(months: readonly Month[], open: (month: Month) => void): TemplateResult {
  const scale = Math.max(
    1,
    ...months.flatMap((month) => [month.salesNetTotal, month.purchNetTotal].map(Math.abs)),
  );
  const bar = (amount: number, kind: string) => {
    const height = amount > 0 ? Math.max(Math.round((amount / scale) * HIGHEST_BAR), LOWEST_BAR) : NO_BAR;
    return html`<i class=${amount > 0 ? kind : 'is-zero'} style="height: ${height}px"></i>`;
  };
  return html`<div id="acc-monthly-chart" class="acc-chart" style="--months: ${months.length}">${months.map(
    (month) => {
      const { label, shortLabel, salesNetTotal, purchNetTotal } = month;
      const said = `${label} — المبيعات: ${moneyText(salesNetTotal)} ج.م · المشتريات: ${moneyText(purchNetTotal)} ج.م`;
      return html`<button type="button" class="acc-mbar-col" title=${said} @click=${() => open(month)}>
      <span class="acc-mbar-track">${bar(salesNetTotal, 'is-sale')}${bar(purchNetTotal, 'is-purch')}</span>
      <span>${shortLabel}</span>
      <bdi dir="ltr">${shortAmount(month)}</bdi>
    </button>`;
    },
  )}</div>`;
}

function shortAmount({ salesNetTotal, purchNetTotal, totalDocs }: Month): string {
  if (!totalDocs) return '—';
  const amount = salesNetTotal || purchNetTotal;
  return `${amount < 0 ? '-' : ''}${compactNum(amount)}`;
}

function monthTable(months: readonly Month[], open: (month: Month) => void): TemplateResult {
  return table<Month>({
    shape: 'acc-months',
    entries: months,
    keyOf: ({ key }) => key,
    open,
    columns: [
      { title: 'الشهر', cell: 'own', value: ({ label }) => label },
      { title: 'صافي المبيعات', cell: 'amount', value: (month) => figure(month.salesNetTotal) },
      { title: 'صافي المشتريات', cell: 'amount', value: (month) => figure(month.purchNetTotal) },
      { title: 'صافي ق.م.ض', cell: 'amount', value: ({ netVat }) => figure(netVat) },
      {
        title: 'الفواتير',
        cell: 'acts',
        // Its press is the row's own.
        value: ({ totalDocs }) =>
          html`<button type="button" class="as-link" tabindex="-1">${counted(totalDocs, INVOICES)} ←</button>`,
      },
    ],
  });
}
