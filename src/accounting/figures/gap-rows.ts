import { r2 } from '../../tax-engine/cents';
import type { OpenBooks } from '../thread/open-books';
import type { openTaxOf } from './open-tax';

interface Months {
  fromYm: string;
  toYm: string;
}

/** The written documents of some months that count beside the portal's, though they may be one. */
export function doubtsOf({ twins }: OpenBooks, { fromYm, toYm }: Months) {
  const isWithin = ({ monthKey }: { monthKey: string }) => fromYm <= monthKey && monthKey <= toYm;
  return twins.filter(({ own, portal, isOpen }) => isOpen && (isWithin(own) || isWithin(portal)));
}

/** The lines that a file of figures has where they lack something, or may count it twice. */
export function gapRows(
  books: OpenBooks,
  { count, total }: ReturnType<typeof openTaxOf>,
  months: Months,
): [string, number][] {
  const doubts = doubtsOf(books, months);
  const doubted = doubts.reduce((sum, { own }) => r2(sum + own.totalAmount), 0);
  return [
    ...(count ? [[`مستندات لم تصل تفاصيل ضريبتها بعد (${count})، بإجمالي`, total] as [string, number]] : []),
    ...(doubts.length
      ? [[`مستندات مكتوبة قد تكون مكررة مع البوابة (${doubts.length})، بإجمالي`, doubted] as [string, number]]
      : []),
  ];
}
