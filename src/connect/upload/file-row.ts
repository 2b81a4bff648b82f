import type { NumberedRow } from '../reader/csv';
import { isForeignMoney } from '../reader/foreign-money';
import { figureIn } from './columns/cells';
import type { UploadField } from './columns/fields';
import { stateReader } from './columns/row-state';
import { withPlainFigures } from './columns/thousands';
import { says } from './columns/words';
import type { RowProblem } from './messages';

/** Older pages name some fields otherwise. */
type AnyField = UploadField | 'invoice_number' | 'price' | 'sku' | 'item' | 'description';

export const NUMBER = ['invoice_no', 'invoice_number'] as const;
export const ITEM = [
  ['item_name', 'item', 'description'],
  ['item_code', 'sku'],
] as const;

/** One row of the file, read by field. */
export interface FileRow {
  /** The number that the spreadsheet shows. */
  row: number;
  sheet?: string;
  cells: readonly string[];
  /** Of the invoice, as the owner sees it; empty for none. */
  number: string;
  /** The same as it is stored, by which earlier versions took it in. */
  storedNumber: string;
  /** Its date is one of the workbook's own and shows no name of a month. */
  isDayInFigures: boolean;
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
  read<T>(
    names: readonly AnyField[],
    reader: (text: string) => T | null,
    otherwise: T,
    code: string | ((text: string) => string),
  ): T;
  fault(names: readonly AnyField[], code: string): void;
  faultIn(column: number, code: string, text?: string): void;
  /** The column that says that the invoice was called off; null for a row that stands. */
  calledOffIn: number | null;
}

/** Marks of direction, which Arabic sheets hold among the digits. */
const INVISIBLE = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
/** What a program leaves of a text in letters that it can't write. */
const LOST = /^[?\s]+$/;
/** A formula that was saved without its result, or whose result is an error. */
export const NO_RESULT = /^(?:=|#(?:N\/A|REF!|VALUE!|DIV\/0!|NAME\?|NUM!|NULL!|SPILL!))/;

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
  const numberIn = columnOf(NUMBER);
  const items = new Set(ITEM.map((names) => columnOf(names)));
  const visible = dataRows.map((row) => ({
    ...row,
    cells: row.cells.map((cell) => cell.replace(INVISIBLE, '').replace(LOST, '').trim()),
  }));
  const stateOf = headers.map((header, column) => {
    const cells = () => visible.map((row) => row.cells[column] ?? '');
    return items.has(column) ? () => null : stateReader(header, cells, mapped.has(column));
  });
  const isForeignIn = headers.map((header, column) => {
    if (says(header, 'exchange')) return (cell: string) => ![null, 0, 1].includes(figureIn(cell));
    // Also where no field takes it, as of two columns for it.
    return !mapped.has(column) && says(header, 'currency') ? isForeignMoney : () => false;
  });
  const buyerIn = (['buyer_name', 'buyer_tax_id'] as const).map((field) => columnOf([field]));
  for (const given of withPlainFigures(visible, new Map(ofFields))) {
    const { row, sheet, cells, joined, doubt, shown, daysInFigures } = given;
    const above = buyerIn.some((column) => cells[column]) ? undefined : given.buyer;
    // Headers may stand again on each page.
    if (cells.every((cell, column) => cell === '' || cell === headers[column])) continue;
    const problems: RowProblem[] = [];
    const fault = (column: number, code: string, text?: string) => {
      problems.push({
        row,
        sheet,
        code,
        ...(headers[column] && { column: headers[column] }),
        ...(text && { text }),
      });
    };
    if (doubt) fault(-1, doubt);
    const states = cells.map((cell, column) => stateOf[column]?.(cell));
    for (const [column, cell] of cells.entries())
      if (mapped.has(column) && NO_RESULT.test(cell)) fault(column, 'CELL_WITHOUT_RESULT');
      else if (states[column] === 'noSale') fault(column, 'ROW_IS_NO_SALE', cell);
      else if (isForeignIn[column]?.(cell)) fault(column, 'CURRENCY_NOT_EGP');
    const text = (...names: AnyField[]) =>
      cells[columnOf(names)] || (above?.[names[0] as keyof typeof above] ?? '');
    const storedNumber = cells[numberIn] ?? '';
    const calledOffIn = states.indexOf('calledOff');
    yield {
      calledOffIn: calledOffIn < 0 ? null : calledOffIn,
      row,
      sheet,
      cells,
      number: shown?.get(numberIn) ?? plainNumber(storedNumber),
      storedNumber,
      isDayInFigures: daysInFigures?.has(columnOf(['date'])) === true,
      problems,
      text,
      header: (...names) => headers[columnOf(names)] ?? '',
      isJoined: (...names) => joined?.has(columnOf(names)) === true,
      fault: (names, code) => fault(columnOf(names), code),
      faultIn: fault,
      read(names, reader, otherwise, code) {
        const column = columnOf(names);
        const cell = text(...names);
        if ((column < 0 && !cell) || NO_RESULT.test(cell)) return otherwise;
        const found = reader(cell);
        if (found !== null) return found;
        fault(column, typeof code === 'string' ? code : code(cell));
        return otherwise;
      },
    };
  }
}

/** Some programs write 1041 as "1041.0" or "1,041". */
function plainNumber(text: string): string {
  return /^(?:\d+\.0+|\d{1,3}(?:,\d{3})+)$/.test(text) ? text.replace(/\.0+$|,/g, '') : text;
}
