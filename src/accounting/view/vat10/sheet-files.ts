import { live } from 'lit-html/directives/live.js';
import { asksForReturn } from '../../../core-taxation/position/liabilities';
import { draftSection } from '../../../core-taxation/view/draft-section';
import type { SapDateFormat } from '../../../exports/upload-sheets/dates';
import { choicesOf } from '../../../shared/choice';
import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, type TemplateResult } from '../../../shared/view/render';
import { selectField } from '../../../shared/view/typed-field';
import type { SheetChoice, UploadSheets } from '../../figures/upload-sheets';
import type { VatFile } from '../../figures/vat-files';
import type { Coverage } from '../../period/coverage';
import { exportButton } from '../parts/export-button';
import type { Work } from '../work';

const DATE_FORMATS = choicesOf([
  ['DD.MM.YYYY', 'DD.MM.YYYY (الافتراضي لساب)'],
  ['DD/MM/YYYY', 'DD/MM/YYYY'],
  ['YYYYMMDD', 'YYYYMMDD'],
] satisfies [SapDateFormat, string][]);

/** The files that the core-taxation portal takes for the return, and how they are written. */
export function sheetFiles(work: Work) {
  const options: Omit<SheetChoice, 'period'> = { dateFormat: 'DD.MM.YYYY', includeTechHeader: true };
  let saved = { period: '', text: '' };
  const draft = draftSection(work);
  const set = (changes: Partial<typeof options>) => {
    Object.assign(options, changes);
    work.repaint();
  };
  const choice = (period: string): SheetChoice => ({ period, ...options });

  function card(period: string, { counts }: UploadSheets, coverage: Coverage): TemplateResult {
    const button = (id: string, file: VatFile, text: unknown, kind: string) =>
      exportButton({
        ...{ id, text, kind, look: '' },
        file: () => work.books.ask('vatFile', { ...choice(period), file }),
        saved({ saved: text }) {
          saved = { period, text };
          work.repaint();
        },
      });
    return html`<section class="card acc-hub">
      ${cardHead({
        title: 'ملفا الرفع الرسميان لبوابة ساب',
        state: html`<span id="acc-sap-audit-pill">${asksForReturn(work.books.records.sapSnapshot, 'vat10', period) ? verdict(counts, coverage) : pill('لا إقرار مطلوب', 'muted')}</span>`,
        note: html`مطابقان تماماً لـ 24 عموداً (${ltr('DOC_TYP_S / DOC_TYP_P')})، بدون فواصل في الأرقام، والخصم الكبير محسوب في الصافي، والخصم تحت حساب الضريبة منفصل`,
      })}
      <div class="card-body">
        ${countsOf(counts)}
        ${button('acc-sap-dl-bundle-zip', 'bundle_zip', html`تنزيل حزمة ساب الكاملة (الملفان ${ltr('.xlsx + .csv')})`, 'ZIP')}
        <div class="acc-pairs">
          ${button('acc-sap-dl-sales-xlsx', 'sales_xlsx', 'شيت المبيعات لساب', '.xlsx')}
          ${button('acc-sap-dl-sales-csv', 'sales_csv', 'مبيعات', 'CSV UTF-8')}
          ${button('acc-sap-dl-purch-xlsx', 'purch_xlsx', 'شيت المشتريات لساب', '.xlsx')}
          ${button('acc-sap-dl-purch-csv', 'purch_csv', 'مشتريات', 'CSV UTF-8')}
        </div>
        <p id="acc-export-status" class="note" data-tone="ok" role="status">${saved.period === period ? saved.text : ''}</p>
        ${selectField('acc-sap-date-fmt', 'صيغة تاريخ ساب', DATE_FORMATS, options.dateFormat, (format) => set({ dateFormat: format as SapDateFormat }))}
        <label class="tick">
          <input
            type="checkbox"
            id="acc-sap-include-keys"
            .checked=${live(options.includeTechHeader)}
            @change=${({ currentTarget }: Event) => set({ includeTechHeader: (currentTarget as HTMLInputElement).checked })}
          />
          <span>تضمين الصف الثاني (مفاتيح ساب ABAP: ${ltr('DOC_TYP_S/P')})</span>
        </label>
        <details>
          <summary>تصديرات إضافية (ملف التحليل المحاسبي 5 أوراق + PDF ZIP)</summary>
          <div class="row">
            ${button('acc-vat-export-xlsx', 'analysis_xlsx', 'ملف التحليل المحاسبي · 5 أوراق', '.xlsx')}
            ${button('acc-vat-export-pdf', 'pdf_zip', 'تصدير أرشيف الفواتير', 'PDF ZIP')}
          </div>
        </details>
        ${draft(period)}
      </div>
    </section>`;
  }
  return { choice, card };
}

function verdict({ errors, warnings }: UploadSheets['counts'], coverage: Coverage): TemplateResult {
  if (errors) return pill(`أخطاء تمنع الرفع: ${errors}`, 'bad');
  if (coverage === 'partial') return pill('المستندات لم تُسحب كاملة', 'wait');
  if (coverage === 'doubtful') return pill('مستندات ممكن تكون مكررة', 'wait');
  if (warnings) return pill(`تنبيهات للمراجعة: ${warnings}`, 'wait');
  if (coverage === 'written') return pill('من المستندات المكتوبة يدوياً وحدها', 'muted');
  return coverage === 'whole' ? pill('جاهز للرفع ✓', 'ok') : pill('الفترة لم تنتهِ بعد', 'muted');
}

function countsOf({ documents, sales, purchases, withheld, mixed, exports }: UploadSheets['counts']) {
  const counts = {
    'إجمالي الصالح': documents,
    'صفوف ساب مبيعات': sales,
    'صفوف ساب مشتريات': purchases,
    'نموذج 41 (T4)': withheld,
    'مختلطة 14%+0%': mixed,
    'صادرات V001': exports,
  };
  return html`<div id="acc-vat-class-chips" class="acc-chips">${Object.entries(counts).map(([name, count]) => html`<span class="acc-stat-chip">${name}: ${count}</span>`)}</div>`;
}
