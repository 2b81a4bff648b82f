import { ltr } from '../../../shared/view/ltr';
import { html } from '../../../shared/view/render';
import type { ExpenseOccurrence } from '../../../tax-engine/expenses/expense-occurrences';
import { figures } from '../parts/figures';
import { money } from '../parts/money';
import { party, table } from '../parts/table';
import type { Work } from '../work';

/** What the next twelve months will cost. */
export const forecast = (work: Work) => () =>
  work.paintWith('expenseForecast', null, ({ payments, total3m, total12m, monthly, rows }) => {
    const isNewMonth = (row: ExpenseOccurrence) => rows[rows.indexOf(row) - 1]?.monthKey !== row.monthKey;
    return html`<div id="acc-esub-forecast" class="acc-panel">
      ${figures('acc-forecast-kpis', [
        { label: 'التزامات الـ 3 شهور القادمة', value: money(total3m) },
        { label: 'التزامات الـ 12 شهراً القادمة', value: money(total12m) },
        { label: 'عدد الدفعات المجدولة القادمة', value: payments },
        { label: 'متوسط الالتزام الشهري المتوقع', value: money(monthly) },
      ])}
      <section class="card"><div id="acc-forecast-table">${
        rows.length
          ? table<ExpenseOccurrence>({
              shape: 'acc-cards acc-ahead',
              entries: rows,
              keyOf: ({ occurrenceKey }) => occurrenceKey,
              rowClass: (row) => (isNewMonth(row) ? 'is-new' : ''),
              columns: [
                { title: 'الشهر القادم', cell: 'date month', value: ({ monthKey }) => ltr(monthKey) },
                { title: 'التاريخ', cell: 'date', value: ({ date }) => ltr(date) },
                { title: 'المصروف / العقد', cell: 'name', value: ({ description }) => party(description) },
                { title: 'القيمة المتوقعة', cell: 'amount sum', value: ({ amount }) => money(amount) },
                {
                  title: 'خصم 41 المتوقع',
                  cell: 'amount',
                  value: ({ whtAmount }) => (whtAmount > 0 ? money(whtAmount) : '—'),
                },
              ],
            })
          : html`<p class="cx-hint">لا توجد مصروفات متكررة مجدولة للمستقبل — أضف عقداً شهرياً أو سنوياً لتظهر توقعات التدفق النقدي تلقائياً.</p>`
      }</div></section>
    </div>`;
  });
