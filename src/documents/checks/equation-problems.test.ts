import { expect, it } from 'vitest';
import { buildDocument } from '../build-document';
import { toPlain } from '../money';
import type { DocumentLine, TaxDocument } from '../tax-document';
import { equationProblems } from './equation-problems';

/** 3 × 10 pounds less 10 %, with T1, T3 and T4, beside a line sold in dollars. */
function soundDocument(): TaxDocument {
  return toPlain(
    buildDocument({}, [
      {
        quantity: 3,
        unitPriceEgp: 10,
        discRate: 10,
        taxes: [
          { taxType: 'T1', subType: 'V009', rate: 14 },
          { taxType: 'T3', subType: 'Tbl02', amount: 3 },
          { taxType: 'T4', subType: 'W001', rate: 1 },
        ],
      },
      { quantity: 1, currency: 'USD', sold: '1.00001', fx: '48.12345' },
    ]),
  );
}

type Break = (document: TaxDocument, lines: DocumentLine[]) => void;

it.each<[string, Break, string[]]>([
  ['nothing', () => {}, []],
  ['a sales total 0.01 away', (_, [line]) => shift(line!, 'salesTotal', 0.01), ['netTotal']],
  [
    'a sales total further away',
    (_, [line]) => shift(line!, 'salesTotal', 0.01001),
    ['salesTotal', 'netTotal'],
  ],
  ['a unit in the net total', (_, [line]) => shift(line!, 'netTotal', 0.00001), ['netTotal', 'total']],
  ['a unit in the total', (_, [line]) => shift(line!, 'total', -0.00001), ['total']],
  ['an unreadable quantity', (_, [line]) => set(line, { quantity: 'x' }), ['amount', 'salesTotal']],
  ['a rate beside pounds', (_, [line]) => set(line!.unitValue, { currencyExchangeRate: null }), ['currency']],
  ['no currency', (_, [line]) => set(line!.unitValue, { currencySold: undefined }), ['amountEGP']],
  ['a wrong discount', (_, [line]) => set(line!.discount, { rate: 11 }), ['discount.amount']],
  ['an unreadable discount', (_, [line]) => set(line!.discount, { rate: 'x' }), ['discount', 'netTotal']],
  ['an unreadable rate', (_, [line]) => set(line!.taxableItems[0], { rate: 'abc' }), ['T1', 'T1']],
  ['a rate of a fixed tax', (_, [line]) => set(line!.taxableItems[1], { rate: 0.5 }), ['T3 rate']],
  ['a wrong withheld tax', (_, [line]) => set(line!.taxableItems[2], { rate: 2 }), ['T4']],
  ['no fees total', (_, [line]) => set(line, { totalTaxableFees: undefined }), ['totalTaxableFees']],
  ['no value difference', (_, [line]) => set(line, { valueDifference: undefined }), ['valueDifference']],
  ['no items discount', (_, [line]) => set(line, { itemsDiscount: undefined }), ['itemsDiscount']],
  ['a tax given twice', (_, [line]) => line!.taxableItems.push(line!.taxableItems[0]!), ['taxType']],
])('finds %s', (_, breakIt, names) => {
  const document = soundDocument();
  breakIt(document, document.invoiceLines);
  const problems = equationProblems(document).filter((problem) => problem.startsWith('invoiceLines'));
  expect(problems).toEqual(names.map((name) => `invoiceLines[0] ${name}`));
});

it.each<[string, Break, string[]]>([
  [
    'foreign money',
    (_, [, line]) => set(line!.unitValue, { amountEGP: 48.12394 }),
    ['invoiceLines[1] amountEGP'],
  ],
  ['the sales total', (document) => set(document, { totalSalesAmount: 1 }), ['totalSalesAmount']],
  ['the net total', (document) => set(document, { netAmount: undefined }), ['netAmount']],
  ['the discounts', (document) => set(document, { totalDiscountAmount: 3.00001 }), ['totalDiscountAmount']],
  [
    'the items discounts',
    (document) => set(document, { totalItemsDiscountAmount: 1 }),
    ['totalItemsDiscountAmount'],
  ],
  ['the extra discount', (document) => set(document, { extraDiscountAmount: 1 }), ['totalAmount']],
  ['missing tax totals', (document) => set(document, { taxTotals: undefined }), ['taxTotals', 'taxTotals']],
  ['a tax total too few', (document) => document.taxTotals.pop(), ['taxTotals']],
  [
    'a tax total too many',
    (document) => document.taxTotals.push({ taxType: 'T5', amount: 0 }),
    ['taxTotals'],
  ],
  ['a wrong tax total', (document) => set(document.taxTotals[0], { amount: 1 }), ['taxTotals']],
  ['no lines', (document) => set(document, { invoiceLines: 'x' }), ['invoiceLines']],
])('finds a fault in %s', (_, breakIt, problems) => {
  const document = soundDocument();
  breakIt(document, document.invoiceLines);
  expect(equationProblems(document)).toEqual(problems);
});

it('reports what is no document at all, and never fails', () => {
  expect([undefined, null, 'x', []].map(equationProblems)).toEqual(Array(4).fill(['invoiceLines']));
  expect(equationProblems({ invoiceLines: [null] })).toContain('invoiceLines[0] amount');
});

function set(record: object | undefined, members: object): void {
  Object.assign(record!, members);
}

function shift(line: DocumentLine, figure: 'salesTotal' | 'netTotal' | 'total', by: number): void {
  line[figure] = Number((line[figure] + by).toFixed(5));
}
