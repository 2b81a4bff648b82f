import { repeat } from 'lit-html/directives/repeat.js';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import { quarterLabel } from '../../../tax-engine/periods';
import { entriesOf, without } from '../../entries';
import type { PayrollFigures } from '../../figures/payroll';
import { changeButton } from '../parts/change-button';
import { EARLIEST_MONTH } from '../parts/entry-fields';
import { exportButton } from '../parts/export-button';
import { figures } from '../parts/figures';
import { intro } from '../parts/intro';
import { figure, money } from '../parts/money';
import { item } from '../parts/rows';
import type { CreateTab, Work } from '../work';
import { employeeForm } from './employee-form';
import './payroll.css';

/** What the employees cost, what they get, and the tax and insurance between the two. */
export const payroll: CreateTab = (work) => {
  const form = employeeForm(work);
  const sheet = (id: string, text: string, kind: 'xlsx' | 'csv', name?: string) =>
    exportButton({ id, text, kind: name, file: () => work.books.ask('payrollFile', kind) });

  return () =>
    work.paintWith(
      'payroll',
      null,
      (summary) => html`
        ${intro(
          'المرتبات والتأمينات الاجتماعية وكسب العمل (2026)',
          'شرائح قانون 7/2024 (إعفاء 60,000 ج.م) · تأمينات قانون 148/2019 (2,700–16,700 ج.م · 11% موظف / 18.75% شركة)',
          html`${sheet('acc-payroll-export-xlsx', 'شيت نموذج 4/6', 'xlsx', '.xlsx')}
            ${sheet('acc-payroll-export', 'تصدير CSV', 'csv')}
            ${form.button()}`,
        )}
        ${form.form()}
        ${totals(summary)}
        <section class="card"><div id="acc-emp-list" class="acc-rows acc-staff">${
          summary.rows.length
            ? repeat(
                summary.rows,
                ({ id }) => id,
                (row) => employeeRow(work, row),
              )
            : html`<p class="cx-hint">اضغط «+ إضافة موظف» لحساب التأمينات وضريبة كسب العمل وتصدير شيت نموذج 4/6 تلقائياً.</p>`
        }</div></section>`,
    );
};

function totals(summary: PayrollFigures): TemplateResult {
  return figures('acc-payroll-summary', [
    {
      label: 'المرتبات الشهرية',
      value: money(summary.totalGrossMonthly),
      note: `الموظفون المسجلون: ${summary.rows.length}`,
    },
    {
      label: 'تأمينات (موظف + شركة)',
      value: money(summary.totalInsuranceMonthly),
      note: html`حصة الشركة: ${figure(summary.totalEmployerInsuranceMonthly)}`,
    },
    {
      label: 'كسب عمل شهري',
      value: money(summary.totalSalaryTaxMonthly),
      note: 'حسب شرائح قانون 7/2024',
    },
    {
      label: html`نموذج 4 · ${quarterLabel(summary.quarter)}`,
      value: money(summary.form4Tax),
      note: html`نموذج 6 لسنة ${summary.year}: ${money(summary.form6Tax)}`,
    },
  ]);
}

function employeeRow(work: Work, row: PayrollFigures['rows'][number]): TemplateResult {
  const { id, name, nationalId } = row;
  const parts = {
    إجمالي: figure(row.grossMonthly),
    'تأمين موظف': figure(row.employeeInsuranceMonthly),
    'تأمين شركة': figure(row.employerInsuranceMonthly),
    'كسب عمل': figure(row.salaryTaxMonthly),
    'من شهر': firstMonthField(work, row),
  };
  return item({
    title: html`<span dir="auto">${name}</span>${nationalId ? html` <span class="acc-nid">· ${ltr(nationalId)}</span>` : nothing}`,
    note: Object.entries(parts).map(
      ([part, value], index) => html`${index ? html`<i> · </i>` : nothing}<span>${part} ${value}</span>`,
    ),
    amount: html`صافي ${money(row.netMonthly)}`,
    button: changeButton({
      text: 'حذف',
      of: name,
      change: () => work.change('employees', (stored) => without(stored, id!), 'حذف موظف من كشف المرتبات'),
    }),
  });
}

/** Stored when it is left: while it is typed, it names other months or none. */
function firstMonthField(
  work: Work,
  { id, name, firstMonth }: PayrollFigures['rows'][number],
): TemplateResult {
  const store = async ({ currentTarget }: Event) => {
    const { value, validity } = currentTarget as HTMLInputElement;
    if (!validity.valid || value === firstMonth) return;
    const isStored = await work.change(
      'employees',
      (stored) =>
        entriesOf(stored).map((entry) => (entry.id === id ? { ...entry, firstMonth: value } : entry)),
      'تعديل أول شهر عمل لموظف',
    );
    if (!isStored) announce(NOT_STORED, 'bad');
  };
  return html`<input
    type="month"
    min=${EARLIEST_MONTH}
    max="2099-12"
    aria-label="أول شهر عمل: ${name}"
    .value=${firstMonth}
    @blur=${store}
  />`;
}
