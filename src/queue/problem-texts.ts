import { asText } from '../shared/text';

const DEDUCTION =
  'فيه سطر بالسالب (خصم أو دفعة مقدمة) والبوابة مش بتقبله. شيله، واكتب قيمته في خانة الخصم لسطر تاني';

/** What is wrong with a queued invoice or a row of an uploaded file, by the code of the problem. */
const PROBLEMS: ReadonlyMap<string, string> = new Map([
  ['INVOICE_NO_MISSING', 'رقم الفاتورة ناقص'],
  ['INVOICE_DIFFERS_ON_SHEETS', 'نفس رقم الفاتورة موجود في ورقة تانية ببيانات مختلفة'],
  ['INVOICE_HEADER_MISMATCH', 'بيانات الفاتورة مختلفة بين سطورها'],
  ['NUMBER_REQUIRED', 'رقم الفاتورة مطلوب'],
  ['DATE_INVALID', 'تاريخ الفاتورة غلط'],
  [
    'DATE_UNCLEAR',
    'مش واضح في التاريخ ده اليوم من الشهر. اكتب الشهر بالحروف، زي «5 ديسمبر 2026»، وارفع الملف تاني',
  ],
  [
    'NUMBER_REPEATS',
    'الرقم ده متكرر لأكتر من فاتورة. خلّي لكل فاتورة رقم لوحدها (زي رقم الفرع قبله) وارفع الملف تاني',
  ],
  ['CURRENCY_INVALID', 'العملة غلط'],
  ['NO_LINES', 'الفاتورة مفيهاش أصناف'],
  ['TOO_MANY_LINES', 'أصناف أكتر من 300'],
  ['LINE_ITEM_MISSING', 'فيه سطر من غير صنف'],
  ['LINE_QTY_INVALID', 'كمية الصنف غلط'],
  ['LINE_PRICE_INVALID', 'سعر الصنف غلط'],
  ['VAT_RATE_INVALID', 'نسبة ضريبة القيمة المضافة غلط'],
  ['BUYER_NAME_MISSING', 'اسم العميل ناقص'],
  ['BUYER_COUNTRY_MISSING', 'دولة العميل ناقصة'],
  ['BUYER_TAX_ID_INVALID', 'الرقم الضريبي للعميل غلط'],
  ['BUYER_TAX_ID_IN_NAME', 'رقم العميل مكتوب جوه اسمه. اكتبه في عمود لوحده وارفع الملف تاني'],
  ['BUYER_NATIONAL_ID_INVALID', 'الرقم القومي للعميل غلط'],
  ['BUYER_ID_REQUIRED_OVER_THRESHOLD', 'رقم العميل مطلوب للمبلغ ده'],
  ['RECEIVER_ID_REQUIRED', 'رقم العميل الأجنبي ناقص'],
  ['RECEIVER_TYPE_INVALID', 'نوع العميل غلط'],
  ['RECEIVER_TYPE_COUNTRY_MISMATCH', 'نوع العميل مش ماشي مع دولته'],
  ['TOTALS_DO_NOT_ADD_UP', 'إجمالي الفاتورة مش مساوي لمجموع سطورها'],
  ['NON_POSITIVE_AMOUNT', 'المبلغ لازم يكون أكبر من صفر'],
  ['CREDIT_NOTE_NOT_SUPPORTED_YET', 'إشعار دائن (لسه مش مدعوم)'],
  ['CURRENCY_NOT_EGP', 'العملة مش جنيه مصري'],
  ['VAT_RATE_NOT_14', 'الضريبة مش 14%'],
  ['ITEM_CODE_UNMAPPED', 'محتاج ربط كود صنف'],
  ['ITEM_CODE_MISSING', 'كود الصنف ناقص'],
  ['ITEM_CODE_INVALID', 'كود الصنف مش من أكواد الضرائب (بيبدأ بـ EG- أو أرقام GS1)'],
  ['ITEM_CODE_PENDING', 'كود الصنف بانتظار موافقة الضرائب'],
  ['ITEM_CODE_PENDING_APPROVAL', 'كود الصنف بانتظار موافقة الضرائب — الفاتورة متوقفة مؤقتاً بدون كود مؤقت'],
  ['BEFORE_INVOICE_START', 'قبل تاريخ بداية الفوترة'],
  ['DOCUMENT_NOT_ENCODABLE', 'فيه بيانات في الفاتورة مينفعش تتوقّع'],
  ['NEGATIVE_LINE_NOT_SUPPORTED_YET', DEDUCTION],
  ['INVOICE_UNREADABLE', 'فيه رقم في الفاتورة مقدرناش نقراه. صحّحه في نظامك وهتوصل تاني لوحدها، أو ارفضها'],
  ['TAX_TYPE_NOT_SUPPORTED_YET', 'الصنف مربوط بنوع ضريبة لسه مش مدعوم. المتاح ضريبة القيمة المضافة 14%'],
  ['DATE_IN_FUTURE', 'تاريخ الفاتورة في المستقبل والبوابة مبتقبلهوش'],
  ['DATE_TOO_OLD', 'تاريخ البيع قديم أكتر من المدة اللي البوابة بتقبلها، ومش هنغيّره'],
  ['SELLER_TAX_ID_MISSING', 'الرقم الضريبي للبائع ناقص'],
  ['SELLER_NAME_MISSING', 'اسم البائع ناقص'],
  ['SELLER_ADDRESS_INCOMPLETE', 'عنوان البائع مش كامل'],
  ['ACTIVITY_CODE_MISSING', 'كود النشاط ناقص'],
  ['NOT_AN_ETA_DOCUMENT', 'الفاتورة دي مش بصيغة البوابة'],
  ['RECEIPT_TOO_MANY_LINES', 'الإيصال فيه أصناف أكتر من المسموح'],
  ['POS_CONFIG_MISSING', 'بيانات جهاز نقطة البيع ناقصة'],
  ['DOC_TYPE_INVALID', 'نوع المستند غلط'],
  ['EXPORT_RECEIVER_NOT_F', 'عميل التصدير لازم يكون أجنبي (نوع F)'],
  ['EXPORT_RECEIVER_COUNTRY_EG', 'دولة عميل التصدير مينفعش تكون مصر (EG)'],
  ['RECEIVER_ID_SAME_AS_ISSUER', 'الرقم الضريبي للعميل هو نفس رقم البائع'],
  ['BUYER_ADDRESS_INCOMPLETE', 'عنوان العميل مش كامل'],
  ['SERVICE_DELIVERY_DATE_MISSING', 'تاريخ تسليم الخدمة ناقص في فاتورة التصدير'],
  ['NOTE_AS_RECEIPT', 'المرتجع مينفعش يتبعت كإيصال، لأنه هيتحسب بيعة جديدة'],
  ['REFERENCE_REQUIRED', 'الإشعار الدائن أو المدين لازم يشير لفاتورة أصلية'],
  ['REFERENCE_NOT_FOUND', 'مش لاقيين الفاتورة الأصلية على البوابة'],
  ['REFERENCE_AMBIGUOUS', 'رقم الفاتورة الأصلية موجود على البوابة أكتر من مرة'],
  ['REFERENCE_REFUSED', 'الفاتورة الأصلية اترفضت. صلّحها وابعتها الأول'],
  ['REFERENCE_CANCELLED', 'الفاتورة الأصلية ملغية، فمش محتاجة إشعار'],
  ['REFERENCE_IS_RECEIPT', 'البيعة الأصلية إيصال إلكتروني، ومينفعش ليها إشعار فاتورة'],
  ['REFERENCE_INVALID', 'المرجع المشار إليه غير صالح'],
  ['REFERENCE_NOT_VALID_YET', 'مستني الفاتورة الأصلية تتقبل على البوابة، وهيتبعت بعدها لوحده'],
  ['REFERENCE_PARTY_MISMATCH', 'الفاتورة الأصلية لبائع أو عميل تاني'],
  ['REFERENCE_DATE_ORDER', 'تاريخ الإشعار قبل تاريخ الفاتورة الأصلية'],
  ['CREDIT_EXCEEDS_REFERENCED', 'قيمة الإشعار الدائن أكبر من الفاتورة الأصلية'],
  ['REFERENCE_LINE_MISMATCH', 'أصناف الإشعار مش من أصناف الفاتورة الأصلية'],
  ['DOWN_PAYMENT_DEDUCTION', DEDUCTION],
  ['TAX_UNCLEAR', 'فيه ضريبة مش واضح نوعها'],
  ['UNIT_TYPE_INVALID', 'كود وحدة القياس مش معتمد من البوابة'],
  ['WEIGHT_MISSING', 'الوزن الإجمالي ووحدة الوزن مطلوبين في التصدير'],
  ['LINE_QUANTITY_NOT_POSITIVE', 'كمية الصنف لازم تكون أكبر من صفر'],
  ['CURRENCY_CODE_INVALID', 'كود العملة مش معتمد من البوابة'],
  ['FX_RATE_MISSING', 'سعر صرف العملة ناقص'],
  ['FX_FIELDS_ON_EGP', 'فيه سعر صرف على فاتورة بالجنيه المصري'],
  ['LINE_NEGATIVE_AMOUNT', 'فيه مبلغ بالسالب في أحد السطور'],
  ['DISCOUNT_INVALID', 'الخصم غلط'],
  [
    'DISCOUNT_UNCLEAR',
    'مش واضح الخصم ده نسبة ولا مبلغ. سمّي العمود «نسبة الخصم» أو «قيمة الخصم» وارفع الملف تاني',
  ],
  ['TAX_TYPE_DUPLICATE', 'نفس نوع الضريبة مكرر على الصنف'],
  ['TAX_SUBTYPE_INVALID', 'الكود الفرعي للضريبة مش مطابق لنوع الضريبة'],
  ['TAX_RATE_RANGE', 'نسبة الضريبة بره الحدود المسموحة'],
  ['TAX_FIXED_RATE_NOT_ZERO', 'الضريبة ذات القيمة الثابتة لازم نسبتها تكون صفر'],
  ['WEIGHT_UNIT_INVALID', 'كود وحدة الوزن مش معتمد من البوابة'],
  ['BAD_QTY', 'الكمية مش رقم مفهوم'],
  ['BAD_PRICE', 'السعر مش رقم مفهوم'],
  [
    'CELL_WITHOUT_RESULT',
    'الخلية فيها معادلة من غير نتيجة سليمة. افتح الملف في Excel، راجع النتيجة واحفظه تاني',
  ],
  ['WOO_ZERO_NET_WITH_TAX', 'فيه صنف سعره صفر وعليه ضريبة'],
  ['WOO_ZERO_NET_SAFE', 'فيه صنف سعره صفر'],
  ['WOO_TAX_UNCONFIGURED', 'المتجر حاسب ضريبة من غير ما يقول نوعها'],
  ['INVOICE_NUMBER_IN_USE', 'رقمها مستخدم في فاتورة تانية. ارفض اللي مش عايزها، أو غيّر رقمها في نظامها'],
  [
    'INVOICE_WITHDRAWN',
    'اتلغت أو اتمسحت أو لسه بتتعدّل في نظامها. لو اتأكدت هناك تاني هتقدر تعتمدها، ولو لأ ارفضها',
  ],
  [
    'ORDER_PARTLY_REFUNDED',
    'فيه مبلغ رجع للعميل من الطلب ده. عدّل الأصناف على اللي اتباع فعلًا، أو ارفضها لو رجع كله',
  ],
  ['ROW_STRUCK', 'الصف مشطوب في الملف. شيل الشطب لو هيدخل، أو امسحه لو لأ'],
  ['CHARGE_LEFT_OUT', 'فيه مبلغ في العمود ده مش داخل في سطور الفاتورة. ضيفه في الملف كصف بضريبته'],
  ['DISCOUNT_LEFT_OUT', 'فيه خصم تاني في العمود ده مش محسوب. اجمع الخصمين في عمود واحد وارفع الملف تاني'],
  ['ROW_HIDDEN', 'الصف مخفي في الملف. أظهره لو هيدخل، أو امسحه لو لأ'],
  ['PRICE_TAX_UNCLEAR', 'مش واضح من الملف السعر شامل الضريبة ولا لأ. ارفعه تاني واختار ده جنب «سعر الوحدة»'],
  [
    'ROW_IS_NO_SALE',
    'شكلها مرتجع أو ملغاة أو مسودة، فمش هتدخل. لو بيعة سليمة امسح الكلام ده وارفع الملف تاني. المرتجع بيتعمله إشعار دائن من «إصدار وتوقيع فاتورة فورية»',
  ],
  [
    'NUMBER_OF_ANOTHER_INVOICE',
    'الرقم ده لفاتورة عندك. لو دي فاتورة جديدة غيّر رقمها في الملف وارفعه تاني، ولو هي نفسها عدّلها من الطابور',
  ],
  ['ROW_ERROR', 'مقدرناش نقرا الصف ده'],
]);

/** Beside the field where it was typed. */
export const WRONG_NATIONAL_ID = 'الرقم القومي للعميل غلط: لازم يكون 14 رقم وأوله 2 أو 3. صحّحه أو امسحه.';
export const NO_COUNTRY = 'اختار دولة العميل الأجنبي.';

/** A code that the table lacks stands for itself. */
export function problemText(code: unknown): string {
  const text = asText(code);
  return PROBLEMS.get(text) ?? text;
}

export function hasProblemText(code: unknown): boolean {
  return PROBLEMS.has(asText(code));
}
