import { repeat } from 'lit-html/directives/repeat.js';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { without } from '../../entries';
import type { PayrollFigures } from '../../figures/payroll';
import { changeButton } from '../parts/change-button';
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
          'المرتبات والتأمينات الاجتماعية وكسب العمل (2025/2026)',
          'شرائح قانون 7/2024 (إعفاء 60,000 جم) · تأمينات قانون 148/2019 (2,700–16,700 جم · 11% موظف / 18.75% شركة)',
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
      note: `${summary.rows.length} موظف مسجل`,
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
      label: 'نموذج 4 ربع سنوي',
      value: money(summary.form4QuarterlyTax),
      note: html`نموذج 6 السنوي: ${money(summary.form6AnnualTax)}`,
    },
  ]);
}

function employeeRow(work: Work, row: PayrollFigures['rows'][number]): TemplateResult {
  const { id, name, nationalId } = row;
  const parts = {
    إجمالي: row.grossMonthly,
    'تأمين موظف': row.employeeInsuranceMonthly,
    'تأمين شركة': row.employerInsuranceMonthly,
    'كسب عمل': row.salaryTaxMonthly,
  };
  return item({
    title: html`<span dir="auto">${name}</span>${nationalId ? html` <span class="acc-nid">· ${ltr(nationalId)}</span>` : nothing}`,
    note: Object.entries(parts).map(
      ([part, amount], index) =>
        html`${index ? html`<i> · </i>` : nothing}<span>${part} ${figure(amount)}</span>`,
    ),
    amount: html`صافي ${money(row.netMonthly)}`,
    button: changeButton({
      text: 'حذف',
      of: name,
      change: () => work.change('employees', (stored) => without(stored, id!), 'حذف موظف من كشف المرتبات'),
    }),
  });
}
