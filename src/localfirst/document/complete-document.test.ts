/*
 * Runs completeDocument over the three shapes it tells apart: a finished document, one of bare
 * prices and rates, and one with invoice lines but no tax totals. Each case changes one thing and
 * expects the exact list of problems, so an extra report fails as well as a missing one. The item
 * map is empty throughout.
 */
import { expect, test } from 'vitest';
import { documentFromSpec } from '../../documents/document-from-spec';
import { completeDocument } from './complete-document';

/**
 * 3 × 0.35 is 1.05, and 14% of that is 0.147, so the exact total is 1.197; a stated 1.2 must still
 * pass, while 900 must not.
 */
const finished = {
  ...documentFromSpec({
    documentType: 'i',
    internalId: 'F-1',
    dateTimeIssued: '2026-12-02T00:00:00Z',
    receiver: { type: 'B', id: '100200300', name: 'الريم', address: { country: 'EG' } },
    lines: [
      {
        ...{
          description: 'زيت',
          itemCode: 'EG-100200300-1',
          unitType: 'EA',
          quantity: 3,
          unitPriceEgp: 0.35,
        },
        taxes: [{ taxType: 'T1', subType: 'V009', rate: 14 }],
      },
    ],
  }),
};

test.each([
  ['sound', {}, []],
  ['rounded to piastres', { totalAmount: 1.2 }, []],
  ['of another total than its lines', { totalAmount: 900 }, ['TOTALS_DO_NOT_ADD_UP']],
  ['for a company without a number', { receiver: { type: 'B', id: 'false' } }, ['BUYER_TAX_ID_INVALID']],
  ['without a day', { dateTimeIssued: '' }, ['DATE_INVALID']],
  ['without lines', { invoiceLines: undefined }, ['NO_LINES']],
])('a document that its source has finished: %s', (_, change, problems) => {
  // With both invoiceLines and taxTotals present the figures are checked as they stand, not built
  // anew.
  expect(completeDocument({ ...finished, ...change }, {}).problems).toEqual(problems);
});

const LINE = {
  description: 'زيت',
  itemCode: 'EG-100200300-1',
  unitType: 'EA',
  quantity: 1,
  unitPriceEgp: 100,
};
const vat = (rate: number) => ({ taxes: [{ taxType: 'T1', subType: 'V009', rate }] });

// The first line is untaxed and adds 100. With 14% the second adds 114, which gives 214; with
// 5.05% withheld it adds 94.95, which gives 194.95.
test.each([
  ['a rate', vat(14), 214, []],
  ['a rate that VAT does not have', vat(13.95), undefined, ['VAT_RATE_INVALID']],
  [
    'a withheld rate near one of VAT',
    { taxes: [{ taxType: 'T4', subType: 'W004', rate: 5.05 }] },
    194.95,
    [],
  ],
  ['another total than its source', vat(14), 900, ['TOTALS_DO_NOT_ADD_UP']],
  ['no price', { unitPriceEgp: undefined }, undefined, ['LINE_PRICE_INVALID']],
  ['no quantity', { quantity: '' }, undefined, ['LINE_QTY_INVALID']],
])('a document of prices and rates, with %s', (_, change, totalAmount, problems) => {
  // Without invoiceLines, the lines below are read as a source's prices and rates.
  const { taxTotals: _taxes, invoiceLines: _lines, ...header } = finished;
  // totalAmount comes after the spread so that it replaces the finished one; undefined leaves no
  // total to compare.
  const document = {
    ...header,
    totalAmount,
    lines: [LINE, { ...LINE, ...change }],
  };
  expect(completeDocument(document, {}).problems).toEqual(problems);
});

test('a tax that is given in pounds alone is not lost', () => {
  const { taxTotals: _, ...partial } = finished;
  const invoiceLines = finished.invoiceLines.map((line) => ({
    ...line,
    taxableItems: [{ taxType: 'T1', subType: 'V009', amount: 0.147 }],
  }));
  // With the total cleared too, only the missing rate can give the tax away; rebuilding from rates
  // would otherwise count it as 0.
  const { problems } = completeDocument({ ...partial, totalAmount: undefined, invoiceLines }, {});
  expect(problems).toEqual(['TAX_RATE_RANGE']);
});
