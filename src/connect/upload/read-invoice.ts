import { roundingOf } from '../../documents/total-problem';
import type { AmountMeaning } from './columns/amount-columns';
import { figureFrom0, figureIn } from './columns/cells';
import type { FileRow } from './file-row';
import type { FileLine } from './lines';

/** A row with what it sells. */
export interface SoldRow {
  row: FileRow;
  line: FileLine;
  /** Others stand between it and the rows above with its number, which may be that of another till. */
  isApart: boolean;
}

/** What a column may hold: the prices as they stand, before tax, less discounts; their tax; what the buyer pays. */
export type Sum = 'listed' | 'sales' | 'net' | 'tax' | 'gross';

/** An invoice as it was read, to be compared with the other columns of its rows. */
export interface ReadInvoice {
  sold: readonly SoldRow[];
  sums: Readonly<Record<Sum, number>>;
  isTaxed: boolean;
  /** What a column says of it; dashes say nothing. */
  cellsIn(column: number): readonly string[];
  /** Its figures added up and, where all rows have the same one, that. Empty for what can't be read. */
  toldBy(column: number): readonly number[];
  comesTo(column: number, sums: readonly Sum[]): boolean;
  /** Whether a column has the total of several rows, or that of each; null for neither. */
  totalsIn(column: number): 'whole' | 'parts' | null;
  /** Whether the column holds the discounts that were read, in pounds or percent. */
  isDiscountIn(column: number, meaning: AmountMeaning): boolean;
}

/** Totals may lack what `keptBack` columns hold: a tax withheld, or what was paid before. */
export function readInvoice(
  sold: readonly SoldRow[],
  withTax: boolean,
  keptBack: readonly (readonly number[])[],
): ReadInvoice {
  const sums = sumsOf(sold, withTax);
  const rounding = roundingOf(sold.length);
  const figures = new Map<number, readonly number[]>();
  const cellsIn = (column: number) =>
    sold.map(({ row }) => row.cells[column] ?? '').filter((cell) => !/^-*$/.test(cell));
  const toldBy = (column: number) => {
    const told = figures.get(column) ?? figuresOf(cellsIn(column));
    figures.set(column, told);
    return told;
  };
  const missing = keptBack.map((columns) =>
    columns.reduce((sum, column) => sum + (toldBy(column)[0] ?? 0), 0),
  );
  const isNear = (figure: number | undefined, sum: Sum) =>
    figure !== undefined &&
    [0, ...(sum === 'gross' ? missing : [])].some((more) => Math.abs(figure + more - sums[sum]) <= rounding);
  return {
    sold,
    sums,
    isTaxed: sums.tax > rounding,
    cellsIn,
    toldBy,
    comesTo: (column, wanted) => toldBy(column).some((figure) => wanted.some((sum) => isNear(figure, sum))),
    totalsIn(column) {
      const [together, each] = toldBy(column);
      const isPart = sold.length > 1 && cellsIn(column).length > 1;
      if (sold.length > 1 && isNear(isPart ? each : together, 'gross')) return 'whole';
      return isPart && isNear(together, 'gross') ? 'parts' : null;
    },
    isDiscountIn: (column, { isRate, ofPiece }) =>
      sold.every(({ row, line: { quantity, price, discount, vatRate } }) => {
        const cell = row.cells[column] ?? '';
        const figure = figureFrom0(cell.replace(/[%٪]$/, '')) ?? 0;
        const pounds = withTax ? discount * (1 + vatRate / 100) : discount;
        const share = discount / (quantity * price);
        const known =
          isRate || /[%٪]$/.test(cell) ? [share, share * 100] : [ofPiece ? pounds / quantity : pounds];
        return known.some((own) => Math.abs(own - figure) <= 0.011);
      }),
  };
}

function sumsOf(sold: readonly SoldRow[], withTax: boolean): Record<Sum, number> {
  const sums = { listed: 0, sales: 0, net: 0, tax: 0, gross: 0 };
  for (const { line } of sold) {
    const sales = line.quantity * line.price;
    const net = sales - line.discount;
    const rate = line.vatRate / 100;
    sums.listed += withTax ? sales * (1 + rate) : sales;
    sums.sales += sales;
    sums.net += net;
    sums.tax += net * rate;
    sums.gross += net * (1 + rate);
  }
  return sums;
}

function figuresOf(cells: readonly string[]): readonly number[] {
  // Beside other figures a comma of a total can only part thousands.
  const figures = cells.map((cell) => figureIn(cell.replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')));
  const known = figures.filter((figure) => figure !== null);
  if (known.length < cells.length || known.length === 0) return [];
  const sum = known.reduce((total, figure) => total + figure, 0);
  return known.every((figure) => figure === known[0]) ? [sum, known[0]!] : [sum];
}
