import { repeat } from 'lit-html/directives/repeat.js';
import { counted, PAYMENTS } from '../../../shared/arabic-count';
import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type {
  ExpenseDefinition,
  ExpenseMonthOverride,
  ExpenseRecord,
} from '../../../tax-engine/expenses/expense-definition';
import { dayInMonth } from '../../../tax-engine/periods';
import { entriesOf, without } from '../../entries';
import type { ListedPayment } from '../../figures/expenses';
import { changeButton } from '../parts/change-button';
import { countedTwice } from '../parts/counted-twice';
import { withKeys } from '../parts/keys';
import { longList } from '../parts/long-list';
import { markPayment } from '../parts/mark-payment';
import { figure, money } from '../parts/money';
import { monthField } from '../parts/month-field';
import { item } from '../parts/rows';
import { party, table } from '../parts/table';
import type { Work } from '../work';
import { expenseForm } from './expense-form';
import { CATEGORIES } from './names';

const FREQUENCIES: Record<ExpenseDefinition['frequency'], string> = {
  once: 'مرة واحدة',
  weekly: 'أسبوعي',
  monthly: 'شهري',
  quarterly: 'ربع سنوي',
  semiannual: 'نصف سنوي',
  annual: 'سنوي',
};

/** The rules of what the company pays, and the payments that they make of the period. */
export function recurring(work: Work) {
  const form = expenseForm(work);
  const list = longList(work.repaint);
  const twice = countedTwice(work);
  return () =>
    work.paintWith('expenses', work.periods.period, ({ label, total, count, payments, rules, invoiced }) => {
      const period = withKeys(label);
      return html`<div id="acc-esub-recurring" class="acc-panel">
        <div class="acc-answer">
          <p id="acc-exp-period-summary">مصروفات الفترة المختارة (${period}): <strong>${money(total)}</strong> (الدفعات المحسوبة: ${count})</p>
          ${form.button()}
        </div>
        ${form.form()}
        ${twice({ of: label, payments: invoiced })}
        <section class="card">
          ${cardHead({
            title: 'قواعد وعقود المصروفات المسجلة',
            note: rules.some(mayEnd)
              ? 'العقد اللي خلص اكتب له آخر شهر بدل ما تحذفه، عشان دفعاته تفضل محسوبة في سنتها.'
              : '',
          })}
          <div id="acc-exp-list" class="acc-rows acc-pairs-of-rows">${
            rules.length
              ? repeat(
                  rules,
                  ({ id }) => id,
                  (rule) => ruleRow(work, rule),
                )
              : html`<p class="cx-hint">لا توجد مصروفات أو عقود دورية مسجلة بعد — اضغط «+ إضافة مصروف / عقد دوري» أعلاه لتسجيل الإيجار والاشتراكات والالتزامات الشهرية والسنوية.</p>`
          }</div>
        </section>
        <section class="card">
          ${cardHead({ title: 'دفعات المصروفات المحسوبة للفترة المختارة (التحكم بالسداد والتخطي)' })}
          <div id="acc-exp-occurrences-wrap">${
            payments.length
              ? list(label, payments, (part) => paymentTable(work, part))
              : html`<p class="cx-hint">لا توجد دفعات مصروفات مستحقة داخل الفترة المختارة (${period}).</p>`
          }</div>
        </section>
      </div>`;
    });
}

function ruleRow(work: Work, rule: ExpenseDefinition): TemplateResult {
  const { id, category, description, amount } = rule;
  return item({
    title: html`${CATEGORIES[category] ?? 'مصروف'} — <span dir="auto">${description}</span>`,
    note: html`${termsOf(rule).map((term, index) => html`${index ? ' · ' : nothing}<span>${withKeys(term)}</span>`)}${
      mayEnd(rule) ? html`<br /><span>لحد شهر ${lastMonthField(work, rule)}</span>` : nothing
    }`,
    amount: money(amount),
    button: changeButton({
      text: 'حذف',
      of: description,
      change: () => work.change('expenses', (stored) => without(stored, id), 'حذف مصروف/عقد'),
    }),
  });
}

/** Whether its owner says when it ends, rather than how often it is paid. */
function mayEnd({ frequency, endMode }: ExpenseDefinition): boolean {
  return frequency !== 'once' && endMode !== 'occurrences';
}

/** What was paid until then still counts. */
function lastMonthField(work: Work, { id, description, startDate, endMode, endDate }: ExpenseDefinition) {
  return monthField({
    label: `آخر شهر في العقد: ${description}`,
    value: endMode === 'endDate' ? endDate.slice(0, 7) : '',
    min: startDate.slice(0, 7),
    store(month) {
      const end: ExpenseRecord = month
        ? { endMode: 'endDate', endDate: dayInMonth(month, 31) }
        : { endMode: 'ongoing', endDate: '' };
      return work.change(
        'expenses',
        (stored) =>
          entriesOf(stored).map((expense) => (expense.id === id ? { ...expense, ...end } : expense)),
        'تعديل نهاية عقد',
      );
    },
  });
}

function termsOf(rule: ExpenseDefinition): string[] {
  const { frequency, startDate, annualEscalationPct: escalation, recognitionMode, whtRate } = rule;
  return [
    FREQUENCIES[frequency],
    `بداية ${startDate}`,
    endOf(rule),
    escalation > 0 ? `زيادة ${escalation}%/سنة` : '',
    recognitionMode === 'accrual' && frequency !== 'once' ? 'توزيع شهري (استحقاق)' : '',
    whtRate > 0 ? `خصم 41: ${whtRate}%` : '',
  ].filter(Boolean);
}

function endOf({ endMode, endDate, occurrences, frequency }: ExpenseDefinition): string {
  if (frequency === 'once') return endMode === 'endDate' && endDate ? `حتى ${endDate}` : '';
  return endMode === 'occurrences' ? counted(occurrences, PAYMENTS) : '';
}

function paymentTable(work: Work, payments: readonly ListedPayment[]): TemplateResult {
  return table<ListedPayment>({
    entries: payments,
    keyOf: ({ occurrenceKey }) => occurrenceKey,
    rowClass: ({ isSkipped }) => (isSkipped ? 'acc-row-nonvalid' : ''),
    columns: [
      { title: 'التاريخ', cell: 'date', value: ({ date }) => ltr(date) },
      { title: 'الوصف', cell: 'name', value: ({ description }) => party(description) },
      { title: 'التصنيف', cell: 'kind', value: ({ category }) => CATEGORIES[category] ?? category },
      { title: 'المبلغ', cell: 'amount sum', value: ({ amount }) => figure(amount) },
      {
        title: 'خصم 41',
        cell: 'amount',
        value: ({ whtAmount }) => (whtAmount > 0 ? figure(whtAmount) : '—'),
      },
      { title: 'الحالة', cell: 'state', value: stateOf },
      { title: 'تحكم', cell: 'acts', value: (payment) => actionsOf(work, payment) },
    ],
  });
}

function stateOf({ isSkipped, paid, isFuture }: ListedPayment): TemplateResult {
  if (isSkipped) return pill('متخطّى، ومش محسوب', 'muted');
  if (paid) return pill('مدفوع ✓', 'ok');
  return isFuture ? pill('مجدول مستقبلاً', 'ready') : pill('مستحق', 'wait');
}

function actionsOf(work: Work, payment: ListedPayment): TemplateResult {
  const { description, date, isSkipped, paid, isFuture } = payment;
  const of = `${description} ${date}`;
  const mark = (marks: ExpenseMonthOverride, reason: string) => () =>
    markPayment(work, payment, marks, reason);
  const settle = changeButton({
    text: paid ? 'إلغاء الدفع' : 'تعليم كمدفوع ✓',
    of,
    isDue: !paid && !isFuture,
    change: mark({ paid: !paid }, 'تحديث سداد مصروف'),
  });
  // One button for both ways: whoever pressed it by keyboard can press it again.
  return html`${isSkipped ? nothing : settle}${changeButton({
    text: isSkipped ? 'إلغاء التخطي' : 'تخطي الشهر',
    of,
    change: mark({ skipped: !isSkipped }, isSkipped ? 'إلغاء تخطي دفعة مصروف' : 'تخطي دفعة مصروف'),
  })}`;
}
