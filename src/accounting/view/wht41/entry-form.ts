import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { announce } from '../../../shared/view/status-line';
import { percentOf } from '../../../tax-engine/cents';
import { quarterLabel, quarterOfDate, utcDate } from '../../../tax-engine/periods';
import { WHT_NATURE_CODES_EG } from '../../../tax-engine/withholding/nature-codes';
import type { WhtManualEntry } from '../../../tax-engine/withholding/wht-candidates';
import { WHT_THRESHOLD } from '../../../tax-engine/withholding/wht-form41';
import { entriesOf } from '../../entries';
import { amount, day, idNumber, oneOf, text } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import { money } from '../parts/money';
import type { Work } from '../work';

const SUPPLIES = '2';

/** Adds a withholding that no invoice and no expense holds. */
export const withholdingForm = (work: Work) =>
  entryForm({
    id: 'acc-wht-form',
    toggle: { id: 'acc-wht-toggle-form', text: '+ إضافة معاملة لنموذج 41' },
    cancelId: 'acc-wht-cancel-btn',
    saveText: 'حفظ المعاملة في نموذج 41',
    repaint: work.repaint,
    fields: {
      name: text('acc-wht-name', 'اسم المورد / المتعامل *', {
        isRequired: true,
        isWide: true,
        placeholder: 'مثال: مكتب استشارات قانونية',
      }),
      rin: idNumber('acc-wht-rin', 'الرقم الضريبي (9 أرقام)', { digits: 9, placeholder: '310123456' }),
      nationalId: idNumber('acc-wht-nid', 'الرقم القومي (لو فرد غير مسجل — 14 رقم)', {
        digits: 14,
        placeholder: 'اختياري',
      }),
      natureCode: oneOf('acc-wht-nature', 'كود طبيعة التعامل الرسمي (1–15) *', natures, {
        isWide: true,
        chosen: takeRate,
      }),
      deductType: oneOf('acc-wht-deduct-type', 'نوع الخصم', {
        1: '1 — خصم عادي',
        2: '2 — مردودات / مرتجع (يُطرح تلقائياً)',
      }),
      date: day('acc-wht-date', 'تاريخ التعامل *', { isToday: true }),
      netAmount: amount('acc-wht-net', 'القيمة الصافية الخاضعة للخصم (ج.م) *', {
        isRequired: true,
        step: 0.01,
        placeholder: '10000',
      }),
      grossAmount: amount('acc-wht-gross', 'القيمة الإجمالية (اختياري)', {
        step: 0.01,
        placeholder: 'نفس الصافي أو شامل ق.م.ض',
      }),
      rate: amount('acc-wht-rate', 'نسبة الخصم % *', { isRequired: true, step: 0.1, most: 50, first: 1 }),
      fileNo: text('acc-wht-file', 'رقم الملف الضريبي', { placeholder: 'اختياري' }),
      taxOffice: text('acc-wht-office', 'المأمورية المختصة', {
        isWide: true,
        placeholder: 'مثال: مأمورية الشركات المساهمة',
      }),
      address: text('acc-wht-addr', 'العنوان', { isWide: true, length: 55, placeholder: 'اختياري' }),
    },
    outcome: { id: 'acc-wht-live-calc', of: withheld },
    async save(typed) {
      const entry: WhtManualEntry = {
        ...typed,
        id: `w${Date.now()}`,
        date: typed.date || utcDate(),
        grossAmount: typed.grossAmount || typed.netAmount,
        wht: percentOf(typed.netAmount, typed.rate),
      };
      const keep = (stored: WhtManualEntry[] | undefined) => [entry, ...entriesOf(stored)];
      const isStored = await work.change('whtEntries', keep, 'إضافة معاملة نموذج 41');
      if (isStored) tellOfOther(quarterOfDate(entry.date), work.periods.whtQuarter);
      return isStored;
    },
  });

/** Whoever sees nothing of his entry would type it again. */
function tellOfOther(quarter: string, shown: string): void {
  if (quarter !== shown)
    announce(`المعاملة محفوظة في ${quarterLabel(quarter)}، والمعروض ${quarterLabel(shown)}.`);
}

function natures(): TemplateResult[] {
  return WHT_NATURE_CODES_EG.map(
    ({ code, label, defaultRate }) =>
      html`<option value=${code} data-rate=${defaultRate} ?selected=${code === SUPPLIES}>${code} — ${label} (${defaultRate}%)</option>`,
  );
}

function takeRate(nature: HTMLSelectElement): void {
  const rate = nature.form!.elements.namedItem('acc-wht-rate') as HTMLInputElement;
  rate.value = nature.selectedOptions[0]!.dataset.rate!;
}

function withheld({ netAmount, rate }: { netAmount: number; rate: number }) {
  if (netAmount <= 0) return nothing;
  const isSmall = netAmount <= WHT_THRESHOLD;
  return html`<span class="note" data-tone=${isSmall ? 'wait' : nothing}>الضريبة المحسوبة: ${money(percentOf(netAmount, rate))}${isSmall ? ' — ⚠ أقل من أو يساوي 300 ج.م (حد المادة 59)' : nothing}</span>`;
}
