import { roundingOf } from '../../documents/total-problem';
import { isForeignMoney } from '../reader/foreign-money';
import { figureFrom0, figureIn } from './columns/cells';
import type { OwnTotals, Sum, TotalColumn } from './columns/total-columns';
import { type FileRow, NO_RESULT, NUMBER } from './file-row';
import type { FileLine } from './lines';
import type { RowProblem } from './messages';

/** How the amounts of a file were taken. */
export interface PriceReading {
  withTax: boolean;
  /** The file or its owner says so; else only its totals can tell. */
  isSure: boolean;
}

/** What keeps an invoice back whose own file gives it another total. */
export function totalFault(
  sold: readonly { row: FileRow; line: FileLine }[],
  { headers, columns, withheld, charges }: OwnTotals,
  { withTax, isSure }: PriceReading,
): RowProblem | null {
  const read = sumsOf(sold.map(({ line }) => line));
  const rounding = roundingOf(sold.length);
  const sumIn = (column: number) =>
    sold.reduce((sum, { row }) => sum + (figureFrom0(row.cells[column] ?? '') ?? 0), 0);
  const keptBack = withheld.reduce((sum, column) => sum + sumIn(column), 0);
  const fault = ({ column }: { column: number }, code: string, more = {}): RowProblem => ({
    row: sold[0]!.row.row,
    sheet: sold[0]!.row.sheet,
    column: headers[column],
    code,
    ...more,
  });
  let unclear: TotalColumn | null = null;
  let isClear = isSure;
  // The last total that is all of what was read.
  let whole = -1;
  for (const total of columns) {
    const cells = sold.map(({ row }) => row.cells[total.column] ?? '').filter((cell) => !/^-*$/.test(cell));
    if (cells.length === 0) continue;
    if (cells.some((cell) => NO_RESULT.test(cell))) return fault(total, 'CELL_WITHOUT_RESULT');
    if ([total.header, ...cells].some(isForeignMoney)) return fault(total, 'CURRENCY_NOT_EGP');
    const told = toldBy(cells);
    const isNear = (figure: number, sum: Sum) => Math.abs(figure - read[sum]) <= rounding;
    const equals = (sum: Sum) =>
      told.some((figure) => isNear(figure, sum) || (sum === 'gross' && isNear(figure + keptBack, sum)));
    if (!total.sums.some(equals)) {
      const expected = read[total.sums.at(-1)!];
      const [closest] = told.sort((a, b) => Math.abs(a - expected) - Math.abs(b - expected));
      return fault(total, 'TOTALS_DO_NOT_ADD_UP', { in_file: closest, read: Number(expected.toFixed(2)) });
    }
    if (equals('gross')) whole = total.column;
    if (total.isClear || equals('gross') !== withTax) isClear = true;
    else unclear ??= total;
  }
  const charge = charges.find((column) => column > whole && sumIn(column) > 0);
  if (charge !== undefined) return fault({ column: charge }, 'CHARGE_LEFT_OUT');
  return unclear && !isClear && read.tax > rounding ? fault(unclear, 'PRICE_TAX_UNCLEAR') : null;
}

/** Whether the rows without a number are lines of the one above: then its total stands beside its number alone. */
export function coversAll(sold: readonly { row: FileRow }[], { columns }: OwnTotals): boolean {
  const hasNumber = (row: FileRow) => row.text(...NUMBER) !== '';
  const isTold = ({ column }: TotalColumn) =>
    sold.every(({ row }) => hasNumber(row) === Boolean(row.cells[column]));
  return hasNumber(sold[0]!.row) && columns.some(isTold);
}

function sumsOf(lines: readonly FileLine[]): Record<Sum, number> {
  const sums = { sales: 0, net: 0, tax: 0, gross: 0 };
  for (const { quantity, price, discount, vatRate } of lines) {
    const net = quantity * price - discount;
    const tax = (net * vatRate) / 100;
    sums.sales += quantity * price;
    sums.net += net;
    sums.tax += tax;
    sums.gross += net + tax;
  }
  return sums;
}

/** The total of an invoice stands in one of its rows or in each; those of its lines have to be added up. */
function toldBy(cells: readonly string[]): number[] {
  // Beside other figures a comma of a total can only part thousands.
  const figures = cells.map((cell) => figureIn(cell.replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')));
  const known = figures.filter((figure) => figure !== null);
  if (known.length < cells.length) return [];
  const sum = known.reduce((total, figure) => total + figure, 0);
  return known.every((figure) => figure === known[0]) ? [sum, known[0]!] : [sum];
}
