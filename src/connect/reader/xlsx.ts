import { type CellText, type StoredCell, shownText, storedText } from './cell-text';
import { type ContainerOptions, readXlsx } from './container';
import type { NumberedRow, Rows } from './csv';
import { numberStyles } from './styles';
import { countsFrom1904, firstWorksheet, worksheets } from './worksheets';
import { attributeOf, decodeXml, type Tag, tagsOf } from './xml';
import type { FileFault } from './zip';

type Refusal = { ok: false; error: FileFault | 'NO_WORKSHEET'; rows: [] };
type Options = Pick<ContainerOptions, 'inflate'>;
type Parts = Map<string, string>;

const MAX_CELLS = 5_000_000;

/** The rows of a workbook's first worksheet, with numbers as they are stored. */
export async function parseXlsxBytes(
  bytes: Uint8Array<ArrayBuffer>,
  options: Options = {},
): Promise<{ ok: true; rows: Rows } | Refusal> {
  const parts = await partsOf(bytes, options);
  if (!(parts instanceof Map)) return parts;
  const part = firstWorksheet(parts);
  if (!part) return NO_WORKSHEET;
  const rows = sheetRows(parts.get(part) ?? '', storedText(sharedStrings(parts)));
  return rows ? { ok: true, rows: rows.map(({ cells }) => cells) } : TOO_LARGE;
}

export interface SheetRead {
  ok: true;
  /** The worksheet's name. */
  sheet: string;
  /** The cells as their owner sees them. */
  rows: NumberedRow[];
  /** Days without a date's format are counted from 1904, too. */
  is1904: boolean;
}

/** The first worksheet that holds what is looked for, else the first that holds anything. */
export async function readWorkbook(
  bytes: Uint8Array<ArrayBuffer>,
  holdsData: (rows: readonly NumberedRow[]) => boolean,
): Promise<SheetRead | Refusal> {
  const parts = await partsOf(bytes, {});
  if (!(parts instanceof Map)) return parts;
  const is1904 = countsFrom1904(parts);
  const text = shownText(sharedStrings(parts), numberStyles(parts.get('xl/styles.xml') ?? ''), is1904);
  let found: SheetRead | Refusal = NO_WORKSHEET;
  for (const { name, part } of worksheets(parts)) {
    const rows = sheetRows(parts.get(part) ?? '', text);
    if (!rows) return TOO_LARGE;
    const read: SheetRead = { ok: true, sheet: name, rows, is1904 };
    if (holdsData(rows)) return read;
    if (!found.ok || found.rows.length === 0) found = read;
  }
  return found;
}

const NO_WORKSHEET: Refusal = { ok: false, error: 'NO_WORKSHEET', rows: [] };
const TOO_LARGE: Refusal = { ok: false, error: 'FILE_TOO_LARGE', rows: [] };

async function partsOf(bytes: Uint8Array<ArrayBuffer>, { inflate }: Options): Promise<Parts | Refusal> {
  const parts = new Map<string, string>();
  const container = await readXlsx(bytes, { inflate, parseXml: (name, text) => parts.set(name, text) });
  return container.ok ? parts : { ok: false, error: container.error, rows: [] };
}

/**
 * Each string with its differently formatted runs joined. Here and below a closing tag uses up what its
 * opening tag began: a file of many closing tags would else have the same text read for each.
 */
function sharedStrings(parts: Parts): string[] {
  const xml = parts.get('xl/sharedStrings.xml') ?? '';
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
function sheetRows(xml: string, textOf: CellText): NumberedRow[] | null {
  const rows: NumberedRow[] = [];
  let number = 0;
  let row: string[] = [];
  let cell: StoredCell | null = null;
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
      row[cell.column] = textOf(cell);
      cell = null;
    } else if (cell && (tag.name === 'v' || tag.name === 't' || tag.name === 'f')) {
      if (tag.name === 'f') cell.formula ??= '';
      if (tag.kind === 'open') from = tag.end;
      if (tag.kind !== 'close' || from < 0) continue;
      const text = decodeXml(xml.slice(from, tag.start));
      from = -1;
      if (tag.name === 'v') cell.value = text;
      else if (tag.name === 'f') cell.formula = text;
      else cell.inline += text;
    }
  }
  return rows;
}

function newCell(tag: Tag, next: number): StoredCell {
  const column = columnOf(attributeOf(tag, 'r')) ?? next;
  const style = Number(attributeOf(tag, 's'));
  return { column, type: attributeOf(tag, 't'), style, value: '', inline: '', formula: null };
}

/** "AB12" stands in column 27, counted from 0; null without a reference. */
function columnOf(reference: string): number | null {
  const letters = /^[A-Z]+/.exec(reference)?.[0];
  if (!letters) return null;
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}
