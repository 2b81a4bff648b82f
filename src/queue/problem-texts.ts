import type { Problem, ProblemCode } from '../documents/problem-codes';
import { asText } from '../shared/text';
import { problemKind } from './problems';

/** What is wrong with a file that the owner uploads; its invoices wait outside the queue until he has mended it. */
const FILE_FAULTS = {
  INVOICE_NO_MISSING: 'رقم الفاتورة ناقص',
  INVOICE_DIFFERS_ON_SHEETS: 'نفس رقم الفاتورة موجود في ورقة تانية ببيانات مختلفة',
  INVOICE_HEADER_MISMATCH: 'بيانات الفاتورة مختلفة بين سطورها',
  DATE_UNCLEAR:
    'مش واضح في التاريخ ده اليوم من الشهر. اكتب الشهر بالحروف، زي «5 ديسمبر 2026»، وارفع الملف تاني',
  NUMBER_REPEATS:
    'الرقم ده متكرر لأكتر من فاتورة. خلّي لكل فاتورة رقم لوحدها (زي رقم الفرع قبله) وارفع الملف تاني',
  LINE_ITEM_MISSING: 'فيه سطر من غير صنف',
  BUYER_NAME_MISSING: 'اسم العميل ناقص',
  BUYER_TAX_ID_IN_NAME: 'رقم العميل مكتوب جوه اسمه. اكتبه في عمود لوحده وارفع الملف تاني',
  DATE_IN_FUTURE: 'تاريخ الفاتورة في المستقبل والبوابة مبتقبلهوش',
  DISCOUNT_INVALID: 'الخصم غلط',
  DISCOUNT_UNCLEAR:
    'مش واضح الخصم ده نسبة ولا مبلغ. سمّي العمود «نسبة الخصم» أو «قيمة الخصم» وارفع الملف تاني',
  BAD_QTY: 'الكمية مش رقم مفهوم',
  BAD_PRICE: 'السعر مش رقم مفهوم',
  CELL_WITHOUT_RESULT: 'الخلية فيها معادلة من غير نتيجة سليمة. افتح الملف في Excel، راجع النتيجة واحفظه تاني',
  ROW_STRUCK: 'الصف مشطوب في الملف. شيل الشطب لو هيدخل، أو امسحه لو لأ',
  CHARGE_LEFT_OUT: 'فيه مبلغ في العمود ده مش داخل في سطور الفاتورة. ضيفه في الملف كصف بضريبته',
  DISCOUNT_LEFT_OUT: 'فيه خصم تاني في العمود ده مش محسوب. اجمع الخصمين في عمود واحد وارفع الملف تاني',
  ROW_HIDDEN: 'الصف مخفي في الملف. أظهره لو هيدخل، أو امسحه لو لأ',
  PRICE_TAX_UNCLEAR: 'مش واضح من الملف السعر شامل الضريبة ولا لأ. ارفعه تاني واختار ده جنب «سعر الوحدة»',
  ROW_IS_NO_SALE:
    'شكلها مرتجع أو ملغاة أو مسودة، فمش هتدخل. لو بيعة سليمة امسح الكلام ده وارفع الملف تاني. المرتجع بيتعمله إشعار دائن من «إصدار وتوقيع فاتورة فورية»',
  NUMBER_OF_ANOTHER_INVOICE:
    'الرقم ده لفاتورة عندك. لو دي فاتورة جديدة غيّر رقمها في الملف وارفعه تاني، ولو هي نفسها عدّلها في الطابور، أو ارفضها هناك وارفع الملف تاني',
  ROW_ERROR: 'مقدرناش نقرا الصف ده',
} as const;

type FileFault = keyof typeof FILE_FAULTS;

/** What can be wrong with a row of such a file. */
export type RowFault = FileFault | ProblemCode;

/** Beside the field where it was typed. */
export const WRONG_NATIONAL_ID = 'الرقم القومي للعميل غلط: لازم يكون 14 رقم وأوله 2 أو 3. صحّحه أو امسحه.';
export const FOREIGN_TAX_ID =
  'الرقم ده فيه حروف، والرقم الضريبي للشركة المصرية 9 أرقام بس. صحّحه، أو اختار «أجنبي / تصدير».';
export const NO_COUNTRY = 'اختار دولة العميل الأجنبي.';

/** A code that nobody here knows stands for itself. */
export function problemText(code: unknown): string {
  const text = asText(code);
  return knownText(text) ?? text;
}

export function hasProblemText(code: unknown): boolean {
  return knownText(asText(code)) !== undefined;
}

function knownText(code: string): string | undefined {
  return Object.hasOwn(FILE_FAULTS, code)
    ? FILE_FAULTS[code as FileFault]
    : problemKind(code as Problem).text;
}
