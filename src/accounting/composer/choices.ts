/*
 * Holds fixed lists of pairs, a code and its Arabic label, turned into choices by `choicesOf`, or
 * by `withholdingChoices` where the code is a rate. Nothing is calculated here.
 */
import { withholdingChoices } from '../../documents/withholding';
import { choicesOf } from '../../shared/choice';

/** What the form of a manual document offers. */

export const DIRECTIONS = choicesOf([
  ['sale', 'مبيعات (صادرة)'],
  ['purchase', 'مشتريات / استيراد (واردة)'],
]);

/**
 * The DOC_TYP number in three of the labels is the code of that kind in `SAP_DOC_TYPES`: 4 for
 * customs, 3 for credit, 2 for debit. A change to one list has to be made in the other.
 */
export const KINDS = choicesOf([
  ['invoice', 'فاتورة'],
  ['customs', 'إذن إفراج جمركي (استيراد — DOC_TYP 4)'],
  ['credit', 'إشعار دائن (DOC_TYP 3)'],
  ['debit', 'إشعار مدين (DOC_TYP 2)'],
  ['receipt', 'إيصال نقدي (B2C)'],
]);

/** The core-taxation portal's codes for its upload sheets. */
export const SAP_DOC_TYPES = choicesOf([
  ['', 'تلقائي ذكي حسب الطرف'],
  ['1', '1 — فاتورة شركة (B2B)'],
  ['5', '5 — مستهلك نهائي محلي (B2C)'],
  ['6', '6 — جهة حكومية'],
  ['7', '7 — مستهلك أجنبي فرد (تصدير 0%)'],
  ['8', '8 — شركة أجنبية (تصدير 0%)'],
  ['4', '4 — إذن إفراج جمركي'],
  ['3', '3 — إشعار خصم (تسويات)'],
  ['2', '2 — إشعار إضافة'],
]);

/**
 * At 14%, a price of 100 without tax comes to 114, while 114 with tax included splits into 100 net
 * and 14 tax.
 */
export const PRICE_MODES = choicesOf([
  ['exclusive', 'غير شامل الضريبة (الضريبة تُضاف)'],
  ['inclusive', 'شامل الضريبة (يُفصل الصافي والضريبة آلياً)'],
]);

/** Tax type, subtype and rate. */
export const TAXES = choicesOf([
  ['T1:V009:14', 'ق.م.ض عام 14% (T1/V009)'],
  ['T1:V010:5', 'آلات ومعدات 5% (T1/V010)'],
  ['T1:V001:0', 'تصدير 0% (T1/V001)'],
  ['T1:V003:0', 'سلعة/خدمة معفاة 0% (T1/V003)'],
  ['T2:Tbl01:10', 'جدول مهن حرة واستشارات 10% (T2)'],
  ['T2:Tbl01:5', 'ضريبة جدول 5% (T2)'],
  ['T2:Tbl01:8', 'ضريبة جدول 8% (T2)'],
]);

/** In percent. */
export const WITHHOLDING = withholdingChoices({
  0: 'بدون خصم (0%)',
  1: '1% توريدات ومقاولات',
  3: '3% خدمات',
  5: '5% مهن حرة / عمولات',
});

export const PAYMENT_STATUSES = choicesOf([
  ['unpaid', 'آجل (غير مسدد بعد)'],
  ['paid', 'مدفوع بالكامل ✓'],
  ['partial', 'مدفوع جزئياً'],
]);

export const PAYMENT_METHODS = choicesOf([
  ['bank', 'تحويل بنكي'],
  ['cash', 'نقدي'],
  ['cheque', 'شيك'],
  ['card', 'بطاقة / إلكتروني'],
]);
