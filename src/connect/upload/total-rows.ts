import { figureIn } from './cells';
import type { FileRow } from './file-row';
import { headerWords } from './header-words';

const TOTAL = /^(?:(?:grand |sub ?)?totals?|sum|(?:اجمالي|مجموع)(?: .*)?)$/;

/** The rows that sell something: sheets also hold sums, below each invoice or at their end. */
export function withoutTotals(rows: readonly FileRow[]): FileRow[] {
  const sold: FileRow[] = [];
  for (const row of rows) if (!isTotal(row) && !isBareSum(row, sold)) sold.push(row);
  return sold;
}

function isTotal(row: FileRow): boolean {
  const number = row.text('invoice_no', 'invoice_number');
  // "INV-7 Total" is how spreadsheets name the sum of a group.
  if (number && !saysTotal(number) && !/\s(?:total|إجمالي|الإجمالي)$/i.test(number))
    return [row.text('item_name', 'item', 'description'), row.text('item_code', 'sku')].some(saysTotal);
  return row.cells.some(saysTotal);
}

function saysTotal(cell: string): boolean {
  return TOTAL.test(headerWords(cell).join(' '));
}

/** Figures without a word, one of them the sum of those above it. */
function isBareSum({ cells }: FileRow, above: readonly FileRow[]): boolean {
  const isSum = (cell: string, column: number) => {
    if (/^=(?:SUM|SUBTOTAL)\(/i.test(cell)) return true;
    const sum = above.reduce((total, row) => total + (figureIn(row.cells[column] ?? '') ?? 0), 0);
    return cell !== '' && sum > 0 && Math.abs(sum - Number(figureIn(cell))) < 0.01;
  };
  const isBare = cells.every((cell) => cell === '' || cell.startsWith('=') || figureIn(cell) !== null);
  return isBare && cells.some(isSum);
}
