/** Rows of cell texts in column order. */
export type Rows = string[][];

/** A row with the number that a spreadsheet shows beside it. */
export interface NumberedRow {
  row: number;
  cells: string[];
  /** Where rows of several sheets stand together. */
  sheet?: string;
  /** Out of sight, as by a filter, or struck through: perhaps the owner's way to leave it out. */
  doubt?: 'ROW_HIDDEN' | 'ROW_STRUCK';
  /** Columns whose cell is one with that of the row above. */
  joined?: ReadonlySet<number>;
  /** Whom a line above the row names as its buyer. */
  buyer?: { buyer_name?: string; buyer_tax_id?: string };
  /** Columns whose cell is a date that shows its month in figures. */
  daysInFigures?: ReadonlySet<number>;
  /** By column, what a cell shows in place of its number: "INV-01041" for 1041. */
  shown?: ReadonlyMap<number, string>;
}

/** The text of a CSV file, whichever program saved it. */
export function decodeBytes(bytes: Uint8Array | readonly number[] | null | undefined): string {
  const given = bytes instanceof Uint8Array ? bytes : Uint8Array.from(bytes ?? []);
  const [first, second, third] = given;
  if (first === 0xef && second === 0xbb && third === 0xbf) return new TextDecoder().decode(given);
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(given);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(given);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(given);
  } catch {
    return new TextDecoder('windows-1256').decode(given);
  }
}

export function parseCsvBytes(bytes: Uint8Array): { ok: true; rows: Rows } {
  return { ok: true, rows: parseCsvText(decodeBytes(bytes)) };
}

/** Cells stay as they are, blanks included; rows without any text are left out. */
export function parseCsvText(given: string): Rows {
  return csvRows(given).map(({ cells }) => cells);
}

export function csvRows(given: string): NumberedRow[] {
  const text = given.replace(/\r\n?/g, '\n');
  const delimiter = delimiterOf(text);
  // What may end a stretch of plain text: everything between two such marks is taken at once.
  const mark = new RegExp(`["\\n${delimiter}]`, 'g');
  const rows: NumberedRow[] = [];
  let row = 1;
  let cells: string[] = [];
  let cell = '';
  let at = 0;
  // Up to here a search found no end of a quoted cell.
  let plainUntil = 0;
  while (at <= text.length) {
    mark.lastIndex = at;
    const next = mark.exec(text)?.index ?? text.length;
    cell += text.slice(at, next);
    at = next + 1;
    if (text[next] === '"') {
      const quoted = cell.trim() === '' && next >= plainUntil ? quotedCell(text, at, delimiter) : null;
      cell += quoted?.text ?? '"';
      if (quoted?.text === null) plainUntil = quoted.end - 1;
      else if (quoted) at = quoted.end;
      continue;
    }
    cells.push(cell);
    cell = '';
    if (text[next] === delimiter) continue;
    if (cells.some((value) => value !== '')) rows.push({ row, cells });
    row++;
    cells = [];
  }
  return rows;
}

/**
 * From behind an opening quote to behind the closing one. Null for a quote that is part of the text: an inch
 * sign would else swallow the cells and rows that follow.
 */
function quotedCell(text: string, start: number, delimiter: string): { text: string | null; end: number } {
  let content = '';
  let at = start;
  for (;;) {
    const quote = text.indexOf('"', at);
    const end = quote < 0 ? text.length : quote;
    content += text.slice(at, end);
    const after = text[end + 1];
    if (after !== '"' || quote < 0) {
      const endsCell = quote >= 0 && [undefined, '\n', delimiter].includes(after);
      const isOneCell = !content.includes('\n') && !content.includes(delimiter);
      return { text: endsCell || isOneCell ? content : null, end: end + (quote < 0 ? 0 : 1) };
    }
    content += '"';
    at = quote + 2;
  }
}

const LINES_LOOKED_AT = 200;

/** The mark of which most lines have the same number, whatever stands in a title above them. */
function delimiterOf(text: string): string {
  const lines = text.split('\n', LINES_LOOKED_AT).map((line) => line.replace(/"[^"]*(?:"|$)/g, ''));
  const [best] = [',', ';', '\t', '|']
    .map((mark) => {
      const counts = new Map<number, number>();
      for (const line of lines) {
        const count = line.split(mark).length - 1;
        if (count > 0) counts.set(count, (counts.get(count) ?? 0) + 1);
      }
      const [[count, alike] = [0, 0]] = [...counts].sort((a, b) => b[1] - a[1] || b[0] - a[0]);
      return { mark, count, alike };
    })
    .sort((a, b) => b.alike - a.alike || b.count - a.count);
  return best!.mark;
}
