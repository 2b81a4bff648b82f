import { ltr } from '../../../shared/view/ltr';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { PartySide } from '../../../tax-engine/books/party-statements';
import { isOpen, type Party, type PartyFigures } from '../../figures/parties';
import { filters, showAllOf } from '../ledger/filters';
import { figure } from '../parts/money';
import { partShown } from '../parts/part-shown';
import { party, table } from '../parts/table';
import type { Work } from '../work';

const NOBODY = {
  customer: 'لا توجد معاملات عملاء مطابقة للتصفية أو الفترة المختارة.',
  supplier: 'لا توجد معاملات موردين مطابقة للتصفية أو الفترة المختارة.',
};

/** The customers or the suppliers; each leads to its documents. */
export function statementTable(work: Work, found: PartyFigures, side: PartySide): TemplateResult {
  const { rows, count } = side === 'customer' ? found.customers : found.suppliers;
  if (!rows.length) return html`<p class="cx-hint">${NOBODY[side]}</p>`;
  const parties = table<Party>({
    entries: rows,
    keyOf: ({ partyKey }) => partyKey,
    open: (entry) => showDocuments(work, entry, found.isCumulative),
    hint: ({ name }) => `اضغط لعرض فواتير ${name} في دفتر الفواتير`,
    columns: [
      { title: 'الاسم', cell: 'name', value: ({ name }) => party(name) },
      { title: 'الرقم الضريبي', cell: 'id', value: ({ rin }) => (rin ? ltr(rin) : '—') },
      { title: 'المستندات', cell: 'count', value: ({ count }) => count },
      { title: 'الفواتير', cell: 'amount', value: ({ totalBilled }) => figure(totalBilled) },
      { title: 'المحصّل / المسدد', cell: 'amount', value: ({ totalPaid }) => figure(totalPaid) },
      {
        title: 'الرصيد المفتوح',
        cell: 'amount sum',
        value: (entry) =>
          isOpen(entry)
            ? html`<span class="is-neg">${figure(entry.balance)}</span>`
            : html`<span class="is-pos">مسدد ✓</span>`,
      },
      { title: 'آخر حركة', cell: 'date', value: ({ lastDate }) => (lastDate ? ltr(lastDate) : '—') },
    ],
  });
  return html`${parties}${partShown(rows.length, count)}`;
}

/** Every document that the row counted has to be among those that the ledger then shows. */
function showDocuments(work: Work, { rin, name, side }: Party, isCumulative: boolean): void {
  const direction = side === 'supplier' ? 'purchase' : 'sale';
  showAllOf('all');
  Object.assign(filters, { direction, q: rin || name });
  if (isCumulative) work.choosePeriod('all');
  work.openTab('ledger');
}
