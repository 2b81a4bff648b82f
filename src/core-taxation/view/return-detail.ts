/*
 * Keeps the return that was opened last for each company and shows it in a drawer. showDetail
 * stores the detail and repaints, and returnDetail, called on each repaint of the hub, turns it
 * into figures, raw data and a download. The figures are chosen by the kind of the parsed summary.
 * Since details are held weakly by their work object, they go when that object does.
 */
import { money } from '../../accounting/view/parts/money';
import type { Work } from '../../accounting/view/work';
import { closeDialog, dialog, openDialog } from '../../shared/view/dialog';
import { downloadBlob } from '../../shared/view/download';
import { type Fact, facts } from '../../shared/view/facts';
import { ltr } from '../../shared/view/ltr';
import { html, nothing } from '../../shared/view/render';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import type {
  SapAnnualSummary,
  SapGenericSummary,
  SapParsedSummary,
  SapVat10Summary,
} from '../position/form-summaries';
import type { FormDetail } from '../reader/single-document';

/**
 * Rendering, opening and closing all find the drawer by this id.
 */
const BOX = 'acc-sap-detail-box';

/** The return that was opened last, of each company. */
const details = new WeakMap<Work, FormDetail>();

/**
 * The order matters: returnDetail renders no dialog until a detail is stored, so the repaint has
 * to come before openDialog, which needs the element.
 */
export function showDetail(work: Work, detail: FormDetail): void {
  details.set(work, detail);
  work.repaint();
  openDialog(BOX);
}

/** One return's figures, and what its form holds, beside the list that it was opened from. */
export function returnDetail(work: Work) {
  const detail = details.get(work);
  if (!detail) return nothing;
  const { formName, formTypeId, bundleId, periodId, parsedSummary, cleanFields } = detail;
  const save = () => {
    // The file holds the whole detail, not only the part displayed. A bundle 123 is saved as
    // SAP_Form_123.json, and one without an id as SAP_Form_detail.json.
    const text = JSON.stringify(detail, null, 2);
    if (!downloadBlob(`SAP_Form_${bundleId || 'detail'}.json`, text, 'application/json'))
      announce(UNEXPECTED_ERROR, 'bad');
  };
  return dialog({
    id: BOX,
    shape: 'drawer',
    title: html`<span id="acc-sap-detail-title"><span dir="auto">${formName || formTypeId || 'إقرار ساب'}</span> · حزمة ${ltr(bundleId)}${
      periodId ? html` · فترة ${ltr(periodId)}` : nothing
    }</span>`,
    body: html`
      ${
        parsedSummary
          ? facts(figuresOf(parsedSummary), 'acc-sap-detail-summary')
          : html`<p id="acc-sap-detail-summary">لا توجد أرقام لهذا الإقرار على البوابة.</p>`
      }
      <details>
        <summary>عرض كل بيانات الإقرار التفصيلية (للمراجعة الفنية)</summary>
        <pre id="acc-sap-detail-pre" dir="ltr" tabindex="0">${JSON.stringify(
          cleanFields.length > 0 ? cleanFields : (parsedSummary ?? detail),
          null,
          2,
        )}</pre>
      </details>`,
    actions: html`<button type="button" id="acc-sap-detail-download" @click=${save}><span>تنزيل نسخة <bdi dir="ltr">(JSON)</bdi></span></button>
      <button type="button" id="acc-sap-detail-close" class="quiet" @click=${() => closeDialog(BOX)}>إغلاق ✕</button>`,
  });
}

function figuresOf(summary: SapParsedSummary): Fact[] {
  // The kind picks the layout, and each cast relies on it. Any kind other than these two falls
  // through to the general figures, which read different fields.
  if (summary.kind === 'vat10') return vatFigures(summary as SapVat10Summary);
  if (summary.kind === 'annual') return annualFigures(summary as SapAnnualSummary);
  return otherFigures(summary as SapGenericSummary);
}

function vatFigures(vat: SapVat10Summary): Fact[] {
  // The last row depends on the result. A net payable above 0 is shown as the payment; otherwise
  // the credit carried forward takes its place, so a net of 0 with a credit of 1500 shows the
  // 1500.
  return [
    ['إجمالي المبيعات', money(vat.salesTotal)],
    ['ضريبة المخرجات', money(vat.outputVat)],
    ['إجمالي المشتريات', money(vat.purchTotal)],
    ['ضريبة المدخلات', money(vat.inputVat)],
    ['رصيد دائن سابق', money(vat.priorCredit)],
    vat.netPayable > 0
      ? ['صافي السداد', money(vat.netPayable)]
      : ['رصيد دائن مرحّل', money(vat.creditCarryForward)],
  ];
}

function annualFigures(annual: SapAnnualSummary): Fact[] {
  const { formCode, profitMethod, grossProfitRatePct } = annual;
  // The profit rate is added to the form's code only for this method; with a rate of 12 the text
  // ends in 12%. Other methods show the code alone.
  const rate = profitMethod === 'gross_margin_307' ? ` · نسبة ربح ${grossProfitRatePct}%` : '';
  return [
    ['السنة الضريبية', annual.year || '—'],
    ['النموذج / الطريقة', `نموذج ${formCode}${rate}`],
    ['إجمالي الإيرادات', money(annual.grossRevenue)],
    ['صافي الربح الخاضع', money(annual.netProfit)],
    ['ضريبة الدخل المستحقة', money(annual.netPayable)],
    ['المساهمة التكافلية 2.5‰', money(annual.solidarityContribution)],
  ];
}

function otherFigures({
  periodLabelAr,
  periodKey,
  taxBase,
  netPayable,
  itemCount,
}: SapGenericSummary): Fact[] {
  // A tax base or an item count of 0 becomes a dash, while a tax due of 0 is still shown as an
  // amount.
  return [
    ['الفترة', periodLabelAr || periodKey || '—'],
    ['الوعاء / إجمالي القيمة', taxBase > 0 ? money(taxBase) : '—'],
    ['الضريبة المستحقة', money(netPayable)],
    ['عدد البنود / الموظفين', itemCount > 0 ? itemCount : '—'],
  ];
}
