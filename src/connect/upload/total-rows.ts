import { figureIn } from './columns/cells';
import { says } from './columns/words';
import { type FileRow, ITEM } from './file-row';

/** What the sold rows above one come to. */
interface Above {
  rows: number;
  /** By column. */
  sums: number[];
}

/** The rows that sell something: sheets also hold remarks, and sums below each invoice or at their end. */
export function withoutTotals(rows: readonly FileRow[]): FileRow[] {
  const above: Above = { rows: 0, sums: [] };
  return rows.filter((row) => {
    const { number, cells } = row;
    const isSold = number
      ? !isNoInvoice(number, row)
      : !cells.some((cell) => says(cell, 'sum')) && !isAside(row, above);
    if (isSold) {
      above.rows++;
      for (const [column, cell] of cells.entries())
        above.sums[column] = (above.sums[column] ?? 0) + (figureIn(cell) ?? 0);
    }
    return isSold;
  });
}

/** "INV-7 Total" and "إجمالي النور" are how spreadsheets name the sum of a group. */
function isNoInvoice(number: string, row: FileRow): boolean {
  if (says(number, 'sum', 'sumOfGroup')) return true;
  // A remark below the table, or a number that was written ahead.
  if (row.cells.filter(Boolean).length === 1) return true;
  return ITEM.some((names) => says(row.text(...names), 'sum'));
}

/** Without a number, and either nothing that is sold or a sum. */
function isAside(row: FileRow, above: Above): boolean {
  const hasItem = ITEM.some((names) => row.text(...names) !== '');
  if (!hasItem && row.cells.some((cell) => says(cell, 'sumOfGroup'))) return true;
  const sold = [...ITEM, ['qty'], ['unit_price', 'price']] as const;
  return sold.every((names) => row.text(...names) === '') || isBareSum(row, above);
}

/** Figures without a word, each of them the sum of those above it. */
function isBareSum({ cells }: FileRow, { rows, sums }: Above): boolean {
  const isSum = (cell: string, column: number) => {
    if (cell === '' || /^=(?:SUM|SUBTOTAL)\(/i.test(cell)) return true;
    const figure = figureIn(cell);
    return figure !== null && Math.abs((sums[column] ?? 0) - figure) < 0.01;
  };
  return rows > 1 && cells.every(isSum);
}
