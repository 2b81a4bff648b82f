import { type ContainerOptions, readXlsx } from './container';
import type { NumberedRow, Rows } from './csv';
import { attributeOf, decodeXml, type Tag, tagsOf } from './xml';
import type { FileFault } from './zip';

type Refusal = { ok: false; error: FileFault | 'NO_WORKSHEET'; rows: [] };
type Options = Pick<ContainerOptions, 'inflate'>;

const SHARED_STRINGS = 'xl/sharedStrings.xml';
const WORKSHEET = /^xl\/worksheets\/sheet[0-9]+\.xml$/i;
const MAX_CELLS = 5_000_000;

/** The rows of a workbook's first worksheet. */
export async function parseXlsxBytes(
  bytes: Uint8Array<ArrayBuffer>,
  options: Options = {},
): Promise<{ ok: true; rows: Rows } | Refusal> {
  const sheet = await workbookRows(bytes, options);
  return sheet.ok ? { ok: true, rows: sheet.rows.map(({ cells }) => cells) } : sheet;
}

export async function workbookRows(
  bytes: Uint8Array<ArrayBuffer>,
  { inflate }: Options = {},
): Promise<{ ok: true; rows: NumberedRow[] } | Refusal> {
  const parts = new Map<string, string>();
  const container = await readXlsx(bytes, { inflate, parseXml: (name, text) => parts.set(name, text) });
  if (!container.ok) return { ok: false, error: container.error, rows: [] };
  const sheet = [...parts.keys()].sort((a, b) => (a < b ? -1 : 1)).find((name) => WORKSHEET.test(name));
  if (!sheet) return { ok: false, error: 'NO_WORKSHEET', rows: [] };
  const shared = sharedStrings(parts.get(SHARED_STRINGS) ?? '');
  const rows = sheetRows(parts.get(sheet) ?? '', shared);
  return rows ? { ok: true, rows } : { ok: false, error: 'FILE_TOO_LARGE', rows: [] };
}

/**
 * Each string with its differently formatted runs joined. Here and below a closing tag uses up what its
 * opening tag began: a file of many closing tags would else have the same text read for each.
 */
function sharedStrings(xml: string): string[] {
  const strings: string[] = [];
  let from = -1;
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'si' && tag.kind !== 'close') strings.push('');
    if (tag.name !== 't') continue;
    if (tag.kind === 'open') from = tag.end;
    if (tag.kind !== 'close' || from < 0) continue;
    if (strings.length) strings.push(`${strings.pop()}${decodeXml(xml.slice(from, tag.start))}`);
    from = -1;
  }
  return strings;
}

/** Null for a sheet whose scattered cells would fill the memory with empty ones. */
function sheetRows(xml: string, shared: readonly string[]): NumberedRow[] | null {
  const rows: NumberedRow[] = [];
  let number = 0;
  let row: string[] = [];
  let cell: Cell | null = null;
  let cells = 0;
  let from = -1;
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'row') {
      if (tag.kind !== 'close') {
        row = [];
        number = Number(attributeOf(tag, 'r')) || number + 1;
      } else {
        if (row.some((value) => value !== '')) rows.push({ row: number, cells: row });
        row = [];
      }
    } else if (tag.name === 'c') {
      if (tag.kind !== 'close') cell = newCell(tag, row.length);
      if (tag.kind === 'open' || !cell) continue;
      cells += Math.max(1, cell.column - row.length);
      if (cells > MAX_CELLS) return null;
      while (row.length < cell.column) row.push('');
      row[cell.column] = cell.inline || (cell.isShared ? (shared[Number(cell.value)] ?? '') : cell.value);
      cell = null;
    } else if (cell && (tag.name === 'v' || tag.name === 't')) {
      if (tag.kind === 'open') from = tag.end;
      if (tag.kind !== 'close' || from < 0) continue;
      const text = decodeXml(xml.slice(from, tag.start));
      from = -1;
      if (tag.name === 'v') cell.value = text;
      else cell.inline += text;
    }
  }
  return rows;
}

interface Cell {
  column: number;
  isShared: boolean;
  value: string;
  /** The text of a cell that carries its own, all runs joined. */
  inline: string;
}

function newCell(tag: Tag, next: number): Cell {
  const column = columnOf(attributeOf(tag, 'r')) ?? next;
  return { column, isShared: attributeOf(tag, 't') === 's', value: '', inline: '' };
}

/** "AB12" stands in column 27, counted from 0; null without a reference. */
function columnOf(reference: string): number | null {
  const letters = /^[A-Z]+/.exec(reference)?.[0];
  if (!letters) return null;
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}
