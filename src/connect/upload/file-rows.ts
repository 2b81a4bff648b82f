import type { NumberedRow } from '../reader/csv';
import { buyersElsewhere } from './buyers-elsewhere';
import { cellJudge } from './cell-judge';
import { withPlainFigures } from './columns/thousands';
import { type Columns, FileRow } from './file-row';

/** Marks of direction, which Arabic sheets hold among the digits. */
const INVISIBLE = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
/** What a program leaves of a text in letters that it can't write. */
const LOST = /^[?\s]+$/;

/** The rows below the headers, each with what its cells say against it. */
export function fileRows(
  headers: readonly string[],
  dataRows: readonly NumberedRow[],
  fields: Partial<Record<string, string>>,
): FileRow[] {
  const places = new Map(headers.map((header, column) => [header, column]));
  const ofFields = new Map(
    Object.entries(fields).flatMap(([field, header]) => {
      const column = places.get(header ?? '');
      return column === undefined ? [] : [[field, column] as const];
    }),
  );
  const columns: Columns = {
    headers,
    of(names) {
      for (const name of names) {
        const column = ofFields.get(name);
        if (column !== undefined) return column;
      }
      return -1;
    },
  };
  const visible = dataRows.map((row) => ({
    ...row,
    cells: row.cells.map((cell) => cell.replace(INVISIBLE, '').replace(LOST, '').trim()),
  }));
  const judge = cellJudge(columns, visible, new Set(ofFields.values()));
  const buyerOf = buyersElsewhere(columns, new Set(ofFields.values()));
  return (
    withPlainFigures(visible, ofFields)
      // Headers may stand again on each page.
      .filter(({ cells }) => cells.some((cell, column) => cell !== '' && cell !== headers[column]))
      .map((given) => {
        const row = new FileRow(columns, given, buyerOf(given));
        judge(row);
        return row;
      })
  );
}
