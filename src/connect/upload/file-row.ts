import type { NumberedRow } from '../reader/csv';
import type { UploadField } from './fields';
import type { RowProblem } from './messages';

/** Older pages name some fields otherwise. */
type AnyField = UploadField | 'invoice_number' | 'price' | 'sku' | 'item' | 'description';

/** One row of the file, read by field. */
export interface FileRow {
  /** The number that the spreadsheet shows. */
  row: number;
  /** What the reader could not make sense of. */
  problems: RowProblem[];
  /** The trimmed text; of several names the first that has a column counts, even where its cell is empty. */
  text(...names: AnyField[]): string;
  /** What `reader` makes of the text, or `fallback` for an empty cell and, with a problem, for a bad one. */
  read<T>(names: readonly AnyField[], reader: (text: string) => T | null, fallback: T, code: string): T;
}

export function* fileRows(
  headers: readonly string[],
  dataRows: readonly NumberedRow[],
  fields: Partial<Record<string, string>>,
): Generator<FileRow> {
  // Of two columns with one header the later one is read.
  const columns = new Map(headers.map((header, column) => [header, column]));
  const columnOf = (names: readonly AnyField[]) =>
    names.map((name) => columns.get(fields[name] ?? '')).find((column) => column !== undefined) ?? -1;

  for (const { row, cells } of dataRows) {
    if (cells.every((cell) => cell.trim() === '')) continue;
    const problems: RowProblem[] = [];
    const text = (...names: AnyField[]) => (cells[columnOf(names)] ?? '').trim();
    yield {
      row,
      problems,
      text,
      read(names, reader, fallback, code) {
        const given = text(...names);
        const found = given === '' ? fallback : reader(given);
        if (found !== null) return found;
        problems.push({ row, code, column: headers[columnOf(names)] });
        return fallback;
      },
    };
  }
}
