import { amountMeaning } from './amount-columns';
import { figureIn } from './cells';
import { says } from './words';

/** One of a file with a header of its own, as far as it was looked at. */
export interface Column {
  header: string;
  cells: readonly string[];
}

/** What a column holds may be missing or mistyped in some rows. */
export const MOSTLY = 0.8;

/** Whether its header names something else than a buyer or a quantity. */
export function holdsOther({ header }: Column): boolean {
  return (
    says(header, 'aside', 'contact', 'order', 'seller', 'ware', 'till', 'item_code', 'date') ||
    says(header, 'paid', 'charge', 'withheld', 'exchange', 'discount', 'vat', 'ofLine', 'currency') ||
    says(header, 'calledOff', 'returned', 'buyer_address', 'buyer_country')
  );
}

/**
 * The header of the quantities in a file that doesn't name them: they make its prices the amounts of another column.
 * Null where one of the `free` columns may hold them all the same, and undefined where each line has one piece.
 */
export function quantityIn(
  free: readonly Column[],
  columns: readonly Column[],
  price: Column | undefined,
): string | null | undefined {
  const mayBe = free.some((column) => areCounts(column) && !holdsOther(column));
  if (!price) return mayBe ? null : undefined;
  const prices = price.cells.map(figureOf);
  const amounts = columns.filter(
    ({ header, cells }) =>
      header !== price.header &&
      !says(header, 'price', 'ofPiece') &&
      cells.filter(Boolean).length >= cells.length * MOSTLY,
  );
  if (amountMeaning(price.header, true).ofLine || amounts.some((column) => areAmounts(column, prices)))
    return undefined;
  const found = free.find((column) => {
    const sales = column.cells.map((cell, row) => figureOf(cell) * prices[row]!);
    return amounts.some((other) => other !== column && areAmounts(other, sales));
  });
  return found?.header ?? (mayBe ? null : undefined);
}

/** Figures above zero, not all of them 1, and no list of the rows. */
function areCounts({ cells }: Column): boolean {
  const figures = cells.filter(Boolean).map(figureOf);
  const isList = figures.length > 1 && figures.slice(1).every((figure, row) => figure === figures[row]! + 1);
  const areAbove0 = figures.every((figure) => figure > 0) && figures.some((figure) => figure !== 1);
  return figures.length >= cells.length * MOSTLY && areAbove0 && !isList;
}

/** What a column may show of a line: its sales, or these with the usual tax. */
const SHARES = [1, 1.14];

function areAmounts({ cells }: Column, sales: readonly number[]): boolean {
  return SHARES.some((share) =>
    cells.every((cell, row) => cell === '' || Math.abs(figureOf(cell) - sales[row]! * share) < 0.011),
  );
}

/** What is no figure equals none. */
function figureOf(cell: string): number {
  return figureIn(cell) ?? Number.NaN;
}
