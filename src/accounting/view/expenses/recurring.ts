import { repeat } from 'lit-html/directives/repeat.js';
import { counted, PAYMENTS } from '../../../shared/arabic-count';
import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type {
  ExpenseDefinition,
  ExpenseMonthOverride,
} from '../../../tax-engine/expenses/expense-definition';
import { without } from '../../entries';
import type { ListedPayment } from '../../figures/expenses';
import { changeButton } from '../parts/change-button';
import { countedTwice } from '../parts/counted-twice';
import { withKeys } from '../parts/keys';
import { longList } from '../parts/long-list';
import { markPayment } from '../parts/mark-payment';
import { figure, money } from '../parts/money';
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
          ${cardHead({ title: 'قواعد وعقود المصروفات المسجلة' })}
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
    note: termsOf(rule).map((term, index) => html`${index ? ' · ' : nothing}<span>${withKeys(term)}</span>`),
    amount: money(amount),
    button: changeButton({
      text: 'حذف',
      of: description,
      change: () => work.change('expenses', (stored) => without(stored, id), 'حذف مصروف/عقد'),
    }),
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
  if (endMode === 'endDate' && endDate) return `حتى ${endDate}`;
  if (frequency === 'once') return '';
  return endMode === 'occurrences' ? counted(occurrences, PAYMENTS) : 'مستمر';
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
  if (isSkipped)
    return changeButton({
      text: 'إلغاء التخطي',
      of,
      change: mark({ skipped: false }, 'إلغاء تخطي دفعة مصروف'),
    });
  return html`${changeButton({
    text: paid ? 'إلغاء الدفع' : 'تعليم كمدفوع ✓',
    of,
    isDue: !paid && !isFuture,
    change: mark({ paid: !paid }, 'تحديث سداد مصروف'),
  })}${changeButton({ text: 'تخطي الشهر', of, change: mark({ skipped: true }, 'تخطي دفعة مصروف') })}`;
}
