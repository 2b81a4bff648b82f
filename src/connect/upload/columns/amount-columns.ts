import { headerWords } from './header-words';

/**
 * What the amounts of a column are, as far as its header tells. Taken for prices before tax, those of other
 * columns would change the invoice.
 */
export interface AmountMeaning {
  /** Of the whole line, all pieces together. */
  ofLine: boolean;
  /** Null where the header leaves it open. */
  tax: 'with' | 'without' | null;
  /** Percent instead of pounds. */
  isRate: boolean;
  /** Of each piece. */
  ofPiece: boolean;
  /** The discount is taken off already. */
  afterDiscount: boolean;
}

const WITHOUT_TAX = /غير شامل|بدون|قبل(?! (?:ال)?خصم)|excl|before(?! disc)|without/i;
const WITH_TAX =
  /شامل|مستهلك|بالضريب|\+ ?(?:vat|tax|(?:ال)?ضريب)|بعد (?:ال)?(?:ضريب|قيم)|incl|gross|(?:after|with)[ _](?:tax|vat)/i;
const LINE_WORDS = [
  'amount',
  'total',
  'subtotal',
  'taxable',
  'value',
  'اجمالي',
  'مبلغ',
  'مجموع',
  'قيمه',
  'وعاء',
];
const UNIT_WORDS = ['unit', 'وحده', 'قطعه', 'piece'];
const PRICE_WORDS = ['price', 'سعر'];
const NET_WORDS = ['net', 'صافي'];
const AFTER_DISCOUNT = /بعد (?:ال)?خصم|(?:after|less|net of)[ _]disc|discounted|taxable|وعاء|صافي/i;
const RATE = /%|٪|percent|\brate\b|نسب/i;

export function amountMeaning(header: string, hasQuantity: boolean): AmountMeaning {
  const words = headerWords(header);
  const has = (known: readonly string[]) => words.some((word) => known.includes(word));
  const isTotal = has(LINE_WORDS) || (has(NET_WORDS) && !has(PRICE_WORDS));
  return {
    ofLine: hasQuantity && isTotal && !has(UNIT_WORDS),
    tax: WITHOUT_TAX.test(header) ? 'without' : WITH_TAX.test(header) ? 'with' : null,
    isRate: RATE.test(header),
    ofPiece: has(UNIT_WORDS),
    afterDiscount: AFTER_DISCOUNT.test(header),
  };
}

export function isPriceWithTax(header: string): boolean {
  return (
    amountMeaning(header, false).tax === 'with' &&
    headerWords(header).some((word) => PRICE_WORDS.includes(word))
  );
}
