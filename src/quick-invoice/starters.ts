import { LOCAL_ADDRESS } from '../documents/buyer';
import type { ComposerTemplate, TemplateLine } from './template';

/** An invoice to begin with where there is none to copy. */
export interface Starter {
  badge: string;
  title: string;
  doc: ComposerTemplate;
}

const STANDARD = { taxType: 'T1', subType: 'V009', rate: 14 };

/** The line takes the owner's own item code, if he has one. */
const starter = (
  badge: string,
  title: string,
  doc: ComposerTemplate,
  desc: string,
  unitPrice: number,
  tax: TemplateLine = STANDARD,
): Starter => ({
  badge,
  title,
  doc: { receiverAddr: LOCAL_ADDRESS, ...doc, lines: [{ desc, unitPrice, ...tax }] },
});

export const STARTERS: readonly Starter[] = [
  starter(
    'قالب جاهز B2B',
    'توريد / خدمة لشركة مسجلة (ق.م.ض 14%)',
    { receiverType: 'B' },
    'توريد بضائع / خدمات فنية',
    10_000,
  ),
  starter(
    'قالب مقاولات/خدمات',
    'فاتورة شركة + خصم تحت حساب الضريبة 1% (T4)',
    { receiverType: 'B', whtRate: 1 },
    'أعمال توريدات وصيانة دورية',
    25_000,
  ),
  starter(
    'قالب مستهلك B2C',
    'بيع لمستهلك نهائي (بدون رقم ضريبي)',
    { receiverType: 'P', counterpartyName: 'مستهلك نهائي' },
    'مبيعات نقدية لمستهلك نهائي',
    1500,
  ),
  starter(
    'قالب تصدير 0%',
    'فاتورة تصدير لعميل أجنبي (خاضعة بسعر صفر)',
    { isExport: true, receiverAddr: 'خارج مصر' },
    'تصدير خدمات برمجية / منتجات للخارج',
    30_000,
    { taxType: 'T1', subType: 'V001', rate: 0 },
  ),
];
