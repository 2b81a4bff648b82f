import { choicesOf } from '../../../shared/choice';
import { cardHead } from '../../../shared/view/card';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { selectInput, typed } from '../../../shared/view/typed-field';
import type { PartyFigures, PartyFilter } from '../../figures/parties';
import { choice } from '../parts/choice';
import { figures } from '../parts/figures';
import { withKeys } from '../parts/keys';
import { figure, money } from '../parts/money';
import { partShown } from '../parts/part-shown';
import { WAITING, type Work } from '../work';
import { paymentForm } from './payment-form';
import { paymentTable } from './payment-table';
import { statementTable } from './statement-table';

const SCOPES = { period: 'الفترة المختارة', all: 'كل السنوات (تراكمي)' };
const SIDES = { all: 'الكل', customer: 'العملاء', supplier: 'الموردون' };
const BALANCES = choicesOf([
  ['all', 'كل الأرصدة'],
  ['open', 'أرصدة مفتوحة فقط'],
  ['settled', 'مسددة بالكامل'],
]);

/** What customers owe and suppliers are owed, and the payments between them. */
export function parties(work: Work) {
  const filter: PartyFilter = { scope: 'period', side: 'all', balance: 'all', q: '' };
  const set = (changes: Partial<PartyFilter>) => {
    Object.assign(filter, changes);
    work.repaint();
  };
  const payment = paymentForm(work);

  const filters = () => html`<div class="acc-answer acc-filters">
    ${choice({
      ...{ id: 'acc-books-scope', label: 'نطاق كشوف الحساب', data: 'bscope', options: SCOPES },
      chosen: filter.scope,
      choose: (scope) => set({ scope }),
    })}${choice({
      ...{ id: 'acc-books-side-filter', label: 'تصفية الأطراف', data: 'bside', options: SIDES },
      chosen: filter.side,
      choose: (side) => set({ side }),
    })}
    <input
      type="search"
      id="acc-books-search"
      aria-label="بحث في العملاء والموردين"
      placeholder="ابحث باسم العميل أو المورد أو الرقم الضريبي…"
      .value=${filter.q}
      @input=${typed((q) => set({ q }))}
    />
    ${selectInput(
      'acc-books-bal-filter',
      BALANCES,
      filter.balance,
      (balance) => set({ balance: balance as PartyFilter['balance'] }),
      'تصفية الرصيد',
    )}
    ${payment.button()}
  </div>`;

  return () =>
    work.paintWith('parties', { ...filter, period: work.periods.period }, (found) => {
      const form = payment.form();
      if (form === WAITING) return form;
      return html`<div id="acc-bsub-parties" class="acc-panel">
        ${filters()}${form}${keyFigures(found)}${scopeLine(found)}
        ${
          filter.side === 'supplier'
            ? nothing
            : html`<section id="acc-customers-section" class="card">
              ${cardHead({ title: 'كشف حساب العملاء (الذمم المدينة)' })}
              <div id="acc-customers-table">${statementTable(work, found, 'customer')}</div>
            </section>`
        }${
          filter.side === 'customer'
            ? nothing
            : html`<section id="acc-suppliers-section" class="card">
              ${cardHead({ title: 'كشف حساب الموردين (الذمم الدائنة)' })}
              <div id="acc-suppliers-table">${statementTable(work, found, 'supplier')}</div>
            </section>`
        }${
          found.payments.length
            ? html`<section id="acc-payments-history-section" class="card">
              ${cardHead({ title: 'سجل التحصيلات والمدفوعات المسجلة' })}
              <div id="acc-payments-history-wrap">${paymentTable(work, found.payments)}${partShown(found.payments.length, found.paymentsFound)}</div>
            </section>`
            : nothing
        }
      </div>`;
    });
}

function keyFigures({ customers, suppliers, label, isCumulative }: PartyFigures): TemplateResult {
  const scope = isCumulative ? 'كل السنوات' : withKeys(label);
  return figures('acc-parties-kpis', [
    {
      label: 'إجمالي الذمم المدينة (على العملاء)',
      value: money(customers.owed),
      note: html`العملاء: ${customers.count} · ${scope}`,
    },
    {
      label: 'إجمالي الذمم الدائنة (للموردين)',
      value: money(suppliers.owed),
      note: html`الموردون: ${suppliers.count} · ${scope}`,
    },
    {
      label: 'إجمالي مبيعات العملاء المعروضين',
      value: money(customers.billed),
      note: html`محصّل: ${figure(customers.paid)}`,
    },
    {
      label: 'إجمالي مشتريات الموردين المعروضين',
      value: money(suppliers.billed),
      note: html`مسدد: ${figure(suppliers.paid)}`,
    },
  ]);
}

function scopeLine({ customers, suppliers, label, isCumulative }: PartyFigures): TemplateResult {
  const scope = isCumulative ? 'كل السنوات (رصيد تراكمي)' : html`الفترة المختارة: ${withKeys(label)}`;
  return html`<p id="acc-books-period-meta" class="note">${scope} · العملاء: ${customers.count} · الموردون: ${suppliers.count} — اضغط على أي طرف لعرض فواتيره في دفتر الفواتير</p>`;
}
