import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { filedToday, filingOf, notFiled } from '../../../tax-engine/filings/filing-records';
import type { FilingsTrackerItem } from '../../../tax-engine/filings/filings-tracker';
import { changeButton } from '../parts/change-button';
import { withKeys } from '../parts/keys';
import { figure } from '../parts/money';
import { openReturnText } from '../parts/open-return';
import { table } from '../parts/table';
import type { Work } from '../work';

/** Every return that the year asks for, and whether it was filed. */
export function returnsOfYear(work: Work, returns: readonly FilingsTrackerItem[]): TemplateResult {
  return html`<section class="card">
    ${cardHead({
      title: 'سجل إقرارات السنة التلقائي (نموذج 10 + نموذج 41 + الإقرار السنوي)',
      note: 'تُحسب كل التزامات السنة تلقائياً — اضغط «تأكيد التقديم» لتسجيل رقم الإيصال وتاريخ السداد',
    })}
    <div id="acc-filings-tracker-table">${returns.length ? returnTable(work, returns) : html`<p class="cx-hint">لا توجد إقرارات مطلوبة عن هذه السنة: لم تكن الشركة مسجلة فيها على بوابة ساب.</p>`}</div>
  </section>`;
}

function returnTable(work: Work, returns: readonly FilingsTrackerItem[]): TemplateResult {
  return table<FilingsTrackerItem>({
    entries: returns,
    keyOf: ({ id }) => id,
    columns: [
      { title: 'الإقرار', cell: 'own', value: ({ title }) => withKeys(title) },
      { title: 'تاريخ الاستحقاق', cell: 'date', value: ({ dueDate }) => ltr(dueDate) },
      { title: 'المستندات', cell: 'count', value: ({ docsCount }) => docsCount },
      { title: 'الضريبة المستحقة', cell: 'amount sum', value: ({ amountDue }) => figure(amountDue) },
      {
        title: 'رصيد دائن مرحّل',
        cell: 'amount',
        value: ({ creditCarry }) => (creditCarry > 0 ? figure(creditCarry) : '—'),
      },
      { title: 'الحالة', cell: 'state', value: stateOf },
      { title: 'إجراء', cell: 'acts', value: (item) => markButton(work, item) },
    ],
  });
}

function stateOf({ status, receiptNo, periodKey }: FilingsTrackerItem): TemplateResult {
  if (status === 'filed')
    return html`<span class="pill" data-tone="ok"><span>تم التقديم ✓${receiptNo ? html` ${ltr(`#${receiptNo}`)}` : ''}</span></span>`;
  return status === 'overdue'
    ? html`<span class="pill" data-tone="wait">متأخر</span>`
    : html`<span class="pill" data-tone="ready">${openReturnText(periodKey)}</span>`;
}

function markButton(work: Work, { id, title, status }: FilingsTrackerItem) {
  const isFiled = status === 'filed';
  // Filed in another rhythm: there is no mark of its own to take back.
  if (isFiled && !filingOf(work.books.records.filings, id).filed) return nothing;
  return changeButton({
    text: isFiled ? 'إلغاء' : 'تأكيد التقديم ✓',
    of: title,
    isDue: status === 'overdue',
    change: () =>
      work.change(
        'filings',
        (filings) => ({ ...filings, [id]: isFiled ? notFiled() : filedToday() }),
        `تحديث حالة تقديم ${title}`,
      ),
  });
}
