import { expect, it } from 'vitest';
import { documentProblems, documentWarnings } from './document-problems';

const LINE = {
  itemCode: 'EG-100200300-1001',
  unitType: 'EA',
  unitValue: { currencySold: 'EGP' },
  taxableItems: [{ taxType: 'T1', subType: 'V009', rate: 14 }],
};
const INVOICE = {
  documentType: 'i',
  internalID: 'INV-1',
  receiver: { type: 'B', id: '100200300', address: { country: 'EG' } },
  invoiceLines: [LINE],
  totalAmount: 114,
};
const EXPORT = {
  ...INVOICE,
  documentType: 'ei',
  serviceDeliveryDate: '2026-01-01',
  receiver: { type: 'F', address: { country: 'DE' } },
  invoiceLines: [{ ...LINE, weightUnitType: 'KGM', weightQuantity: '2' }],
};

const withLine = (members: object) => ({ ...INVOICE, invoiceLines: [{ ...LINE, ...members }] });
const withTax = (taxType: string, subType: string, rate: number) =>
  withLine({ taxableItems: [{ taxType, subType, rate }] });
const withBuyer = (receiver: object, totalAmount: unknown = 114) => ({ ...INVOICE, receiver, totalAmount });

it.each<[string, unknown, string[]]>([
  ['a sound invoice', INVOICE, []],
  ['a sound export', EXPORT, []],
  ['a text', 'x', ['NOT_AN_ETA_DOCUMENT']],
  [
    'a local invoice called an export',
    { ...INVOICE, documentType: 'ei' },
    [
      'EXPORT_RECEIVER_NOT_F',
      'EXPORT_RECEIVER_COUNTRY_EG',
      'SERVICE_DELIVERY_DATE_MISSING',
      'WEIGHT_MISSING',
    ],
  ],
  [
    'an export in an unknown weight unit',
    { ...EXPORT, invoiceLines: [{ ...LINE, weightUnitType: 'EA', weightQuantity: 2 }] },
    ['WEIGHT_UNIT_INVALID'],
  ],
  ['a business without an id', withBuyer({ type: 'B', id: ' ' }), ['RECEIVER_ID_REQUIRED']],
  ['a business with a number for an id', withBuyer({ type: 'B', id: 100200300 }), []],
  ['a person at 25,000 pounds', withBuyer({ type: 'P' }, 25_000), ['RECEIVER_ID_REQUIRED']],
  ['a person below', withBuyer({ type: 'P' }, '24999.99'), []],
  ['a credit note of nothing', { ...INVOICE, documentType: 'c' }, ['REFERENCE_REQUIRED']],
  [
    'a credit note of itself',
    { ...INVOICE, documentType: 'c', references: ['A', 'INV-1'] },
    ['REFERENCE_INVALID'],
  ],
  ['an unknown kind', { ...INVOICE, documentType: 'C' }, []],
  [
    'lines that lack everything',
    { ...INVOICE, invoiceLines: [{}, null] },
    ['ITEM_CODE_MISSING', 'UNIT_TYPE_INVALID'],
  ],
  ['an unknown unit', withLine({ unitType: 'MTR' }), ['UNIT_TYPE_INVALID']],
  [
    'an unknown currency',
    withLine({ unitValue: { currencySold: 'constructor' } }),
    ['CURRENCY_CODE_INVALID'],
  ],
  ['a subtype of another case', withTax('T1', 'v009', 14), ['TAX_SUBTYPE_INVALID']],
  ['a tax type of another case', withTax('t1', 'V009', 14), []],
  ["a tax type of the language's own", withTax('constructor', 'V009', 14), ['TAX_SUBTYPE_INVALID']],
  ['a fixed tax with a rate', withTax('T3', 'Tbl02', 0.5), ['TAX_FIXED_RATE_NOT_ZERO']],
  ['a fixed fee with a rate', withTax('T7', 'Ent02', 1), ['TAX_FIXED_RATE_NOT_ZERO']],
])('judges %s', (_, document, problems) => expect(documentProblems(document)).toEqual(problems));

it('warns of a person without an id on a small invoice only', () => {
  const warnings = [24_999.99, 25_000, 'x'].map((total) =>
    documentWarnings(withBuyer({ type: 'P', id: ' ' }, total)),
  );
  expect(warnings).toEqual([['BUYER_PERSON_WITHOUT_ID'], [], []]);
  expect(documentWarnings(null)).toEqual([]);
});
