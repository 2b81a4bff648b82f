import type { UploadMapping } from '../messages';
import type { Sum } from '../read-invoice';
import { amountMeaning } from './amount-columns';
import { says } from './words';

/** What the total of a column may be of, as far as its header and place tell. */
export interface TotalMeaning {
  /** The likeliest last. */
  sums: readonly Sum[];
  /** They also tell prices before tax from those with it. */
  isClear: boolean;
  /** It stands where the tax is in it, if not by mistake. */
  isPaid?: boolean;
}

const ANY: readonly Sum[] = ['tax', 'listed', 'sales', 'net', 'gross'];

/** Whether a header speaks of what is to be paid, and not of pieces, costs or payments. */
export function isOwed(given: string): boolean {
  // "الإجمالي شامل 14%" is no rate.
  const header = given.replace(/(?<![\d٠-٩])[\d٠-٩]+ ?[%٪]/g, '');
  const isBound = says(header, 'bound');
  const { isRate, ofPiece } = amountMeaning(header, false);
  // "السعر النهائي" is that of a piece.
  const isPrice = ofPiece || (says(header, 'price') && !says(header, 'ofLine'));
  const isOther =
    isRate ||
    isPrice ||
    says(header, 'withheld') ||
    (!isBound && says(header, 'notOwed', 'seller', 'discount', 'charge'));
  return !isOther && says(header, 'total', 'ofLine', 'net');
}

/** A total sums what stands before it in its row, unless its header says more. */
export function totalMeanings(
  open: readonly number[],
  headers: readonly string[],
  { fields, price_tax }: UploadMapping,
  isSure: boolean,
): (column: number) => TotalMeaning {
  const price = headers.indexOf(fields.unit_price ?? fields.price ?? '');
  const vat = headers.indexOf(fields.vat ?? '');
  const subtotals = open.filter((column) => says(headers[column]!, 'subtotal'));
  const hasTotal = open.some((column) => isOwed(headers[column]!) && !subtotals.includes(column));
  return (column) => {
    const header = headers[column]!;
    const { tax } = amountMeaning(header, false);
    const isSubtotal = subtotals.includes(column);
    // Some shops have the tax in their subtotals, too: the total beside them tells.
    if (isSubtotal && hasTotal) return { sums: ANY, isClear: false };
    if (tax === 'without' || isSubtotal) return { sums: ['sales', 'net'], isClear: true };
    // "Gross" may as well stand for the prices before their discount.
    if (tax === 'with' && !/gross/i.test(header)) return { sums: ['gross'], isClear: true };
    const isBeforeTax = price_tax || (vat >= 0 && column > price && column < vat);
    if (isBeforeTax && !says(header, 'final')) return { sums: ANY, isClear: true };
    const isBehindTax = !price_tax && (vat >= 0 ? column > vat : subtotals.length > 0);
    const isPaid = isBehindTax && says(header, 'total') && !says(header, 'discount');
    return isPaid && isSure ? { sums: ['gross'], isClear: true } : { sums: ANY, isClear: false, isPaid };
  };
}
