import { headerWords } from './header-words';

/**
 * What the amounts of a column are, as far as its header tells. Taken for prices before tax, those of other
 * columns would change the invoice.
 */
export interface AmountMeaning {
  /** Of the whole line, all pieces together. */
  ofLine: boolean;
  withTax: boolean;
  /** Percent instead of pounds. */
  isRate: boolean;
}

const WITHOUT_TAX = /غير شامل|بدون|قبل|excl|before|without|\bnet\b/i;
const WITH_TAX = /شامل|بعد (?:ال)?(?:ضريب|قيم)|incl|gross|(?:after|with)[ _](?:tax|vat)/i;
const LINE_WORDS = ['amount', 'total', 'subtotal', 'اجمالي', 'مبلغ', 'مجموع', 'قيمه'];
const UNIT_WORDS = ['unit', 'وحده', 'قطعه', 'piece'];
const RATE = /%|٪|percent|\brate\b|نسب/i;

export function amountMeaning(header: string, hasQuantity: boolean): AmountMeaning {
  const words = headerWords(header);
  const has = (known: readonly string[]) => words.some((word) => known.includes(word));
  return {
    ofLine: hasQuantity && has(LINE_WORDS) && !has(UNIT_WORDS),
    withTax: WITH_TAX.test(header) && !WITHOUT_TAX.test(header),
    isRate: RATE.test(header),
  };
}
