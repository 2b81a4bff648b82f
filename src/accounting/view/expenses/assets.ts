import { ltr } from '../../../shared/view/ltr';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { DepreciationRow, DepreciationSchedule } from '../../../tax-engine/depreciation';
import { without } from '../../entries';
import { changeButton } from '../parts/change-button';
import { figure } from '../parts/money';
import { party, table } from '../parts/table';
import { WAITING, type Work } from '../work';
import { assetForm } from './asset-form';

/** What the company owns, and what it may write off of it in the period's year. */
export function assets(work: Work) {
  const form = assetForm(work);
  return () =>
    work.paintWith('assets', work.periods.period, (schedule) => {
      const fields = form.form();
      if (fields === WAITING) return WAITING;
      return html`<div id="acc-esub-assets" class="acc-panel">
        <div class="acc-answer">
          <p>معدلات الإهلاك الضريبي القانونية (قانون 91 لسنة 2005 — مادتان 25 و27)</p>
          ${form.button()}
        </div>
        ${fields}
        <section class="card"><div id="acc-assets-table">${
          schedule.rows.length
            ? assetTable(work, schedule)
            : html`<p class="cx-hint">لا توجد أصول ثابتة مسجلة بعد — اضغط «+ إضافة أصل ثابت» لحساب الإهلاك الضريبي تلقائياً (قانون 91/2005) وإدراجه في الإقرار السنوي وميزان المراجعة.</p>`
        }</div></section>
      </div>`;
    });
}

function assetTable(work: Work, schedule: DepreciationSchedule): TemplateResult {
  const { year, rows } = schedule;
  const ofYear = `إهلاك ${year}`;
  return table<DepreciationRow>({
    entries: rows,
    keyOf: ({ id }) => id,
    columns: [
      { title: 'الأصل', cell: 'name', value: ({ name }) => party(name) },
      { title: 'الفئة القانونية', cell: 'text', value: ({ categoryLabel }) => categoryLabel },
      { title: 'تاريخ الشراء', cell: 'date', value: ({ purchaseDate }) => ltr(purchaseDate) },
      { title: 'التكلفة', cell: 'amount', value: ({ cost }) => figure(cost) },
      {
        title: 'إهلاك معجّل 30%',
        cell: 'amount',
        value: ({ acceleratedAmount }) => (acceleratedAmount > 0 ? figure(acceleratedAmount) : '—'),
      },
      { title: ofYear, cell: 'amount', value: ({ yearDepreciation }) => figure(yearDepreciation) },
      {
        title: 'القيمة الدفترية',
        cell: 'amount sum',
        value: ({ endingBookValue }) => figure(endingBookValue),
      },
      {
        title: '',
        cell: 'acts',
        value: ({ id, name }) =>
          changeButton({
            text: 'حذف',
            of: name,
            change: () => work.change('assets', (stored) => without(stored, id), 'حذف أصل ثابت'),
          }),
      },
    ],
    foot: html`<tr class="acc-total-row">
      <td class="name" data-label="الأصل">الإجمالي لسنة ${year}</td>
      <td class="nil"></td>
      <td class="nil"></td>
      <td class="amount" data-label="التكلفة">${figure(schedule.totalCost)}</td>
      <td class="amount" data-label="إهلاك معجّل 30%">${figure(schedule.totalAccelerated)}</td>
      <td class="amount" data-label=${ofYear}>${figure(schedule.totalYearDepreciation)}</td>
      <td class="amount sum" data-label="القيمة الدفترية">${figure(schedule.totalEndingBookValue)}</td>
      <td class="nil"></td>
    </tr>`,
  });
}
