import { isForeignMoney } from '../../reader/foreign-money';
import type { UploadMapping } from '../messages';
import { amountMeaning } from './amount-columns';
import { headerWords } from './header-words';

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

/** What a file says of its totals, beside what its fields hold. */
export interface OwnTotals {
  headers: readonly string[];
  columns: readonly TotalColumn[];
  /** Columns of a tax that the buyer keeps back: totals less it are no other totals of the invoice. */
  withheld: readonly number[];
  /** Columns of what he may pay beside the rows, such as the delivery. */
  charges: readonly number[];
}

export function ownTotals(headers: readonly string[], mapping: UploadMapping): OwnTotals {
  return {
    headers,
    columns: totalColumns(headers, mapping),
    withheld: columnsNamed(headers, WITHHELD),
    charges: columnsNamed(headers, CHARGE),
  };
}

function totalColumns(headers: readonly string[], { fields, price_tax }: UploadMapping): TotalColumn[] {
  const taken = Object.values(fields);
  const price = headers.indexOf(fields.unit_price ?? fields.price ?? '');
  const vat = headers.indexOf(fields.vat ?? '');
  const totals = [...headers.entries()].filter(([, header]) => !taken.includes(header) && isTotal(header));
  const hasSubtotal = totals.some(([, header]) => isSubtotal(header));
  const placeOf = (column: number): Place => {
    if (price_tax) return 'beforeTax';
    if (vat >= 0 && column > vat) return 'behindTax';
    if (vat >= 0 && column > price) return 'beforeTax';
    return hasSubtotal ? 'behindTax' : 'anywhere';
  };
  const read = totals.map(([column, header]) => ({ column, header, ...meaningOf(header, placeOf(column)) }));
  const hasWhole = read.some(({ header, sums }) => sums.includes('gross') && !isSubtotal(header));
  // Some shops have the tax in their subtotals, too: the total beside them tells.
  const found = read.map((total) =>
    hasWhole && isSubtotal(total.header) ? { ...total, sums: ANY, isClear: false } : total,
  );
  const inPounds = found.filter(({ header }) => !isForeignMoney(header));
  return inPounds.length > 0 ? inPounds : found;
}

const WITHHELD = /خصم \d|منبع|ارباح تجاريه|تحت حساب|خصم واضافه|\b(?:withh\w*|wht)\b/;

const CHARGE =
  /^(?:(?:order )?(?:delivery|shipping|freight|handling|service)(?: (?:fees?|charges?|cost|amount))*|(?:(?:مصاريف|رسوم|تكلفه|قيمه|خدمه) )?(?:توصيل|شحن|نقل|تركيب))$/;

function columnsNamed(headers: readonly string[], name: RegExp): number[] {
  return [...headers.keys()].filter((column) => name.test(headerWords(headers[column]!).join(' ')));
}

/** Any other word makes it another total: of pieces, costs or payments. */
function isTotal(given: string): boolean {
  // "الإجمالي شامل 14%" is no rate.
  const header = given.replace(/(?<![\d٠-٩])[\d٠-٩]+ ?[%٪]/g, '');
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
