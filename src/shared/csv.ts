import { asText } from './text';

const BYTE_ORDER_MARK = '\uFEFF';
/** Spreadsheet programs run a text that begins so as a formula. */
const FORMULA_START = /^[=+\-@\t\r]/;

/** A table under the given headers. Its negative numbers are text, which spreadsheet programs don't add up. */
export function toArabicCsv(headers: readonly unknown[], rows: readonly (readonly unknown[])[]): string {
  return joinLines([headers, ...rows], guardFormula);
}

/** The rows of a sheet, headers among them. Negative amounts stay numbers. */
export function buildCsvFromRows(rows: readonly (readonly unknown[])[]): string {
  return joinLines(rows, (text) => (/^-?\d+(\.\d+)?$/.test(text) ? text : guardFormula(text)));
}

function joinLines(rows: readonly (readonly unknown[])[], guard: (text: string) => string): string {
  return (
    BYTE_ORDER_MARK + rows.map((row) => row.map((cell) => quote(guard(asText(cell)))).join()).join('\r\n')
  );
}

function guardFormula(text: string): string {
  return FORMULA_START.test(text) ? `'${text}` : text;
}

function quote(text: string): string {
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
