import { ltr } from '../../../shared/view/ltr';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { Form41Figures } from '../../figures/form41';
import { countedTwice } from '../parts/counted-twice';
import { exportButton } from '../parts/export-button';
import { figures } from '../parts/figures';
import { filingBar } from '../parts/filing-bar';
import { intro } from '../parts/intro';
import { longList } from '../parts/long-list';
import { money } from '../parts/money';
import { quarterField } from '../parts/quarter-field';
import type { CreateTab } from '../work';
import { withholdingForm } from './entry-form';
import { entryTable } from './entry-table';
import { sheetCheck } from './sheet-check';
import './wht41.css';

/** The quarterly return of the taxes that the company withheld from others. */
export const wht41: CreateTab = (work) => {
  const form = withholdingForm(work);
  const list = longList(work.repaint);
  const twice = countedTwice(work);
  const sheet = (id: string, kind: 'xlsx' | 'csv', name: string) =>
    exportButton({
      id,
      text: 'شيت الرفع',
      kind: name,
      file: () => work.books.ask('form41File', { quarter: work.periods.whtQuarter, kind }),
    });

  return () => {
    const quarter = work.periods.whtQuarter;
    return work.paintWith(
      'form41',
      quarter,
      (report) => html`
        ${intro(
          'إقرار الخصم تحت حساب الضريبة (نموذج 41 — تفاعلي)',
          'يجمع تلقائياً فواتير T4 + المصروفات المتكررة + المعاملات اليدوية بأكواد طبيعة التعامل الرسمية (1–15) وقاعدة الـ 300 ج.م',
          html`${quarterField(work, { id: 'acc-wht-quarter', label: 'الربع السنوي', unit: 'whtq', chosen: quarter })}
            ${sheet('acc-wht-export-xlsx', 'xlsx', '.xlsx')}
            ${sheet('acc-wht-export', 'csv', 'CSV UTF-8')}
            ${form.button()}`,
        )}
        ${form.form()}
        ${twice({ of: quarter, payments: report.invoiced })}
        <div class="acc-close">
          ${sheetCheck(report)}
          <section class="card">${filingBar(work, 'acc-wht-filing-bar', 'wht41', quarter, {
            amountDue: report.totalWht,
            isAsked: isAsked(report),
          })}</section>
        </div>
        <div id="acc-wht41-body">${totals(report)}<section class="card">${
          report.entries.length
            ? list(quarter, report.entries, (entries) => entryTable(work, entries))
            : html`<p class="cx-hint">لا توجد معاملات خصم تحت حساب الضريبة في الربع ${ltr(quarter)} — اضغط «+ إضافة معاملة لنموذج 41» أعلاه لإضافة أي تعامل يدوياً.</p>`
        }</section></div>`,
    );
  };
};

const isAsked = ({ invoiced }: Form41Figures) => invoiced.some(({ isOpen }) => isOpen);

function totals({ quarterKey, counted, totalBase, totalWht, totalsByRate }: Form41Figures): TemplateResult {
  const { 1: supplies, 3: services, 5: professions, other } = totalsByRate;
  return figures('acc-wht-figures', [
    { label: 'إجمالي وعاء الخصم', value: money(totalBase), note: `المعاملات النشطة: ${counted}` },
    { label: 'إجمالي الضريبة للتوريد', value: money(totalWht), note: html`الربع ${ltr(quarterKey)}` },
    {
      label: 'شريحة 1% (توريدات)',
      value: money(supplies),
      note: html`شريحة 3% (خدمات): ${money(services)}`,
    },
    {
      label: 'شريحة 5% (مهن حرة / إيجار)',
      value: money(professions),
      note: other > 0 ? html`نسب أخرى: ${money(other)}` : 'حسب قانون 91/2005',
    },
  ]);
}
