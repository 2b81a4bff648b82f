import type { NumberedRow } from '../reader/csv';
import { isForeignMoney } from '../reader/foreign-money';
import { figureIn, isBuyerNumber } from './columns/cells';
import { fieldNamed, fieldSpokenOf, type UploadField } from './columns/fields';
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

/** Which column holds which field. */
interface Columns {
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
    code: string | ((text: string) => string),
  ): T {
    const cell = this.text(...names);
    if ((this.columns.of(names) < 0 && !cell) || NO_RESULT.test(cell)) return otherwise;
    const found = reader(cell);
    if (found !== null) return found;
    this.fault(names, typeof code === 'string' ? code : code(cell));
    return otherwise;
  }

  fault(names: readonly AnyField[], code: string): void {
    this.faultIn(this.columns.of(names), code);
  }

  faultIn(place: number, code: string, text?: string): void {
    const { row, sheet } = this;
    const column = this.columns.headers[place];
    this.problems.push({ row, sheet, code, ...(column && { column }), ...(text && { text }) });
  }
}

/** Marks of direction, which Arabic sheets hold among the digits. */
const INVISIBLE = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
/** What a program leaves of a text in letters that it can't write. */
const LOST = /^[?\s]+$/;
/** A formula that was saved without its result, or whose result is an error. */
export const NO_RESULT = /^(?:=|#(?:N\/A|REF!|VALUE!|DIV\/0!|NAME\?|NUM!|NULL!|SPILL!))/;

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

/** Notes what the cells of a row say of it: called off, no sale, in other money, or without a result. */
function cellJudge(
  columns: Columns,
  rows: readonly NumberedRow[],
  mapped: ReadonlySet<number>,
): (row: FileRow) => void {
  const items = ITEM.map((names) => columns.of(names));
  const readers = columns.headers.map((header, column) => {
    const isMapped = mapped.has(column);
    const cells = () => rows.map((row) => row.cells[column] ?? '');
    // Also where no field takes it, as of two columns for it.
    const mayNameMoney = !isMapped && says(header, 'currency', 'remark');
    return {
      isMapped,
      stateOf: items.includes(column) ? () => null : stateReader(header, cells, isMapped),
      isForeign: says(header, 'exchange') ? isForeignRate : mayNameMoney ? isForeignMoney : () => false,
    };
  });
  return (row) => {
    for (let column = 0; column < readers.length; column++) {
      const cell = row.cells[column];
      if (!cell) continue;
      const { isMapped, stateOf, isForeign } = readers[column]!;
      const state = stateOf(cell);
      if (state === 'calledOff') row.calledOffIn ??= column;
      if (isMapped && NO_RESULT.test(cell)) row.faultIn(column, 'CELL_WITHOUT_RESULT');
      else if (state === 'noSale') row.faultIn(column, 'ROW_IS_NO_SALE', cell);
      else if (isForeign(cell)) row.faultIn(column, 'CURRENCY_NOT_EGP');
    }
  };
}

/** Pounds are changed for as many pounds. */
function isForeignRate(cell: string): boolean {
  return ![null, 0, 1].includes(figureIn(cell));
}

/** What a row says of its buyer in a line above it, or in a second column for numbers: persons often have their own. */
function buyersElsewhere(
  columns: Columns,
  mapped: ReadonlySet<number>,
): (row: NumberedRow) => NumberedRow['buyer'] {
  const [nameIn, numberIn] = [columns.of(['buyer_name']), columns.of(['buyer_tax_id'])];
  const isForNumbers = (header: string) => (fieldNamed(header) ?? fieldSpokenOf(header)) === 'buyer_tax_id';
  const others = [...columns.headers.keys()].filter(
    (column) => numberIn >= 0 && !mapped.has(column) && isForNumbers(columns.headers[column]!),
  );
  return ({ cells, buyer }) => {
    if (cells[numberIn]) return undefined;
    const number = others.find((column) => isBuyerNumber(cells[column] ?? ''));
    if (number !== undefined) return { buyer_tax_id: cells[number] };
    return cells[nameIn] ? undefined : buyer;
  };
}

/** Some programs write 1041 as "1041.0" or "1,041". */
function plainNumber(text: string): string {
  return /^(?:\d+\.0+|\d{1,3}(?:,\d{3})+)$/.test(text) ? text.replace(/\.0+$|,/g, '') : text;
}
