import type { NumberedRow } from '../reader/csv';
import { isForeignMoney } from '../reader/foreign-money';
import type { UploadField } from './columns/fields';
import { stateReader } from './columns/row-state';
import { withPlainFigures } from './columns/thousands';
import type { RowProblem } from './messages';

/** Older pages name some fields otherwise. */
type AnyField = UploadField | 'invoice_number' | 'price' | 'sku' | 'item' | 'description';

export const NUMBER = ['invoice_no', 'invoice_number'] as const;

/** One row of the file, read by field. */
export interface FileRow {
  /** The number that the spreadsheet shows. */
  row: number;
  sheet?: string;
  cells: readonly string[];
  /** What the reader could not make sense of. */
  problems: RowProblem[];
  /** The trimmed text; of several names the first that has a column counts, even where its cell is empty. */
  text(...names: AnyField[]): string;
  /** Whether the cell is one with that of the row above. */
  isJoined(...names: AnyField[]): boolean;
  /** Empty for a field without a column. */
  header(...names: AnyField[]): string;
  /**
   * What `reader` makes of the cell, also of an empty one; `otherwise` without a column and, with a problem, for
   * a cell that it can't read.
   */
  read<T>(names: readonly AnyField[], reader: (text: string) => T | null, otherwise: T, code: string): T;
  fault(names: readonly AnyField[], code: string): void;
  faultIn(column: number, code: string): void;
  /** The column that says that the invoice was called off; null for a row that stands. */
  calledOffIn: number | null;
}

/** Marks of direction, which Arabic sheets hold among the digits. */
const INVISIBLE = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
/** A formula that was saved without its result, or whose result is an error. */
export const NO_RESULT = /^(?:=|#(?:N\/A|REF!|VALUE!|DIV\/0!|NAME\?|NUM!|NULL!|SPILL!))/;

/** Also where no field takes it, as of two columns for it. */
const CURRENCY = /\bcurr|عمل[ةه]/i;

export function* fileRows(
  headers: readonly string[],
  dataRows: readonly NumberedRow[],
  fields: Partial<Record<string, string>>,
): Generator<FileRow> {
  const columns = new Map(headers.map((header, column) => [header, column]));
  const columnOf = (names: readonly AnyField[]) =>
    names.map((name) => columns.get(fields[name] ?? '')).find((column) => column !== undefined) ?? -1;

  const ofFields = Object.entries(fields).flatMap(([field, header]) => {
    const column = columns.get(header ?? '');
    return column === undefined ? [] : [[field, column] as const];
  });
  const mapped = new Set(ofFields.map(([, column]) => column));
  const stateOf = headers.map(stateReader);
  const namesMoney = headers.map((header, column) => !mapped.has(column) && CURRENCY.test(header));
  const visible = dataRows.map((row) => ({
    ...row,
    cells: row.cells.map((cell) => cell.replace(INVISIBLE, '').trim()),
  }));
  for (const { row, sheet, cells, joined, doubt } of withPlainFigures(visible, new Map(ofFields))) {
    // Headers may stand again on each page.
    if (cells.every((cell, column) => cell === '' || cell === headers[column])) continue;
    const problems: RowProblem[] = [];
    const fault = (column: number, code: string) => {
      problems.push({ row, sheet, code, ...(headers[column] && { column: headers[column] }) });
    };
    if (doubt) fault(-1, doubt);
    const states = cells.map((cell, column) => (mapped.has(column) ? null : stateOf[column]?.(cell)));
    for (const [column, cell] of cells.entries())
      if (mapped.has(column) && NO_RESULT.test(cell)) fault(column, 'CELL_WITHOUT_RESULT');
      else if (states[column] === 'noSale') fault(column, 'ROW_IS_NO_SALE');
      else if (namesMoney[column] && isForeignMoney(cell)) fault(column, 'CURRENCY_NOT_EGP');
    const calledOffIn = states.indexOf('calledOff');
    yield {
      calledOffIn: calledOffIn < 0 ? null : calledOffIn,
      row,
      sheet,
      cells,
      problems,
      text: (...names) => cells[columnOf(names)] ?? '',
      header: (...names) => headers[columnOf(names)] ?? '',
      isJoined: (...names) => joined?.has(columnOf(names)) === true,
      fault: (names, code) => fault(columnOf(names), code),
      faultIn: fault,
      read(names, reader, otherwise, code) {
        const column = columnOf(names);
        const text = cells[column] ?? '';
        if (column < 0 || NO_RESULT.test(text)) return otherwise;
        const found = reader(text);
        if (found !== null) return found;
        fault(column, code);
        return otherwise;
      },
    };
  }
}
