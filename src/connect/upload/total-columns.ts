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
const SUBTOTAL = /^subtotals?$/;
const UNTAXED = /^(?:untaxed|taxable|وعاء)$/;
const FINAL = /^(?:grand|final|نهائي)$/;
const TAX = /^[وب]?(?:ال)?(?:tax|taxes|vat|added|ضريبه|مضافه)$/;
const DISCOUNT = /^و?(?:ال)?(?:disc|discounts?|خصم)$/;
const BOUND = /^و?(?:incl\w*|excl\w*|inc|ex|with|without|after|before|less|شامل[هة]?|غير|بعد|قبل|بدون)$/;
const BESIDE =
  /^(?:invoices?|order|line|item|row|sales?|selling|price|of|and|the|in|currency|signed|egp|le|l|e|فاتوره|سطر|بند|صنف|مبيعات|بيع|سعر|كلي|عام|جنيه|مصري|ج|م|جم)$/;

/** The totals that a file gives beside what its fields hold. */
export function totalColumns(
  headers: readonly string[],
  { fields, price_tax }: UploadMapping,
): TotalColumn[] {
  const taken = Object.values(fields);
  const price = headers.indexOf(fields.unit_price ?? fields.price ?? '');
  const vat = headers.indexOf(fields.vat ?? '');
  const hasSubtotal = headers.some((header) => !taken.includes(header) && isSubtotal(header));
  const placeOf = (column: number): Place => {
    if (price_tax) return 'beforeTax';
    if (vat >= 0 && column > vat) return 'behindTax';
    if (vat >= 0 && column > price) return 'beforeTax';
    return hasSubtotal ? 'behindTax' : 'anywhere';
  };
  const found = headers.flatMap((header, column) =>
    taken.includes(header) || !isTotal(header)
      ? []
      : [{ column, header, ...meaningOf(header, placeOf(column)) }],
  );
  // Some shops have the tax in their subtotals, too: the total beside them tells.
  if (found.some(({ header, sums }) => sums.includes('gross') && !isSubtotal(header)))
    for (const column of found)
      if (isSubtotal(column.header)) Object.assign(column, { sums: ANY, isClear: false });
  const inPounds = found.filter(({ header }) => !isForeignMoney(header));
  return inPounds.length > 0 ? inPounds : found;
}

const WITHHELD = /خصم \d|منبع|ارباح تجاريه|تحت حساب|خصم واضافه|\b(?:withh\w*|wht)\b/;

const CHARGE =
  /^(?:(?:order )?(?:delivery|shipping|freight|handling|service)(?: (?:fees?|charges?|cost|amount))*|(?:(?:مصاريف|رسوم|تكلفه|قيمه) )?(?:توصيل|شحن|نقل|تركيب))$/;

/** Columns of a tax that the buyer keeps back: totals less it are no other totals of the invoice. */
export function withheldColumns(headers: readonly string[]): number[] {
  return columnsNamed(headers, WITHHELD);
}

/** Columns of what may be charged beside the rows, such as the delivery. */
export function chargeColumns(headers: readonly string[]): number[] {
  return columnsNamed(headers, CHARGE);
}

function columnsNamed(headers: readonly string[], name: RegExp): number[] {
  return [...headers.keys()].filter((column) => name.test(headerWords(headers[column]!).join(' ')));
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

type Place = 'beforeTax' | 'behindTax' | 'anywhere';

function isSubtotal(header: string): boolean {
  return headerWords(header).some((word) => SUBTOTAL.test(word));
}

/** A total sums what stands before it in its row, unless its header says more. */
function meaningOf(header: string, place: Place): Pick<TotalColumn, 'sums' | 'isClear'> {
  const words = headerWords(header);
  const has = (known: RegExp) => words.some((word) => known.test(word));
  const { tax } = amountMeaning(header, false);
  if (tax === 'without' || has(UNTAXED) || isSubtotal(header)) return { sums: BEFORE_TAX, isClear: true };
  // "Gross" may as well stand for the prices before their discount.
  if (tax === 'with' && !/gross/i.test(header)) return { sums: ['gross'], isClear: true };
  if (has(TAX) && !has(BOUND)) return { sums: ['tax'], isClear: true };
  if (place === 'beforeTax' && !has(FINAL)) return { sums: ANY, isClear: true };
  if (place === 'behindTax' && has(TOTAL) && !has(DISCOUNT)) return { sums: ['gross'], isClear: true };
  return { sums: ANY, isClear: false };
}
