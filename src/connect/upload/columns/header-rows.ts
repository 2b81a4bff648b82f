import type { NumberedRow } from '../../reader/csv';
import { withBuyersAbove } from './buyers-above';
import { figureIn } from './cells';
import { fieldNamed, fieldSpokenOf } from './fields';

/** The rows of a sheet below its title and the company's name. */
export interface Table {
  /** As the sheet names its columns; empty for one without a name. */
  headers: string[];
  rows: NumberedRow[];
}

const TITLE_ROWS = 20;

/** With what stands above it; null where no row looks like headers. */
export function tableIn(rows: readonly NumberedRow[]): (Table & { titles: string[] }) | null {
  const named = ({ cells }: NumberedRow) => new Set(cells.map(fieldNamed).filter(Boolean)).size;
  const place = rows.slice(0, TITLE_ROWS).findIndex((row) => named(row) >= 3);
  if (place < 0) return null;
  const isSecond = place > 0 && isSecondLine(rows[place]!, rows[place - 1]!);
  const start = isSecond ? place - 1 : place;
  const titles = rows.slice(0, start);
  const table = tableFrom(rows.slice(start));
  const end = titles.at(-1)?.row ?? 0;
  // A title may name the buyer of all rows.
  const below = withBuyersAbove([...titles, ...table.rows]).filter(({ row }) => row > end);
  return { ...table, rows: below, titles: titles.flatMap(({ cells }) => cells) };
}

/** The table whose headers are the first row, or the first two: the upper then names what columns have in common. */
export function tableFrom([first, second, ...others]: readonly NumberedRow[]): Table {
  const upper = (first?.cells ?? []).map((cell) => cell.trim());
  if (!first || !second || !isSecondLine(second, first))
    return { headers: upper, rows: second ? [second, ...others] : [] };
  let group = '';
  const headers = Array.from({ length: Math.max(upper.length, second.cells.length) }, (_, column) => {
    const above = upper[column] ?? '';
    const below = second.cells[column]?.trim() ?? '';
    group = above || group;
    return below === '' ? above : fieldNamed(below) ? below : `${group} ${below}`;
  });
  return { headers, rows: others };
}

/** It names columns, but none where the upper one names the number of the invoice. */
function isSecondLine({ cells }: NumberedRow, upper: NumberedRow): boolean {
  const fieldOf = (cell: string) => fieldNamed(cell) ?? fieldSpokenOf(cell);
  const number = upper.cells.findIndex((header) => fieldOf(header) === 'invoice_no');
  return (
    number >= 0 &&
    !cells[number]?.trim() &&
    cells.every((cell) => figureIn(cell) === null) &&
    cells.some(fieldOf)
  );
}
