import { expect, test } from 'vitest';
import { documentFromSpec } from '../../documents/document-from-spec';
import { completeDocument } from './complete-document';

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
  expect(completeDocument({ ...finished, ...change }, {}).problems).toEqual(problems);
});
