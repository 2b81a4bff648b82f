import { repeat } from 'lit-html/directives/repeat.js';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { EmployeeRecord } from '../../../tax-engine/payroll';
import { monthLabel, quarterLabel } from '../../../tax-engine/periods';
import { insuranceTerms } from '../../../tax-engine/social-insurance';
import { entriesOf, without } from '../../entries';
import type { PayrollFigures } from '../../figures/payroll';
import { monthOnShow } from '../../period/periods';
import { changeButton } from '../parts/change-button';
import { exportButton } from '../parts/export-button';
import { figures } from '../parts/figures';
import { intro } from '../parts/intro';
import { figure, money } from '../parts/money';
import { monthField } from '../parts/month-field';
import { item } from '../parts/rows';
import type { CreateTab, Work } from '../work';
import { employeeForm } from './employee-form';
import { insuranceRule } from './insurance-texts';
import { raiseForm } from './raise-form';
import './payroll.css';

/** What the employees cost, what they get, and the tax and insurance between the two. */
export const payroll: CreateTab = (work) => {
  const month = () => monthOnShow(work.periods.period, work.books.outline);
  const terms = () => insuranceTerms(month());
  const form = employeeForm(work, terms);
  const raise = raiseForm(work);
  const sheet = (id: string, text: string, kind: 'xlsx' | 'csv', name?: string) =>
    exportButton({
      id,
      text,
      kind: name,
      file: () => work.books.ask('payrollFile', { month: month(), kind }),
    });

  return () => {
    const shown = month();
    return work.paintWith(
      'payroll',
      shown,
      (summary) => html`
        ${intro(
          `المرتبات والتأمينات الاجتماعية وكسب العمل (${shown.slice(0, 4)})`,
          `شرائح قانون 7/2024 (إعفاء 60,000 ج.م) · ${insuranceRule(terms())}`,
          html`${sheet('acc-payroll-export-xlsx', 'شيت نموذج 4/6', 'xlsx', '.xlsx')}
            ${sheet('acc-payroll-export', 'تصدير CSV', 'csv')}
            ${summary.rows.length ? raise.button() : nothing}
            ${form.button()}`,
        )}
        ${form.form()}${raise.form()}
        ${totals(summary, shown)}
        <section class="card">${summary.rows.length ? html`<p class="cx-hint">اللي ساب الشغل اكتب له آخر شهر بدل ما تحذفه، عشان مرتباته تفضل محسوبة في سنتها.</p>` : nothing}<div id="acc-emp-list" class="acc-rows acc-staff">${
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
};

function totals(summary: PayrollFigures, month: string): TemplateResult {
  return figures('acc-payroll-summary', [
    {
      label: 'المرتبات الشهرية',
      value: money(summary.totalGrossMonthly),
      note: `بيقبضوا في ${monthLabel(month)}: ${summary.count}`,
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

function employeeRow(work: Work, row: Row): TemplateResult {
  const { id, name, nationalId } = row;
  const parts = {
    إجمالي: figure(row.grossMonthly),
    'تأمين موظف': figure(row.employeeInsuranceMonthly),
    'تأمين شركة': figure(row.employerInsuranceMonthly),
    'كسب عمل': figure(row.salaryTaxMonthly),
    'من شهر': row.raiseOf ? ltr(row.firstMonth) : firstMonthField(work, row),
    'لحد شهر': row.raisedFrom ? ltr(row.lastMonth) : lastMonthField(work, row),
  };
  return item({
    title: html`<span dir="auto">${name}</span>${nationalId ? html` <span class="acc-nid"><i>· </i>${ltr(nationalId)}</span>` : nothing}`,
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

type Row = PayrollFigures['rows'][number];

function firstMonthField(work: Work, row: Row): TemplateResult {
  return monthField({
    label: `أول شهر عمل: ${row.name}`,
    value: row.firstMonth,
    max: row.lastMonth,
    store: changeMonths(work, (entry, firstMonth) =>
      entry.id === row.id ? { ...entry, firstMonth } : entry,
    ),
  });
}

/** He leaves with all that he was ever paid: taking a raise back doesn't bring him back. */
function lastMonthField(work: Work, row: Row): TemplateResult {
  const firstId = row.raiseOf || row.id;
  return monthField({
    label: `آخر شهر عمل: ${row.name}`,
    value: row.lastMonth,
    min: row.firstMonth,
    store: changeMonths(work, (entry, lastMonth) =>
      (entry.raiseOf || entry.id) === firstId ? { ...entry, lastMonth } : entry,
    ),
  });
}

const changeMonths =
  (work: Work, changed: (entry: EmployeeRecord, month: string) => EmployeeRecord) => (month: string) =>
    work.change(
      'employees',
      (stored) => entriesOf(stored).map((entry) => changed(entry, month)),
      'تعديل شهور عمل موظف',
    );
