import { html } from '../../../shared/view/render';
import type { FixedAsset } from '../../../tax-engine/depreciation';
import { utcDate } from '../../../tax-engine/periods';
import { entriesOf } from '../../entries';
import type { PurchaseOffer } from '../../figures/asset-purchases';
import { amount, day, type EntryField, oneOf, text, tick } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import { purchaseOption } from '../parts/purchase-option';
import type { Painted, Work } from '../work';

const CLASSES = {
  computers: 'حاسبات آلية ونظم معلومات وبرامج (50% متناقص)',
  machinery: 'آلات ومعدات إنتاجية (25% متناقص + معجّل 30%)',
  vehicles_furniture: 'أثاث وتجهيزات وسيارات (25% متناقص)',
  buildings: 'مباني ومنشآت وتجهيزات (5% قسط ثابت)',
  intangibles: 'أصول معنوية / شهرة / تراخيص (10% قسط ثابت)',
};

/** Adds an asset, and offers the purchases of about its day and amount: one of them may be its invoice. */
export function assetForm(work: Work) {
  const nothing = { cost: 0, purchaseDate: '' };
  let bought = nothing;
  let offers: readonly PurchaseOffer[] = [];
  /** By its uuid: the list is sorted anew whenever documents arrive. */
  let chosen = '';

  const cost = amount('acc-asset-cost', 'تكلفة الشراء (ج.م) *', { isRequired: true, step: 0.01 });
  const purchaseDate = day('acc-asset-date', 'تاريخ الشراء / بدء التشغيل *', { isToday: true });
  const form = entryForm({
    id: 'acc-asset-form',
    toggle: { id: 'acc-asset-toggle-btn', text: '+ إضافة أصل ثابت', isPrimary: true },
    cancelId: 'acc-asset-cancel-btn',
    saveText: 'حفظ الأصل الثابت',
    repaint: work.repaint,
    fields: {
      name: text('acc-asset-name', 'اسم الأصل *', {
        isRequired: true,
        isWide: true,
        placeholder: 'مثال: أجهزة كمبيوتر وسيرفرات المكتب',
      }),
      category: oneOf('acc-asset-cat', 'الفئة الضريبية (مادة 25)', CLASSES, { isWide: true }),
      cost,
      purchaseDate,
      invoiceUuid: oneOf(
        'acc-asset-invoice',
        'فاتورة شرائه في الدفتر (عشان ما يتحسبش مرتين)',
        () => [
          html`<option value="">${offers.length ? 'مش واحدة من دي، أو لسه ما وصلتش' : 'مفيش مشتريات قريبة من اليوم والمبلغ ده'}</option>`,
          ...offers.map((offer) => purchaseOption(offer, chosen)),
        ],
        {
          isWide: true,
          chosen({ value }) {
            chosen = value;
          },
        },
      ),
      accelerated30: tick(
        'acc-asset-accel',
        'تطبيق الإهلاك المعجّل 30% في سنة التشغيل الأولى (للآلات والمعدات الإنتاجية — مادة 27)',
      ),
    },
    async save(typed) {
      const asset = { ...typed, id: `ast-${Date.now()}`, purchaseDate: typed.purchaseDate || utcDate() };
      const change = (stored?: FixedAsset[]) => [asset, ...entriesOf(stored)];
      const isStored = await work.change('assets', change, 'إضافة أصل ثابت للإهلاك');
      if (isStored) [bought, chosen] = [nothing, ''];
      return isStored;
    },
  });

  /** Once cost or day are left. */
  const look = () => {
    const read = <V>(field: EntryField<V>) =>
      field.read(document.getElementById(field.id) as HTMLInputElement);
    const next = { cost: read(cost), purchaseDate: read(purchaseDate) };
    if (next.cost === bought.cost && next.purchaseDate === bought.purchaseDate) return;
    bought = next;
    work.repaint();
  };
  return {
    button: form.button,
    form: (): Painted =>
      work.paintWith('purchasesOfAsset', bought, (found) => {
        offers = found;
        return html`<div @change=${look}>${form.form()}</div>`;
      }),
  };
}
