import { westernDigits } from '../../../shared/typed-figure';
import type { NumberedRow } from '../../reader/csv';

const PRICES = ['unit_price', 'price'];
const FIGURES = [...PRICES, 'qty', 'discount', 'vat'];

const HAS_COMMA = /\d,\d/;
/** "12,500" and "1,250.00", with or without a word for pounds. */
const GROUPED = /^\D*[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?\D*$/;

/**
 * The rows without the commas that part thousands in their figures. A single "1,250" may also be one and a
 * quarter; but a file is written in one way, and nobody gives all prices to a tenth of a piastre.
 */
export function withPlainFigures(
  rows: readonly NumberedRow[],
  columns: ReadonlyMap<string, number>,
): readonly NumberedRow[] {
  const withComma = (fields: readonly string[]) =>
    fields.flatMap((field) => {
      const column = columns.get(field) ?? -1;
      return rows
        .map(({ cells }) => westernDigits(cells[column] ?? ''))
        .filter((cell) => HAS_COMMA.test(cell));
    });
  if (withComma(PRICES).length === 0 || !withComma(FIGURES).every((cell) => GROUPED.test(cell))) return rows;
  const texts = new Set(
    [...columns].filter(([field]) => !FIGURES.includes(field)).map(([, column]) => column),
  );
  const plain = (cell: string, column: number) =>
    texts.has(column) ? cell : westernDigits(cell).replace(/(?<=\d),(?=\d{3}(?!\d))/g, '');
  return rows.map((row) => ({ ...row, cells: row.cells.map(plain) }));
}
