/*
 * Builds small workbooks and checks them in two ways: by reading them back with the reader of
 * uploaded files, and by searching the raw XML for the exact cells, views and widths.
 */
import { describe, expect, test } from 'vitest';
import { parseXlsxBytes } from '../../connect/reader/xlsx';
import { colLetters } from './cells';
import { buildCustomWorkbook, type SheetSpec } from './custom-workbook';
import { withFiles } from './sheet-files';

/**
 * The parts are stored uncompressed, so the XML can be read straight from the archive's bytes.
 */
const xmlOf = (...specs: SheetSpec[]) => new TextDecoder().decode(buildCustomWorkbook(specs));

test.each([
  [0, 'A'],
  [25, 'Z'],
  [26, 'AA'],
  [701, 'ZZ'],
  [702, 'AAA'],
])('column %i is %s', (column, letters) => expect(colLetters(column)).toBe(letters));

test('names of any kind come back as they were written', async () => {
  const names = ['=1+1', '<b>عريض</b> & "نص"', 'سطر\nسطر', "O'Neil, Ltd", '000123456'];
  const { rows } = await parseXlsxBytes(buildCustomWorkbook([{ rows: [['الاسم'], names] }]));
  expect(rows[1]).toEqual(names);
});

// Amounts are rounded to cents, and -0.004 must not become `-0`. A control character is dropped,
// while the blank before it is kept.
describe('a value below the headers', () => {
  test.each([
    [1234.5, '<c r="A2" s="3"><v>1234.5</v></c>'],
    [0.125, '<v>0.13</v>'],
    [-0.004, '<v>0</v>'],
    ['012345678', '<c r="A2" t="inlineStr" s="2"><is><t>012345678</t></is></c>'],
    [Number.NaN, '<t>NaN</t>'],
    [' \u0007أ', '<t xml:space="preserve"> أ</t>'],
    [undefined, '<t></t>'],
  ])('%j', (value, cell) => expect(xmlOf({ rows: [['عنوان'], [value]] })).toContain(cell));

  // Only text that `Number` can read becomes an amount. Blanks read as 0, but an empty text is
  // excluded beforehand, and the comma keeps `1,200` a text.
  test.each([
    ['123456789', '<v>123456789</v>'],
    ['  ', '<v>0</v>'],
    ['', '<t></t>'],
    ['1,200', '<t>1,200</t>'],
  ])('%j in a column of numbers', (value, cell) =>
    expect(xmlOf({ headerRows: 0, numericCols: [0], rows: [[value]] })).toContain(cell),
  );
});

test('one sheet is selected, whatever the number of sheets', () => {
  const xml = xmlOf(
    { name: 'Q1/2026' },
    { name: 'ورقة', rtl: false },
    { rows: [['مفاتيح']], hiddenRows: [1] },
  );
  // The sheet with `rtl: false` has no view at all, hence two matches for three sheets.
  expect(xml.match(/<sheetView .*?>/g)).toEqual([
    '<sheetView tabSelected="1" rightToLeft="1" workbookViewId="0"/>',
    '<sheetView rightToLeft="1" workbookViewId="0"/>',
  ]);
  // The slash is not allowed in a sheet name; a nameless sheet is called after its position.
  expect(xml.match(/(?<=<sheet name=")[^"]*/g)).toEqual(['Q1-2026', 'ورقة', 'Sheet3']);
  expect(xml).toContain('<row r="1" hidden="1">');
});

test('a column is wide enough for its longest amount; a portal gets its sheet without widths', () => {
  const rows = [
    ['م', 'قيمة'],
    [1, 9_999_999.5],
  ];
  // `9999999.50` has 10 characters, which gives ceil(11) + 3 = 14.
  const [, width] = /<col min="2" max="2" width="(\d+)"/.exec(xmlOf({ rows })) ?? [];
  expect(Number(width)).toBeGreaterThan('9999999.50'.length);
  expect(new TextDecoder().decode(withFiles({ rows }, {}).xlsx)).not.toContain('<cols>');
});
