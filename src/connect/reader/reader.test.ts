/*
 * Checks the spreadsheet reader from raw bytes to rows. Real files come from the fixtures folder,
 * while damaged or oversized workbooks are built in memory by a small ZIP writer that can falsify
 * header fields. Most cases feed those bytes to `parseXlsxBytes` and compare rows or the refusal;
 * CSV texts, number formats and tax rates go straight to their own parsers. No state is shared
 * between the tests.
 */
import { readFileSync } from 'node:fs';
import { deflateRawSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { crc32 } from '../../shared/crc32';
import { parseCsvBytes, parseCsvText } from './csv';
import { sizesFirst } from './sizes-first';
import { numberStyles } from './styles';
import { normalizeTaxRate } from './tax-rate';
import { parseXlsxBytes, readWorkbook } from './xlsx';

/**
 * The path is relative, so the tests must run from the project's root.
 */
const file = (name: string) => new Uint8Array(readFileSync(`tests/fixtures/spreadsheets/${name}`));

/** A ZIP of stored or deflated parts, with one of its header fields changed where a test says so. */
function zip(
  parts: Record<string, string | Buffer>,
  { method = 8, flags = 0, crc, claims }: Partial<Record<'method' | 'flags' | 'crc' | 'claims', number>> = {},
) {
  const pieces = Object.entries(parts).flatMap(([name, content]) => {
    const plain = Buffer.from(content);
    const data = method === 8 ? deflateRawSync(plain) : plain;
    // Zero-filled, so the extra field's length at 28 stays 0 and the data starts right behind the
    // name.
    const header = Buffer.alloc(30);
    header.writeUInt32LE(0x04034b50, 0);
    header.writeUInt16LE(flags, 6);
    header.writeUInt16LE(method, 8);
    // The checksum is of the plain bytes, as the reader compares it after inflating. An override
    // here goes into the header of every part, not just one.
    header.writeUInt32LE(crc ?? crc32(plain), 14);
    header.writeUInt32LE(data.length, 18);
    header.writeUInt32LE(claims ?? plain.length, 22);
    header.writeUInt16LE(Buffer.byteLength(name), 26);
    return [header, Buffer.from(name), data];
  });
  // No directory or end record follows: `walkZip` reads local headers and also stops when fewer
  // than 30 bytes are left.
  return new Uint8Array(Buffer.concat(pieces));
}

const SHEET = 'xl/worksheets/sheet1.xml';
const sheet = (rows: string) => `<worksheet><sheetData>${rows}</sheetData></worksheet>`;
/**
 * The cell has no reference, so it lands in the next free column, here 0.
 */
const cell = (value: string) => sheet(`<row><c><v>${value}</v></c></row>`);

describe('files of other programs', () => {
  // The same record is expected from all four fixtures, whatever program or encoding wrote them.
  const OIL = ['ف-1001', 'شركة الريم للأغذية & الشرق', '123456782', 'زيت-1', '62.5'];
  const facts = (row: string[] = []) => [row[0], row[2], row[3], row[4], row[7]];

  test.each(['openpyxl.xlsx', 'libreoffice.xlsx'])('a workbook: %s', async (name) => {
    // `walkZip` refuses parts whose sizes follow their data, so such a file must pass through
    // `sizesFirst` beforehand.
    const { rows } = await parseXlsxBytes(sizesFirst(file(name)));
    expect(rows).toHaveLength(4);
    expect(facts(rows[1])).toEqual(OIL);
  });

  test.each(['utf-16.txt.csv', 'windows-1256.csv'])('a text: %s', (name) => {
    const { rows } = parseCsvBytes(file(name));
    expect(rows).toHaveLength(4);
    expect(facts(rows[1])).toEqual(OIL);
  });
});

// Text behind a closing quote stays in its cell, a row of only empty cells is dropped, and an
// unclosed quote runs to the end. In the title case the semicolon separates, so "Sales, branch 2"
// and "1,5" keep their commas.
test.each([
  [
    'a,"b;c";d\n1,2',
    [
      ['a', 'b;c;d'],
      ['1', '2'],
    ],
  ],
  [
    'a;b\r\n"x;""y""\nz";2\r;;',
    [
      ['a', 'b'],
      ['x;"y"\nz', '2'],
    ],
  ],
  [
    'a\tb;c\n1;2',
    [
      ['a\tb', 'c'],
      ['1', '2'],
    ],
  ],
  [
    'a,b;c\n "q"x,"open',
    [
      ['a', 'b;c'],
      [' qx', 'open'],
    ],
  ],
  ['Sales, branch 2\na;b\n1,5;2\n3;4', [['Sales, branch 2'], ['a', 'b'], ['1,5', '2'], ['3', '4']]],
  ['', []],
])('cells of %j', (text, rows) => expect(parseCsvText(text)).toEqual(rows));

test('a worksheet keeps its columns, joined runs and escaped texts', async () => {
  const rows = sheet(`
    <row r="1"><c r="A1" t="s"><v>0</v></c><c r="B1" s="3"/><c r="C1"><f>1+1</f><v>2</v></c></row>
    <row r="2"><c t="inlineStr"><is><r><t>أ&#1576;</t></r><r><t xml:space="preserve"> &amp;lt;</t></r></is></c>
      <c t="s"><v>9</v></c><c r="AA2"><v>27</v></c></row>
    <row r="3"><c r="A3"/></row>`);
  const shared = '<x:sst><x:si><x:r><x:t>one </x:t></x:r><x:r><x:t>text</x:t></x:r></x:si></x:sst>';
  const reply = await parseXlsxBytes(zip({ [SHEET]: rows, 'xl/sharedStrings.xml': shared }));
  // AA is column 1 * 26 + 1 - 1 = 26, so 25 empty cells fill columns 1 to 25; column 1 is empty
  // because shared string 9 doesn't exist. `&amp;lt;` is decoded only once, and the third row
  // vanishes for want of any text.
  expect(reply.rows).toEqual([
    ['one text', '', '2'],
    ['أب &lt;', ...Array(25).fill(''), '27'],
  ]);
});

// Bracketed parts must go before the search for date letters, or the D of `[$USD]` would make a
// date of an amount.
test.each([
  ['[$€-407] #,##0.00', { money: '€' }],
  ['_("$"* #,##0.00_);_("$"* \\(#,##0.00\\)', { money: '$' }],
  ['#,##0.00\\ [$USD]', { money: 'USD' }],
  ['#,##0.00 [$ج.م.\u200F-C01]', 'number'],
  ['0 "قطعة"', 'number'],
  ['[$-409]d-mmm-yy', 'date'],
  ['[Red]0.0%', 'percent'],
])('a number formatted as %s', (format, shown) => {
  const code = format.replaceAll('"', '&quot;');
  // `numFmt` has to precede `cellXfs`, since the formats are collected in the same pass that looks
  // them up.
  const styles = `<numFmt numFmtId="170" formatCode="${code}"/><cellXfs><xf numFmtId="170"/></cellXfs>`;
  expect(numberStyles(styles)).toEqual([shown]);
});

test('a workbook tells which rows its owner may have left out, and which cells are one', async () => {
  const styles = `<fonts><font/><font><strike/></font></fonts><cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs>
    <dxfs><dxf><font><strike/></font></dxf></dxfs>`;
  // Row 3 is hidden as well, but its outline level marks a folded group, which raises no doubt.
  // The merge A3:A4 marks only row 4, in column 0.
  const rows = `<sheetData><row r="1"><c r="A1"><v>1</v></c></row>
    <row r="2" hidden="1"><c r="A2"><v>2</v></c></row>
    <row r="3" hidden="1" outlineLevel="1"><c r="A3"><v>3</v></c></row>
    <row r="4"><c r="B4" s="1"><v>4</v></c></row></sheetData><mergeCells><mergeCell ref="A3:A4"/></mergeCells>`;
  const read = await readWorkbook(
    zip({ [SHEET]: `<worksheet>${rows}</worksheet>`, 'xl/styles.xml': styles }),
  );
  expect(read).toMatchObject({
    sheets: [
      {
        rows: [
          { row: 1, cells: ['1'] },
          { row: 2, doubt: 'ROW_HIDDEN' },
          { row: 3, cells: ['3'] },
          { row: 4, doubt: 'ROW_STRUCK', joined: new Set([0]) },
        ],
      },
    ],
  });
  // `toMatchObject` overlooks additional properties, so the absence of a doubt in rows 1 and 3
  // needs this check of its own.
  expect(read.ok && read.sheets[0]?.rows.map(({ doubt }) => Boolean(doubt))).toEqual([
    false,
    true,
    false,
    true,
  ]);
});

test('of several worksheets the first by name is read', async () => {
  const reply = await parseXlsxBytes(
    zip({ 'xl/worksheets/sheet2.xml': cell('2'), 'xl/worksheets/sheet10.xml': cell('10') }),
  );
  // Names are compared as text, so "sheet10" comes before "sheet2".
  expect(reply.rows).toEqual([['10']]);
  expect(await parseXlsxBytes(zip({ 'xl/workbook.xml': '<x/>' }))).toMatchObject({ error: 'NO_WORKSHEET' });
});

describe('a file that is no honest workbook is refused', () => {
  // The limit is 48 * 1024 * 1024 = 50,331,648 bytes: one claim of 60,000,000 passes it, as do
  // three of 20,000,000 together. The scattered cells cost 16,383 for XFD1 and 4,992,286 for
  // JXAAA2, in sum 5,008,669 against a shared allowance of 5,000,000.
  test.each([
    ['nothing', new Uint8Array(), 'FILE_INVALID'],
    ['no ZIP', new Uint8Array(100), 'FILE_INVALID'],
    ['a declared type', zip({ [SHEET]: cell('1'), 'docProps/x.xml': '<!DocType a><a/>' }), 'FILE_INVALID'],
    ['a name that leads out', zip({ '../x.xml': cell('1') }), 'FILE_INVALID'],
    ['a wrong checksum', zip({ [SHEET]: cell('1') }, { crc: 7 }), 'FILE_INVALID'],
    ['a wrong checksum of a stored part', zip({ [SHEET]: cell('1') }, { method: 0, crc: 7 }), 'FILE_INVALID'],
    ['an encrypted part', zip({ [SHEET]: cell('1') }, { flags: 1 }), 'FILE_INVALID'],
    ['a part that claims too much', zip({ [SHEET]: cell('1') }, { claims: 60_000_000 }), 'FILE_TOO_LARGE'],
    [
      'parts that are too much together',
      zip({ [SHEET]: cell('1'), 'a.xml': '<a/>', 'b.xml': '<b/>' }, { claims: 20_000_000 }),
      'FILE_TOO_LARGE',
    ],
    ['a part that holds more than it claims', zip({ [SHEET]: cell('1') }, { claims: 10 }), 'FILE_INVALID'],
    [
      // Either row alone would pass.
      'cells scattered too wide',
      zip({
        [SHEET]: sheet(['XFD1', 'JXAAA2'].map((at) => `<row><c r="${at}"><v>1</v></c></row>`).join('')),
      }),
      'FILE_TOO_LARGE',
    ],
  ])('%s', async (_, bytes, error) => {
    expect(await parseXlsxBytes(bytes)).toEqual({ ok: false, error, rows: [] });
  });
});

test.each([
  ['tags that never end', '<a'.repeat(300_000)],
  ['a name that never ends', `<${'a'.repeat(300_000)}`],
  ['quotes that never end', '<a "'.repeat(300_000)],
  ['a text closed again and again', `<row><c><v>${'&'.repeat(300_000)}${'</v>'.repeat(300_000)}</c></row>`],
  ['a row closed again and again', `<row><c r="XFD1"/>${'</row>'.repeat(300_000)}`],
])('a file made to keep the reader busy is read at once: %s', async (_, rows) => {
  // Unfinished tags are skipped, not refused, hence `ok`. The work stays small because the first
  // closing tag resets `from` or replaces the row, leaving the other 299,999 nothing to read
  // again.
  expect(await parseXlsxBytes(zip({ [SHEET]: sheet(rows) }))).toMatchObject({ ok: true });
});

// A fraction isn't turned into a percentage: "0.14" stays as written. A decimal comma, a plus sign
// or a bare trailing point gives "0".
test.each([
  ['14%', '14'],
  [' 0.14 ', '0.14'],
  ['14,5', '0'],
  ['+14', '0'],
  ['14.', '0'],
  ['', '0'],
  [14, '14'],
])('the tax rate %j reads as %s', (raw, rate) => expect(normalizeTaxRate(raw)).toBe(rate));
