import { type CellText, type StoredCell, shownText, storedText } from './cell-text';
import { type ContainerOptions, readXlsx } from './container';
import type { NumberedRow, Rows } from './csv';
import { numberedText } from './numbering';
import { numberStyles, type StyleLook, styleLooks } from './styles';
import { countsFrom1904, firstWorksheet, worksheets } from './worksheets';
import { attributeOf, decodeXml, isTrue, type Tag, tagsOf } from './xml';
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
  const rows = sheetRows(parts.get(part) ?? '', storedText(sharedStrings(parts)), { cells: MAX_CELLS });
  return rows ? { ok: true, rows: rows.map(({ cells }) => cells) } : TOO_LARGE;
}

export interface Sheet {
  name: string;
  /** The cells as their owner sees them. */
  rows: NumberedRow[];
}

export interface Workbook {
  ok: true;
  sheets: Sheet[];
  /** Days without a date's format are counted from 1904, too. */
  is1904: boolean;
}

/** All worksheets that the owner sees, in the order of their tabs. */
export async function readWorkbook(bytes: Uint8Array<ArrayBuffer>): Promise<Workbook | Refusal> {
  const parts = await partsOf(bytes, {});
  if (!(parts instanceof Map)) return parts;
  const is1904 = countsFrom1904(parts);
  const styles = parts.get('xl/styles.xml') ?? '';
  const text = shownText(sharedStrings(parts), numberStyles(styles), is1904);
  const looks = styleLooks(styles);
  const room = { cells: MAX_CELLS };
  const sheets: Sheet[] = [];
  for (const { name, part } of worksheets(parts)) {
    const rows = sheetRows(parts.get(part) ?? '', text, room, looks);
    if (!rows) return TOO_LARGE;
    sheets.push({ name, rows });
  }
  return sheets.length > 0 ? { ok: true, sheets, is1904 } : NO_WORKSHEET;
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

/** A row whose cells are still being read. */
interface OpenRow extends NumberedRow {
  daysInFigures?: Set<number>;
  shown?: Map<number, string>;
}

/** Null for a sheet whose scattered cells would fill the memory with empty ones; `room` is for all sheets together. */
function sheetRows(
  xml: string,
  textOf: CellText,
  room: { cells: number },
  looks: readonly StyleLook[] = [],
): NumberedRow[] | null {
  const rows: NumberedRow[] = [];
  let row: OpenRow = { row: 0, cells: [] };
  let cell: StoredCell | null = null;
  let from = -1;
  const merged: string[] = [];
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'mergeCell') {
      merged.push(attributeOf(tag, 'ref'));
    } else if (tag.name === 'row') {
      if (tag.kind === 'close') {
        if (row.cells.some((value) => value !== '')) rows.push(row);
        row = { row: row.row, cells: [] };
      } else {
        row = { row: Number(attributeOf(tag, 'r')) || row.row + 1, cells: [] };
        // What a folded group holds belongs to what is seen of it.
        const isHidden = isTrue(attributeOf(tag, 'hidden')) && !Number(attributeOf(tag, 'outlineLevel'));
        if (isHidden) row.doubt = 'ROW_HIDDEN';
      }
    } else if (tag.name === 'c') {
      const { cells } = row;
      if (tag.kind !== 'close') cell = newCell(tag, cells.length);
      if (tag.kind === 'open' || !cell) continue;
      room.cells -= Math.max(1, cell.column - cells.length);
      if (room.cells < 0) return null;
      while (cells.length < cell.column) cells.push('');
      cells[cell.column] = textOf(cell);
      noteLook(row, cell, looks[cell.style] ?? {});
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
  return withJoined(rows, merged, room);
}

/** What the style of a cell says beside its text. */
function noteLook(
  row: OpenRow,
  { column, type, value }: StoredCell,
  { isStruck, isDayInFigures, numbering }: StyleLook,
): void {
  if (isStruck && row.cells[column]) row.doubt ??= 'ROW_STRUCK';
  if (value === '' || (type !== '' && type !== 'n')) return;
  if (isDayInFigures) {
    row.daysInFigures ??= new Set();
    row.daysInFigures.add(column);
  }
  const name = numbering ? numberedText(value, numbering) : null;
  if (name === null || name === row.cells[column]) return;
  row.shown ??= new Map();
  row.shown.set(column, name);
}

/** Marks what "A2:A4" joins to the cell above it. */
function withJoined(
  rows: NumberedRow[],
  merged: readonly string[],
  room: { cells: number },
): NumberedRow[] | null {
  const joined = new Map<number, Set<number>>();
  for (const area of merged) {
    const [, letters = '', first, last] = /^([A-Z]+)(\d+):[A-Z]+(\d+)$/.exec(area) ?? [];
    const column = columnOf(letters);
    if (column === null) continue;
    const end = Math.min(Number(last), rows.at(-1)?.row ?? 0);
    room.cells -= Math.max(0, end - Number(first));
    if (room.cells < 0) return null;
    for (let row = Number(first) + 1; row <= end; row++)
      joined.set(row, (joined.get(row) ?? new Set()).add(column));
  }
  return joined.size === 0 ? rows : rows.map((row) => ({ ...row, joined: joined.get(row.row) }));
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
