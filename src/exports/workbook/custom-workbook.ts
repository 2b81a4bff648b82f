import { asText, cut } from '../../shared/text';
import { numCell, STYLE, strCell } from './cells';
import { fittedColumns, rightToLeft } from './layout';
import { xlsxPackage } from './package';

export interface SheetSpec {
  /** Callers give each sheet another one. */
  name?: string;
  /** Texts and numbers, row by row; a missing value is an empty cell. */
  rows?: readonly (readonly unknown[])[];
  /** How many rows on top are headers; 1 unless given. */
  headerRows?: number;
  /** Rows that don't show, counted from 1. */
  hiddenRows?: Iterable<number>;
  /** Columns, counted from 0, whose texts become numbers where they read as such. */
  numericCols?: Iterable<number>;
  /** Right to left, unless false. */
  rtl?: boolean;
  /** A portal takes the sheet, which so far it knows without widths of columns. */
  isForUpload?: boolean;
}

const LONGEST_SHEET_NAME = 31;

/** An XLSX file in which a number is an amount and every other value stays the text that it is. */
export function buildCustomWorkbook(specs: readonly SheetSpec[]): Uint8Array<ArrayBuffer> {
  const sheets = specs.length ? specs : [{}];
  return xlsxPackage(
    sheets.map((spec, index) => ({
      name: sheetName(spec.name || `Sheet${index + 1}`),
      xml: layout(spec, index === 0) + sheetData(spec),
    })),
  );
}

function sheetName(name: string): string {
  return cut(name.replace(/[\\/?*[\]:]/g, '-'), LONGEST_SHEET_NAME);
}

function layout({ rows = [], rtl, isForUpload }: SheetSpec, isFirst: boolean): string {
  return (rtl === false ? '' : rightToLeft(isFirst)) + (isForUpload ? '' : fittedColumns(rows));
}

function sheetData({ rows = [], headerRows = 1, hiddenRows = [], numericCols = [] }: SheetSpec): string {
  const [hidden, numeric] = [new Set(hiddenRows), new Set(numericCols)];
  const lines = rows.map((values, index) => {
    const row = index + 1;
    const cells = values.map((value, column) => {
      if (row <= headerRows) return strCell(column, row, asText(value), STYLE.header);
      return isAmount(value, numeric.has(column))
        ? numCell(column, row, value, STYLE.amount)
        : strCell(column, row, asText(value), STYLE.text);
    });
    return `<row r="${row}"${hidden.has(row) ? ' hidden="1"' : ''}>${cells.join('')}</row>`;
  });
  return `<sheetData>${lines.join('')}</sheetData>`;
}

function isAmount(value: unknown, inNumericColumn: boolean): boolean {
  if (typeof value === 'number') return Number.isFinite(value);
  return inNumericColumn && typeof value === 'string' && value !== '' && Number.isFinite(Number(value));
}
