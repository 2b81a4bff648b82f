import { figureIn } from './columns/cells';
import { headerWords } from './columns/header-words';
import { type FileRow, NUMBER } from './file-row';

/** Whole cells: works are also sold "as a total of …". */
const TOTAL =
  /^(?:(?:grand |sub ?)?totals?|sum|(?:اجمالي|مجموع)(?: (?:عام|كلي|نهائي|فاتوره|فواتير|مبيعات|شامل ضريبه))?)$/;

/** The rows that sell something: sheets also hold remarks, and sums below each invoice or at their end. */
export function withoutTotals(rows: readonly FileRow[]): FileRow[] {
  const sold: FileRow[] = [];
  for (const row of rows) {
    const number = row.text(...NUMBER);
    const isSold = number ? !isNoInvoice(number, row) : !row.cells.some(saysTotal) && !isAside(row, sold);
    if (isSold) sold.push(row);
  }
  return sold;
}

const GROUP_TOTAL = /^(?:total|(?:ال)?[إا]جمال[يى])\s|\s(?:total|(?:ال)?[إا]جمال[يى])$/i;

const ITEM = [
  ['item_name', 'item', 'description'],
  ['item_code', 'sku'],
] as const;

/** "INV-7 Total" and "إجمالي النور" are how spreadsheets name the sum of a group. */
function isNoInvoice(number: string, row: FileRow): boolean {
  if (saysTotal(number) || GROUP_TOTAL.test(number)) return true;
  // A remark below the table, or a number that was written ahead.
  if (row.cells.filter(Boolean).length === 1) return true;
  return ITEM.some((names) => saysTotal(row.text(...names)));
}

/** Without a number, and either nothing that is sold or a sum. */
function isAside(row: FileRow, above: readonly FileRow[]): boolean {
  const hasItem = ITEM.some((names) => row.text(...names) !== '');
  if (!hasItem && row.cells.some((cell) => GROUP_TOTAL.test(cell))) return true;
  const sold = [...ITEM, ['qty'], ['unit_price', 'price']] as const;
  return sold.every((names) => row.text(...names) === '') || isBareSum(row, above);
}

function saysTotal(cell: string): boolean {
  return TOTAL.test(headerWords(cell).join(' '));
}

/** Figures without a word, each of them the sum of those above it. */
function isBareSum({ cells }: FileRow, above: readonly FileRow[]): boolean {
  const isSum = (cell: string, column: number) => {
    if (cell === '' || /^=(?:SUM|SUBTOTAL)\(/i.test(cell)) return true;
    const figure = figureIn(cell);
    if (figure === null) return false;
    const sum = above.reduce((total, row) => total + (figureIn(row.cells[column] ?? '') ?? 0), 0);
    return Math.abs(sum - figure) < 0.01;
  };
  return above.length > 1 && cells.every(isSum);
}
