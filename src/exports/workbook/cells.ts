import { r2 } from '../../tax-engine/cents';

/** How a cell looks; the numbers are positions in the workbook's list of styles. */
export const STYLE = { plain: 0, header: 1, text: 2, amount: 3 } as const;

/** Characters that no XML file may hold, escaped or not. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: names copied from elsewhere contain them
const NOT_IN_XML = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]/g;

export function xmlEscape(text: string): string {
  return text
    .replace(NOT_IN_XML, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&apos;');
}

/** The letters of a column counted from 0: A, Z, AA. */
export function colLetters(column: number): string {
  const letter = String.fromCharCode(65 + (column % 26));
  return column < 26 ? letter : colLetters(Math.floor(column / 26) - 1) + letter;
}

/** A text that stays one: no program reads a number or a formula into it. */
export function strCell(column: number, row: number, text: string, style: number): string {
  const keepBlanks = /^\s|\s$/.test(text) ? ' xml:space="preserve"' : '';
  const value = `<is><t${keepBlanks}>${xmlEscape(text)}</t></is>`;
  return `<c r="${colLetters(column)}${row}" t="inlineStr"${styleOf(style)}>${value}</c>`;
}

export function numCell(column: number, row: number, value: unknown, style: number): string {
  return `<c r="${colLetters(column)}${row}"${styleOf(style)}><v>${r2(value)}</v></c>`;
}

function styleOf(style: number): string {
  return style ? ` s="${style}"` : '';
}
