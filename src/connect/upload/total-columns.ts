import { isForeignMoney } from '../reader/foreign-money';
import { amountMeaning } from './amount-columns';
import { headerWords } from './header-words';
import type { UploadMapping } from './messages';

/** What a total may be of: the prices, less their discounts, their tax, or what the buyer pays. */
export type Sum = 'sales' | 'net' | 'tax' | 'gross';

/** A column of totals that no field takes: what was read has to come to the same. */
export interface TotalColumn {
  column: number;
  header: string;
  /** The likeliest last. */
  sums: readonly Sum[];
  /** Whether it also tells prices before tax from those with it. */
  isClear: boolean;
}

const BEFORE_TAX = ['sales', 'net'] as const;
const ANY = ['sales', 'net', 'gross'] as const;

/** Words as `headerWords` writes them. */
const TOTAL = /^(?:(?:sub)?totals?|gross|grand|final|اجمالي|مجموع|نهائي)$/;
const AMOUNT = /^(?:amount|value|net|taxable|مبلغ|قيمه|صافي|وعاء)$/;
const UNTAXED = /^(?:subtotals?|untaxed|taxable|وعاء)$/;
const FINAL = /^(?:grand|final|نهائي)$/;
const TAX = /^و?(?:ال)?(?:tax|taxes|vat|added|ضريبه|مضافه)$/;
const DISCOUNT = /^و?(?:ال)?(?:disc|discounts?|خصم)$/;
const BOUND = /^و?(?:incl\w*|excl\w*|inc|ex|with|without|after|before|less|شامل[هة]?|غير|بعد|قبل|بدون)$/;
const BESIDE =
  /^(?:invoices?|order|line|item|row|sales?|selling|price|of|and|the|egp|le|l|e|فاتوره|سطر|بند|صنف|مبيعات|بيع|سعر|كلي|عام|جنيه|مصري|ج|م|جم)$/;

/** The totals that a file gives beside what its fields hold. */
export function totalColumns(
  headers: readonly string[],
  { fields, price_tax }: UploadMapping,
): TotalColumn[] {
  const taken = Object.values(fields);
  const price = headers.indexOf(fields.unit_price ?? fields.price ?? '');
  const vat = headers.indexOf(fields.vat ?? '');
  const found = headers.flatMap((header, column) => {
    if (taken.includes(header) || !isTotal(header)) return [];
    const place =
      vat < 0 ? 'anywhere' : column > vat ? 'behindTax' : column > price ? 'beforeTax' : 'anywhere';
    return [{ column, header, ...meaningOf(header, price_tax ? 'beforeTax' : place) }];
  });
  const inPounds = found.filter(({ header }) => !isForeignMoney(header));
  return inPounds.length > 0 ? inPounds : found;
}

/** Any other word makes it another total: of pieces, costs or payments. */
function isTotal(header: string): boolean {
  const words = headerWords(header);
  const has = (...known: RegExp[]) => words.some((word) => known.some((pattern) => pattern.test(word)));
  const { isRate, ofPiece } = amountMeaning(header, false);
  const isKnown = (word: string) =>
    [TOTAL, AMOUNT, UNTAXED, TAX, DISCOUNT, BOUND, BESIDE].some((known) => known.test(word)) ||
    isForeignMoney(word);
  return (
    has(TOTAL, AMOUNT) &&
    !isRate &&
    !ofPiece &&
    (!has(DISCOUNT) || has(BOUND)) &&
    // "ضريبة القيمة المضافة" may as well hold the rate.
    words.join(' ') !== 'ضريبه قيمه مضافه' &&
    words.every(isKnown)
  );
}

/** A total sums what stands before it in its row, unless its header says more. */
function meaningOf(
  header: string,
  place: 'beforeTax' | 'behindTax' | 'anywhere',
): Pick<TotalColumn, 'sums' | 'isClear'> {
  const words = headerWords(header);
  const has = (known: RegExp) => words.some((word) => known.test(word));
  const { tax } = amountMeaning(header, false);
  if (tax === 'without' || has(UNTAXED)) return { sums: BEFORE_TAX, isClear: true };
  if (tax === 'with') return { sums: ['gross'], isClear: true };
  if (has(TAX) && !has(BOUND)) return { sums: ['tax'], isClear: true };
  if (place === 'beforeTax' && !has(FINAL)) return { sums: ANY, isClear: true };
  if (place === 'behindTax' && has(TOTAL) && !has(DISCOUNT)) return { sums: ['gross'], isClear: true };
  return { sums: ANY, isClear: false };
}
