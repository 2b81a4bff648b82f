import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { pill, type Tone } from '../../../shared/view/pill';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { Overview } from '../../figures/overview';
import { withKeys } from '../parts/keys';
import { money } from '../parts/money';
import { openReturnText } from '../parts/open-return';
import { openTaxNote } from '../parts/open-tax';
import { row } from '../parts/rows';
import type { Work } from '../work';

const STATES: Record<'filed' | 'overdue', [text: string, tone: Tone]> = {
  filed: ['تم التقديم ✓', 'ok'],
  overdue: ['متأخر', 'bad'],
};

/** The year's latest returns; each leads to the tab that holds it. */
export function returnsCard(work: Work, { returns }: Overview): TemplateResult {
  return html`<section class="card">
    ${cardHead({
      title: 'مفكرة الإقرارات التلقائية',
      note: 'تُحسب أوتوماتيكياً من الفواتير والمصروفات والإهلاكات — افتح أي إقرار للتصدير أو تأكيد التقديم',
    })}
    <div id="acc-overview-filings" class="acc-rows">${returns.map(
      ({ id, tab, title, periodKey, dueDate, amountDue, creditCarry, withOpenTax, status }) =>
        row({
          title: withKeys(title),
          note: html`الموعد: ${ltr(dueDate)} · المستحق: ${money(amountDue)}${
            creditCarry > 0 ? html` · رصيد دائن: ${money(creditCarry)}` : ''
          }${openTaxNote(withOpenTax)}`,
          state: status === 'ready' ? pill(openReturnText(periodKey), 'ready') : pill(...STATES[status]),
          open: work.hasTab(tab)
            ? () => {
                work.choosePeriod(id);
                work.openTab(tab);
              }
            : undefined,
        }),
    )}</div>
  </section>`;
}
