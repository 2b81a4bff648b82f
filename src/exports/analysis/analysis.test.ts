/*
 * Checks the analysis workbook and the month assessment that feeds it. A month of ledger documents
 * goes through the converter and the workbook builder, and a single purchase is read back from the
 * written xlsx. The later tests check the date window, then the assessment that relies on it, then
 * the run that hands the assessed documents to the workbook.
 */
import { expect, test } from 'vitest';
import { OWN_RIN, SUPPLIER, VAT_MONTH } from '../../../tests/fakes/vat-month';
import { readSheet } from '../../../tests/world/core-taxation/sheet-checker';
import { toExporterDoc } from '../document/from-ledger';
import { buildWorkbook } from './analysis-workbook';
import { assessMonth, inCairoWindow, runMonth } from './month';

test('each document stands on one sheet, unless it does not count', () => {
  const docs = VAT_MONTH.map((doc) => toExporterDoc(doc, { ownRin: OWN_RIN }));
  const { sheets, excludedDocs } = buildWorkbook(docs, { ownRin: OWN_RIN });
  const numbers = (list: typeof docs) => list.map(({ internalId }) => internalId);
  expect(numbers(excludedDocs)).toEqual(['S-5']);
  expect(numbers(sheets.credit)).toEqual(['S-7', 'P-102']);
  expect(numbers(sheets.t4)).toEqual(['S-9']);
  expect(numbers(sheets.exports)).toEqual(['S-8', 'S-11']);
  expect(numbers(sheets.mixed)).toEqual(['S-6', 'S-10', 'P-103']);
  expect(sheets.t1).toHaveLength(9);
});

test('a purchase shows both of its numbers, its supplier and what it comes to', () => {
  const line = { net: 1000, rate: 14, tax: 140, subType: 'V009' };
  // No direction, status or total is given, yet the row must read as a purchase of 1000 + 140 =
  // 1140.
  const purchase = { issuerId: SUPPLIER, internalId: 'INV-07', dateTimeIssued: '2026-03-02', lines: [line] };
  const [titles, row] = readSheet(buildWorkbook([purchase], OWN_RIN).xlsx) as [string[], unknown[]];
  expect(titles).toHaveLength(21);
  expect(Object.fromEntries(titles.map((title, column) => [title, row[column]]))).toMatchObject({
    ...{ Direction: 'شراء', InternalID: 'INV-07', InvoiceNumber: '07', DateIssued: '02.03.2026' },
    ...{ TaxId: SUPPLIER, Net: 1000, TaxRate: 14, VAT: 140, Total: 1140, Subtypes: 'V009', T4Withholding: 0 },
  });
});

const MARCH = ['2026-03-01', '2026-03-31'] as const;
// With a day added on both ends the window runs from 28 February to 1 April, and a time is tried
// at UTC+2 and UTC+3. 21:30Z on 27 February gets in at UTC+3 alone, as 00:30 on the 28th.
test.each([
  ['2026-03-31T22:30:00Z', true],
  ['2026-04-01T20:59:00Z', true],
  ['2026-04-01T23:00:00Z', false],
  ['2026-02-27T21:30:00Z', true],
  ['2026-02-27T20:30:00Z', false],
  ['مارس', false],
])('%s belongs to March: %s', (time, belongs) => expect(inCairoWindow(time, ...MARCH)).toBe(belongs));

test('a month is complete only when everything that can hide a document was ruled out', () => {
  const doc = (dateTimeIssued: string, status = 'Valid') => ({ dateTimeIssued, status });
  const bundle = {
    ...{ monthStart: MARCH[0], monthEnd: MARCH[1] },
    ...{ sent: true, received: true, usedSubmissionDate: true, unfilteredFirstPage: true },
    filteredDocs: [doc('2026-03-10'), doc('2026-03-11', 'Cancelled')],
    firstPageExtras: [doc('2026-03-12')],
  };
  const month = assessMonth(bundle);
  expect(month).toMatchObject({ complete: true, issues: [] });
  // A cancelled document is set aside without raising an issue.
  expect([month.docs.length, month.excludedDocs.length]).toEqual([2, 1]);

  // Without an unfiltered first page its extras are ignored, so the May document is the only one
  // looked at, and it lies outside the window.
  const poor = { ...bundle, received: false, unfilteredFirstPage: false, filteredDocs: [doc('2026-05-01')] };
  expect(assessMonth(poor)).toMatchObject({
    complete: false,
    issues: ['direction', 'unfiltered', 'cairo'],
    docs: [],
  });

  const run = runMonth(bundle, { openForm: (tabs: string) => `opened in ${tabs}` }, 'tabs', OWN_RIN);
  expect(run.opened).toBe('opened in tabs');
  // Documents without lines show no tax or rate to sort by, so they land on t1.
  expect(run.book.sheets.t1).toEqual(month.docs);
});
