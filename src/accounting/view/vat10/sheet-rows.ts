import { counted, ROWS } from '../../../shared/arabic-count';
import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { SheetSide, UploadSheets } from '../../figures/upload-sheets';
import { choice } from '../parts/choice';
import type { Work } from '../work';
import { leftOutPurchases } from './left-out-purchases';
import { rowEditor } from './row-editor';

const NAMES: Record<SheetSide, string> = { sales: 'شيت المبيعات', purchases: 'شيت المشتريات' };

/** The rows of both sheets, to be checked and corrected before the upload. */
export function sheetRows(work: Work) {
  const editor = rowEditor(work);
  const leftOut = leftOutPurchases(work);
  const shownSide = () => work.sub as SheetSide;

  function card(period: string, sheets: UploadSheets): TemplateResult {
    const side = shownSide();
    const { counts, rows, excludedPurchases } = sheets;
    const { missingAddresses } = counts;
    const isWhole = rows[side].length === counts[side];
    return html`<section class="card">
      ${cardHead({
        title: 'مراجعة وتعديل صفوف شيتي ساب قبل الرفع (24 عموداً)',
        state: html`<span id="acc-sap-missing-addr-pill">${
          missingAddresses
            ? pill(`عناوين ناقصة: ${missingAddresses}`, 'wait')
            : counts.sales + counts.purchases > 0
              ? pill('كل العناوين مكتملة ✓', 'ok')
              : nothing
        }</span>`,
        note: 'أرقام المشتريات بالأرقام فقط، والفواتير المختلطة 14%+0% مقسّمة، والخصم الكبير محسوب في الصافي، والخصم تحت حساب الضريبة منفصل — يمكنك تعديل أي صف أو عنوان هنا مباشرة',
      })}
      <div class="acc-bar">${choice({
        ...{ id: 'acc-sap-preview-tabs', label: 'الشيت المعروض', data: 'saptab', chosen: side },
        options: {
          sales: `${NAMES.sales} (${counts.sales})`,
          purchases: `${NAMES.purchases} (${counts.purchases})`,
        },
        choose: (key) => work.openTab('vat10', key),
      })}${isWhole ? '' : html`<p class="note">المعروض أول ${counted(rows[side].length, ROWS)}، وما يحتاج تصحيحاً يظهر أولاً. كل الصفوف في الملف.</p>`}</div>
      <div id="acc-sap-rows-wrap">
        ${
          rows[side].length
            ? editor.table(side, rows[side])
            : html`<p class="cx-hint">لا توجد صفوف في ${NAMES[side]} لفترة ${ltr(period)}.</p>`
        }
        ${side === 'purchases' && excludedPurchases.length ? leftOut(excludedPurchases) : ''}
      </div>
    </section>`;
  }

  return {
    card,
    /** Shows a row and puts the keyboard on what mends it. */
    goTo(rowId: string) {
      editor.focusOn(rowId);
      const side = rowId.startsWith('P') ? 'purchases' : 'sales';
      if (side === shownSide()) work.repaint();
      else work.openTab('vat10', side);
    },
  };
}
