import type { RowFault } from '../../queue/problem-texts';
import type { NumberedRow } from '../reader/csv';
import { NO_RESULT } from './columns/cells';
import type { UploadField } from './columns/fields';
import type { RowProblem } from './messages';

/** Older pages name some fields otherwise. */
type AnyField = UploadField | 'invoice_number' | 'price' | 'sku' | 'item' | 'description';

export const NUMBER = ['invoice_no', 'invoice_number'] as const;
export const ITEM = [
  ['item_name', 'item', 'description'],
  ['item_code', 'sku'],
] as const;

/** Which column holds which field. */
export interface Columns {
  headers: readonly string[];
  /** Of several names the first that has a column counts, even where its cell is empty; -1 for none. */
  of(names: readonly AnyField[]): number;
}

/** One row of the file, read by field. */
export class FileRow {
  /** The number that the spreadsheet shows. */
  readonly row: number;
  readonly sheet: string | undefined;
  /** Of the invoice, as the owner sees it; empty for none. */
  readonly number: string;
  /** The same as it is stored, by which earlier versions took it in. */
  readonly storedNumber: string;
  /** What the reader could not make sense of. */
  readonly problems: RowProblem[] = [];
  /** The column that says that the invoice was called off; null for a row that stands. */
  calledOffIn: number | null = null;

  constructor(
    private readonly columns: Columns,
    private readonly given: NumberedRow,
    /** Whom the row names elsewhere than in the buyer's columns. */
    private readonly buyer: NumberedRow['buyer'],
  ) {
    const column = columns.of(NUMBER);
    this.row = given.row;
    this.sheet = given.sheet;
    this.storedNumber = given.cells[column] ?? '';
    this.number = given.shown?.get(column) ?? plainNumber(this.storedNumber);
    if (given.doubt) this.faultIn(-1, given.doubt);
  }

  get cells(): readonly string[] {
    return this.given.cells;
  }

  /** Its date is one of the workbook's own and shows no name of a month. */
  get isDayInFigures(): boolean {
    return this.given.daysInFigures?.has(this.columns.of(['date'])) === true;
  }

  /** The trimmed text. */
  text(...names: AnyField[]): string {
    return this.cells[this.columns.of(names)] || (this.buyer?.[names[0] as keyof typeof this.buyer] ?? '');
  }

  /** Whether the cell is one with that of the row above. */
  isJoined(...names: AnyField[]): boolean {
    return this.given.joined?.has(this.columns.of(names)) === true;
  }

  /** Empty for a field without a column. */
  header(...names: AnyField[]): string {
    return this.columns.headers[this.columns.of(names)] ?? '';
  }

  /**
   * What `reader` makes of the cell, also of an empty one; `otherwise` without a column and, with a problem, for
   * a cell that it can't read.
   */
  read<T>(
    names: readonly AnyField[],
    reader: (text: string) => T | null,
    otherwise: T,
    code: RowFault | ((text: string) => RowFault),
  ): T {
    const cell = this.text(...names);
    if ((this.columns.of(names) < 0 && !cell) || NO_RESULT.test(cell)) return otherwise;
    const found = reader(cell);
    if (found !== null) return found;
    this.fault(names, typeof code === 'string' ? code : code(cell));
    return otherwise;
  }

  fault(names: readonly AnyField[], code: RowFault): void {
    this.faultIn(this.columns.of(names), code);
  }

  faultIn(place: number, code: RowFault, text?: string): void {
    const { row, sheet } = this;
    const column = this.columns.headers[place];
    this.problems.push({ row, sheet, code, ...(column && { column }), ...(text && { text }) });
  }
}

/** Some programs write 1041 as "1041.0" or "1,041". */
function plainNumber(text: string): string {
  return /^(?:\d+\.0+|\d{1,3}(?:,\d{3})+)$/.test(text) ? text.replace(/\.0+$|,/g, '') : text;
}
