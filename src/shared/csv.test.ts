/*
 * Runs single cells through both CSV writers, which differ only in how they treat negative
 * amounts.
 */
import { expect, test } from 'vitest';
import { buildCsvFromRows, toArabicCsv } from './csv';

test.each([
  ['شركة, فرع "المعادي"', '"شركة, فرع ""المعادي"""'],
  ['سطر\nسطر', '"سطر\nسطر"'],
  ['=1+1', "'=1+1"],
  ['+20100', "'+20100"],
  ['\r=1', '"\'\r=1"'],
  ['\t@x', "'\t@x"],
  ['<b>', '<b>'],
  [undefined, ''],
  [12.5, '12.5'],
])('the cell %j reads %j', (value, cell) => {
  // The apostrophe is put on before the quoting, so for "\r=1" it ends up inside the quotes.
  expect(buildCsvFromRows([['أ', 1], [value]])).toBe(`\uFEFFأ,1\r\n${cell}`);
  expect(toArabicCsv(['أ', 1], [[value]])).toBe(`\uFEFFأ,1\r\n${cell}`);
});

test('an upload sheet keeps negative amounts as numbers, and only those', () => {
  expect(buildCsvFromRows([[-5, '-12.50', '-1e3', '-.5', '-5+A1']])).toBe(
    "\uFEFF-5,-12.50,'-1e3,'-.5,'-5+A1",
  );
  // An empty header list still takes up the first line.
  expect(toArabicCsv([], [[-5]])).toBe("\uFEFF\r\n'-5");
});
