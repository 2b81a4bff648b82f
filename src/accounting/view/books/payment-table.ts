import { ltr } from '../../../shared/view/ltr';
import { html, type TemplateResult } from '../../../shared/view/render';
import { without } from '../../entries';
import type { NamedPayment } from '../../figures/parties';
import { changeButton } from '../parts/change-button';
import { figure } from '../parts/money';
import { party, table } from '../parts/table';
import type { Work } from '../work';

/** The latest payments recorded by hand. */
export function paymentTable(work: Work, payments: readonly NamedPayment[]): TemplateResult {
  return table<NamedPayment>({
    entries: payments,
    keyOf: ({ id }) => id,
    columns: [
      { title: 'التاريخ', cell: 'date', value: ({ date }) => (date ? ltr(date) : '—') },
      {
        title: 'النوع',
        cell: 'kind',
        value: ({ side }) =>
          side === 'supplier'
            ? html`<span class="acc-badge acc-badge-purch">سداد لمورد</span>`
            : html`<span class="acc-badge acc-badge-sale">تحصيل عميل</span>`,
      },
      { title: 'العميل / المورد', cell: 'name', value: ({ name }) => party(name || '—') },
      { title: 'المبلغ (ج.م)', cell: 'amount sum', value: ({ amount }) => figure(amount) },
      {
        title: 'المرجع',
        cell: 'text',
        value: ({ note }) => (note ? html`<span dir="auto">${note}</span>` : '—'),
      },
      {
        title: 'إجراء',
        cell: 'acts',
        value: ({ id, name, date }) =>
          changeButton({
            ...{ text: 'حذف', of: `${name} ${date}` },
            change: () => work.change('payments', (stored) => without(stored, id), 'حذف حركة تحصيل/سداد'),
          }),
      },
    ],
  });
}
