import { banner } from '../../../shared/view/banner';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { UploadSheets } from '../../figures/upload-sheets';

/** What would make the portal refuse the sheets; each error leads to the row that has it. */
export function sheetAudit(
  sheets: UploadSheets,
  isWhole: boolean,
  goTo: (rowId: string) => void,
): TemplateResult | typeof nothing {
  const { errors, warnings, info, counts, rows } = sheets;
  if (errors.length + warnings.length + info.length === 0) return nothing;
  const shown = new Set([...rows.sales, ...rows.purchases].map(({ rowId }) => rowId));
  const toRow = ({ msg, rowId = '' }: (typeof errors)[number]) =>
    shown.has(rowId)
      ? html`<button type="button" class="as-link" @click=${() => goTo(rowId)}>${msg}</button>`
      : msg;
  const summary = errors.length
    ? `أخطاء يجب تصحيحها في الجدول أدناه لتفادي رفض الشيت: ${counts.errors}`
    : `${isWhole ? 'الشيتان جاهزان للرفع بدون أخطاء مانعة' : 'لا توجد أخطاء مانعة في المستندات الموجودة'}${counts.warnings ? ` (تنبيهات للمراجعة: ${counts.warnings})` : ' ✓'}`;
  const tone = errors.length ? 'bad' : warnings.length ? 'wait' : 'ok';
  return html`<div id="acc-sap-audit-box" data-tone=${tone}>${banner({
    tone,
    title: `فاحص ما قبل الرفع لساب: ${summary}`,
    text: html`<ul>
      ${errors.map((error) => html`<li><i>✕</i>${toRow(error)}</li>`)}
      ${warnings.map(({ msg }) => html`<li><i>⚠</i>${msg}</li>`)}
      ${info.map(({ msg }) => html`<li><i>ℹ</i>${msg}</li>`)}
    </ul>`,
  })}</div>`;
}
