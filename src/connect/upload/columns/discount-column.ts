import type { RowFault } from '../../../queue/problem-texts';
import { amountMeaning } from './amount-columns';
import { figureFrom0 } from './cells';
import { says } from './words';

interface Sold {
  quantity: number;
  /** Pounds, all pieces together. */
  sales: number;
}

export interface DiscountReader {
  /** Pounds off the whole line; null for what can't be told. */
  read(cell: string, sold: Sold): number | null;
  /** Why it can't. */
  code: RowFault;
}

/** How to read the discounts of a file's column: in pounds or percent, off the line or each piece. */
export function discountReader(column: readonly string[], header: string): DiscountReader {
  const { isRate, ofPiece } = amountMeaning(header, false);
  const given = column.filter((cell) => cell !== '' && figureFrom0(cell) !== 0);
  // 0.1 is how a sheet keeps ten percent, unless others of the column say that they are whole percents.
  const areFractions = given.length > 0 && given.every((cell) => (figureFrom0(cell) ?? 1) < 1);
  const isUnclear = areFractions && !(isRate || ofPiece || says(header, 'pounds'));
  return {
    code: isUnclear ? 'DISCOUNT_UNCLEAR' : 'DISCOUNT_INVALID',
    read(cell, { quantity, sales }) {
      if (cell === '') return 0;
      const figure = figureFrom0(cell.replace(/[%٪]$/, ''));
      if (figure === null || (isUnclear && figure > 0)) return null;
      const share = isRate && areFractions ? figure : figure / 100;
      const discount = isRate || /[%٪]$/.test(cell) ? sales * share : figure * (ofPiece ? quantity : 1);
      return discount <= sales ? discount : null;
    },
  };
}
