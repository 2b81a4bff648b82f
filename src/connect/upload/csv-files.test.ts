import { expect, test } from 'vitest';
import { parseCsvText } from '../reader/csv';
import { autoDetectUploadFields, OFFERED_FIELDS } from './columns/fields';
import { problemsCsv, templateCsv } from './csv-files';
import { mappingView } from './mapping-view';

test('the template opens in a spreadsheet and is matched without the owner', () => {
  const text = templateCsv();
  expect(text.startsWith('\ufeffInvoice No,')).toBe(true);
  expect(text.split('\r\n')).toHaveLength(5);
  const [headers = [], first = []] = parseCsvText(text.slice(1));
  const preview = {
    fields: OFFERED_FIELDS,
    columns: headers.map((header, column) => ({ header, sample: [first[column]] })),
  };
  const { rows, missing } = mappingView(preview, autoDetectUploadFields(headers), false);
  expect(missing).toEqual([]);
  expect(rows.find(({ field }) => field === 'buyer_tax_id')).toMatchObject({ sample: '***782', done: true });
});

test('without a rate column and without the usual rate the tax is asked for', () => {
  const asked = { fields: { vat: { required: false }, qty: { required: false } }, columns: [] };
  expect(mappingView(asked, {}, false).missing).toEqual(['vat']);
  expect(mappingView(asked, {}, true).missing).toEqual([]);
  const untaxed = { fields: { vat: OFFERED_FIELDS.vat }, columns: [], untaxed: true };
  expect(mappingView(untaxed, {}, false).missing).toEqual([]);
});

test('the rows to mend come with the fault in words, whatever their cells hold, and run no formula', () => {
  const row_problems = [
    { row: 2, sheet: 'يناير', column: 'Price, "net"', code: 'BAD_PRICE' },
    { row: 3, code: 'NEW_CODE' },
  ];
  const rows = parseCsvText(problemsCsv([{ number: '=A\n1', row_problems }, { number: 'B' }]).slice(1));
  expect(rows[1]).toEqual([
    "'=A\n1",
    'يناير',
    '2',
    'Price, "net"',
    'BAD_PRICE',
    expect.stringMatching(/\p{Script=Arabic}/u),
  ]);
  expect(rows[2]).toEqual(["'=A\n1", '', '3', '', 'NEW_CODE', 'NEW_CODE']);
});
