import { utcDate } from '../../../tax-engine/periods';
import { entriesOf } from '../../entries';
import { amount, day, oneOf, text, tick } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import type { Work } from '../work';

const CLASSES = {
  computers: 'حاسبات آلية ونظم معلومات وبرامج (50% متناقص)',
  machinery: 'آلات ومعدات إنتاجية (25% متناقص + معجّل 30%)',
  vehicles_furniture: 'أثاث وتجهيزات وسيارات (25% متناقص)',
  buildings: 'مباني ومنشآت وتجهيزات (5% قسط ثابت)',
  intangibles: 'أصول معنوية / شهرة / تراخيص (10% قسط ثابت)',
};

export const assetForm = (work: Work) =>
  entryForm({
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
      cost: amount('acc-asset-cost', 'تكلفة الشراء (ج.م) *', { isRequired: true, step: 0.01 }),
      purchaseDate: day('acc-asset-date', 'تاريخ الشراء / بدء التشغيل *', { isToday: true }),
      accelerated30: tick(
        'acc-asset-accel',
        'تطبيق الإهلاك المعجّل 30% في سنة التشغيل الأولى (للآلات والمعدات الإنتاجية — مادة 27)',
      ),
    },
    async save(typed) {
      const asset = { ...typed, id: `ast-${Date.now()}`, purchaseDate: typed.purchaseDate || utcDate() };
      return work.change('assets', (stored) => [asset, ...entriesOf(stored)], 'إضافة أصل ثابت للإهلاك');
    },
  });
