import type { Problem, ProblemCode } from '../documents/problem-codes';

/** What the owner can correct of a queued invoice. */
export const PARTS = ['buyer', 'codes', 'amounts', 'taxes', 'withholding', 'references'] as const;
export type Part = (typeof PARTS)[number];

interface ProblemKind {
  text: string;
  /** It holds until the owner changes one of these. */
  parts: readonly Part[];
  /** By the edit dialog, in the system or file that the invoice comes from, only by giving it up, or in another way. */
  mended: 'here' | 'in-its-system' | 'by-rejecting' | 'elsewhere';
}

const DEDUCTION =
  'فيه سطر بالسالب (خصم أو دفعة مقدمة) والبوابة مش بتقبله. شيله، واكتب قيمته في خانة الخصم لسطر تاني';

const RETURN_RECEIPT = 'اعمل لها إيصال مرتجع من النظام اللي بتطلّع منه المرتجعات، وارفض ده';

const PROBLEMS: Readonly<Record<ProblemCode, ProblemKind>> = {
  NUMBER_REQUIRED: { text: 'رقم الفاتورة مطلوب', parts: PARTS, mended: 'here' },
  DATE_INVALID: { text: 'تاريخ الفاتورة غلط', parts: PARTS, mended: 'in-its-system' },
  CURRENCY_INVALID: { text: 'العملة غلط', parts: PARTS, mended: 'here' },
  NO_LINES: { text: 'الفاتورة مفيهاش أصناف', parts: PARTS, mended: 'here' },
  TOO_MANY_LINES: { text: 'أصناف أكتر من 300', parts: PARTS, mended: 'here' },
  LINE_QTY_INVALID: { text: 'كمية الصنف غلط', parts: ['amounts'], mended: 'here' },
  LINE_PRICE_INVALID: { text: 'سعر الصنف غلط', parts: ['amounts'], mended: 'here' },
  VAT_RATE_INVALID: { text: 'نسبة ضريبة القيمة المضافة غلط', parts: ['taxes'], mended: 'here' },
  BUYER_COUNTRY_MISSING: { text: 'دولة العميل ناقصة', parts: PARTS, mended: 'here' },
  BUYER_TAX_ID_INVALID: { text: 'الرقم الضريبي للعميل غلط', parts: PARTS, mended: 'here' },
  BUYER_NATIONAL_ID_INVALID: { text: 'الرقم القومي للعميل غلط', parts: PARTS, mended: 'here' },
  BUYER_ID_REQUIRED_OVER_THRESHOLD: { text: 'رقم العميل مطلوب للمبلغ ده', parts: PARTS, mended: 'here' },
  RECEIVER_ID_REQUIRED: { text: 'رقم العميل الأجنبي ناقص', parts: PARTS, mended: 'here' },
  RECEIVER_TYPE_INVALID: { text: 'نوع العميل غلط', parts: PARTS, mended: 'here' },
  RECEIVER_TYPE_COUNTRY_MISMATCH: { text: 'نوع العميل مش ماشي مع دولته', parts: PARTS, mended: 'here' },
  TOTALS_DO_NOT_ADD_UP: {
    text: 'إجمالي الفاتورة مش مساوي لمجموع سطورها',
    parts: ['amounts', 'taxes'],
    mended: 'here',
  },
  NON_POSITIVE_AMOUNT: { text: 'المبلغ لازم يكون أكبر من صفر', parts: PARTS, mended: 'here' },
  CREDIT_NOTE_NOT_SUPPORTED_YET: { text: 'إشعار دائن (لسه مش مدعوم)', parts: PARTS, mended: 'here' },
  CURRENCY_NOT_EGP: { text: 'العملة مش جنيه مصري', parts: ['amounts'], mended: 'here' },
  VAT_RATE_NOT_14: { text: 'الضريبة مش 14%', parts: PARTS, mended: 'here' },
  ITEM_CODE_UNMAPPED: { text: 'محتاج ربط كود صنف', parts: PARTS, mended: 'here' },
  ITEM_CODE_MISSING: { text: 'كود الصنف ناقص', parts: PARTS, mended: 'elsewhere' },
  ITEM_CODE_INVALID: {
    text: 'كود الصنف مش من أكواد الضرائب (بيبدأ بـ EG- أو أرقام GS1)',
    parts: PARTS,
    mended: 'here',
  },
  ITEM_CODE_PENDING: { text: 'كود الصنف بانتظار موافقة الضرائب', parts: PARTS, mended: 'here' },
  ITEM_CODE_PENDING_APPROVAL: {
    text: 'كود الصنف بانتظار موافقة الضرائب — الفاتورة متوقفة مؤقتاً بدون كود مؤقت',
    parts: ['codes'],
    mended: 'elsewhere',
  },
  BEFORE_INVOICE_START: { text: 'قبل تاريخ بداية الفوترة', parts: PARTS, mended: 'elsewhere' },
  DOCUMENT_NOT_ENCODABLE: { text: 'فيه بيانات في الفاتورة مينفعش تتوقّع', parts: PARTS, mended: 'here' },
  NEGATIVE_LINE_NOT_SUPPORTED_YET: { text: DEDUCTION, parts: ['amounts'], mended: 'here' },
  INVOICE_UNREADABLE: {
    text: 'فيه رقم في الفاتورة مقدرناش نقراه. صحّحه في نظامك وهتوصل تاني لوحدها، أو ارفضها',
    parts: PARTS,
    mended: 'by-rejecting',
  },
  TAX_TYPE_NOT_SUPPORTED_YET: {
    text: 'الصنف مربوط بنوع ضريبة لسه مش مدعوم. المتاح ضريبة القيمة المضافة 14%',
    parts: PARTS,
    mended: 'here',
  },
  DATE_TOO_OLD: {
    text: 'تاريخ البيع قديم أكتر من المدة اللي البوابة بتقبلها، ومش هنغيّره',
    parts: PARTS,
    mended: 'by-rejecting',
  },
  SELLER_TAX_ID_MISSING: { text: 'الرقم الضريبي للبائع ناقص', parts: PARTS, mended: 'here' },
  SELLER_NAME_MISSING: { text: 'اسم البائع ناقص', parts: PARTS, mended: 'here' },
  SELLER_ADDRESS_INCOMPLETE: { text: 'عنوان البائع مش كامل', parts: PARTS, mended: 'here' },
  ACTIVITY_CODE_MISSING: { text: 'كود النشاط ناقص', parts: PARTS, mended: 'here' },
  NOT_AN_ETA_DOCUMENT: { text: 'الفاتورة دي مش بصيغة البوابة', parts: PARTS, mended: 'here' },
  RECEIPT_TOO_MANY_LINES: { text: 'الإيصال فيه أصناف أكتر من المسموح', parts: PARTS, mended: 'here' },
  POS_CONFIG_MISSING: { text: 'بيانات جهاز نقطة البيع ناقصة', parts: PARTS, mended: 'here' },
  DOC_TYPE_INVALID: { text: 'نوع المستند غلط', parts: PARTS, mended: 'here' },
  EXPORT_RECEIVER_NOT_F: { text: 'عميل التصدير لازم يكون أجنبي (نوع F)', parts: PARTS, mended: 'here' },
  EXPORT_RECEIVER_COUNTRY_EG: {
    text: 'دولة عميل التصدير مينفعش تكون مصر (EG)',
    parts: PARTS,
    mended: 'here',
  },
  RECEIVER_ID_SAME_AS_ISSUER: {
    text: 'الرقم الضريبي للعميل هو نفس رقم البائع',
    parts: PARTS,
    mended: 'here',
  },
  BUYER_ADDRESS_INCOMPLETE: { text: 'عنوان العميل مش كامل', parts: PARTS, mended: 'here' },
  SERVICE_DELIVERY_DATE_MISSING: {
    text: 'تاريخ تسليم الخدمة ناقص في فاتورة التصدير',
    parts: PARTS,
    mended: 'in-its-system',
  },
  NOTE_AS_RECEIPT: {
    text: `المرتجع مينفعش يتبعت كإيصال، لأنه هيتحسب بيعة جديدة. لو بيعته اتبعتت كإيصال ${RETURN_RECEIPT}`,
    parts: PARTS,
    mended: 'here',
  },
  REFERENCE_REQUIRED: {
    text: 'الإشعار الدائن أو المدين لازم يشير لفاتورة أصلية',
    parts: PARTS,
    mended: 'here',
  },
  REFERENCE_NOT_FOUND: { text: 'مش لاقيين الفاتورة الأصلية على البوابة', parts: PARTS, mended: 'here' },
  REFERENCE_AMBIGUOUS: {
    text: 'رقم الفاتورة الأصلية موجود على البوابة أكتر من مرة',
    parts: PARTS,
    mended: 'here',
  },
  REFERENCE_REFUSED: {
    text: 'الفاتورة الأصلية اترفضت. صلّحها وابعتها الأول',
    parts: PARTS,
    mended: 'elsewhere',
  },
  REFERENCE_CANCELLED: {
    text: 'الفاتورة الأصلية ملغية، فمش محتاجة إشعار',
    parts: PARTS,
    mended: 'by-rejecting',
  },
  REFERENCE_IS_RECEIPT: {
    text: `البيعة الأصلية إيصال إلكتروني، ومينفعش ليها إشعار فاتورة. ${RETURN_RECEIPT}`,
    parts: PARTS,
    mended: 'by-rejecting',
  },
  REFERENCE_INVALID: { text: 'المرجع المشار إليه غير صالح', parts: PARTS, mended: 'here' },
  REFERENCE_NOT_VALID_YET: {
    text: 'مستني الفاتورة الأصلية تتقبل على البوابة، وهيتبعت بعدها لوحده',
    parts: PARTS,
    mended: 'here',
  },
  REFERENCE_PARTY_MISMATCH: { text: 'الفاتورة الأصلية لبائع أو عميل تاني', parts: PARTS, mended: 'here' },
  REFERENCE_DATE_ORDER: { text: 'تاريخ الإشعار قبل تاريخ الفاتورة الأصلية', parts: PARTS, mended: 'here' },
  CREDIT_EXCEEDS_REFERENCED: {
    text: 'قيمة الإشعار الدائن أكبر من الفاتورة الأصلية',
    parts: ['amounts'],
    mended: 'here',
  },
  REFERENCE_LINE_MISMATCH: {
    text: 'أصناف الإشعار مش من أصناف الفاتورة الأصلية',
    parts: PARTS,
    mended: 'here',
  },
  DOWN_PAYMENT_DEDUCTION: { text: DEDUCTION, parts: ['amounts'], mended: 'here' },
  TAX_UNCLEAR: { text: 'فيه ضريبة مش واضح نوعها', parts: ['taxes', 'withholding'], mended: 'here' },
  UNIT_TYPE_INVALID: { text: 'كود وحدة القياس مش معتمد من البوابة', parts: PARTS, mended: 'in-its-system' },
  WEIGHT_MISSING: {
    text: 'الوزن الإجمالي ووحدة الوزن مطلوبين في التصدير',
    parts: PARTS,
    mended: 'in-its-system',
  },
  LINE_QUANTITY_NOT_POSITIVE: { text: 'كمية الصنف لازم تكون أكبر من صفر', parts: PARTS, mended: 'here' },
  CURRENCY_CODE_INVALID: { text: 'كود العملة مش معتمد من البوابة', parts: PARTS, mended: 'in-its-system' },
  FX_RATE_MISSING: { text: 'سعر صرف العملة ناقص', parts: PARTS, mended: 'here' },
  FX_FIELDS_ON_EGP: { text: 'فيه سعر صرف على فاتورة بالجنيه المصري', parts: PARTS, mended: 'here' },
  LINE_NEGATIVE_AMOUNT: { text: 'فيه مبلغ بالسالب في أحد السطور', parts: PARTS, mended: 'here' },
  TAX_TYPE_DUPLICATE: { text: 'نفس نوع الضريبة مكرر على الصنف', parts: PARTS, mended: 'here' },
  TAX_SUBTYPE_INVALID: { text: 'الكود الفرعي للضريبة مش مطابق لنوع الضريبة', parts: PARTS, mended: 'here' },
  TAX_RATE_RANGE: {
    text: 'نسبة الضريبة بره الحدود المسموحة',
    parts: ['taxes', 'withholding'],
    mended: 'here',
  },
  TAX_FIXED_RATE_NOT_ZERO: {
    text: 'الضريبة ذات القيمة الثابتة لازم نسبتها تكون صفر',
    parts: PARTS,
    mended: 'here',
  },
  WEIGHT_UNIT_INVALID: { text: 'كود وحدة الوزن مش معتمد من البوابة', parts: PARTS, mended: 'in-its-system' },
  WOO_ZERO_NET_WITH_TAX: {
    text: 'فيه صنف سعره صفر وعليه ضريبة',
    parts: ['amounts', 'taxes'],
    mended: 'here',
  },
  WOO_ZERO_NET_SAFE: { text: 'فيه صنف سعره صفر', parts: PARTS, mended: 'here' },
  WOO_TAX_UNCONFIGURED: { text: 'المتجر حاسب ضريبة من غير ما يقول نوعها', parts: ['taxes'], mended: 'here' },
  INVOICE_NUMBER_IN_USE: {
    text: 'رقمها مستخدم في فاتورة تانية. ارفض اللي مش عايزها، أو غيّر رقمها في نظامها',
    parts: [],
    mended: 'by-rejecting',
  },
  INVOICE_WITHDRAWN: {
    text: 'اتلغت أو اتمسحت أو لسه بتتعدّل في نظامها. لو اتأكدت هناك تاني هتقدر تعتمدها، ولو لأ ارفضها',
    parts: [],
    mended: 'by-rejecting',
  },
  ORDER_PARTLY_REFUNDED: {
    text: 'فيه مبلغ رجع للعميل من الطلب ده. عدّل الأصناف على اللي اتباع فعلًا، أو ارفضها لو رجع كله',
    parts: ['amounts'],
    mended: 'here',
  },
  REFUND_RATES_UNCLEAR: {
    text: 'اللي رجع للعميل من أصناف ضريبتها مختلفة. وزّعه على السطور من «تعديل»',
    parts: ['amounts'],
    mended: 'here',
  },
};

/** Codes that nobody here knows: any correction may have mended them. */
const UNKNOWN: Omit<ProblemKind, 'text'> = { parts: PARTS, mended: 'here' };

export function problemKind(code: Problem): Omit<ProblemKind, 'text'> & { text?: string } {
  return Object.hasOwn(PROBLEMS, code) ? PROBLEMS[code as ProblemCode] : UNKNOWN;
}
