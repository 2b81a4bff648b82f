import fc from 'fast-check';
import { expect, it } from 'vitest';
import { buildDocument } from './build-document';
import { documentProblems } from './checks/document-problems';
import { equationProblems } from './checks/equation-problems';
import { FIXED_AMOUNT_SUBTYPES, TAX_SUBTYPES } from './codes/taxes';
import { documentFromSpec } from './document-from-spec';
import type { LineSpec } from './line';
import type { TaxEntry } from './line-taxes';
import { toPlain } from './money';

it('adds up its lines and lists the taxes by number', () => {
  const taxed = (rate: number, ...more: TaxEntry[]): LineSpec => ({
    quantity: 1,
    unitPriceEgp: 100,
    taxes: [...more, { taxType: 'T1', rate }],
  });
  const document = buildDocument(
    { internalID: 'INV-1', references: ['A'], headerExtra: { serviceDeliveryDate: '2026-01-01' } },
    [taxed(14, { taxType: 'T13', amount: 2 }), taxed(0, { taxType: 'T4', rate: 1 })],
    '10',
  );
  expect(toPlain(document)).toMatchObject({
    totalSalesAmount: 200,
    netAmount: 200,
    taxTotals: [
      { taxType: 'T1', amount: 14 },
      { taxType: 'T4', amount: 1 },
      { taxType: 'T13', amount: 2 },
    ],
    extraDiscountAmount: 10,
    totalAmount: 205,
  });
  expect(Object.keys(document).join(' ')).toBe(
    'issuer receiver documentType documentTypeVersion dateTimeIssued taxpayerActivityCode internalID ' +
      'serviceDeliveryDate references invoiceLines totalSalesAmount totalDiscountAmount netAmount taxTotals ' +
      'extraDiscountAmount totalItemsDiscountAmount totalAmount',
  );
});

it('never lets the fictional seller into a real invoice', () => {
  expect(buildDocument()).toMatchObject({ issuer: { id: '123456789' }, taxpayerActivityCode: '6201' });
  const document = documentFromSpec({ internalId: '7', lines: [{ quantity: 1, unitPriceEgp: 5 }] });
  expect(document).toMatchObject({ internalID: '7', totalAmount: 5 });
  expect(document).not.toHaveProperty('issuer');
  expect(document).not.toHaveProperty('taxpayerActivityCode');
  const own = { issuer: { id: '100200300' }, taxpayerActivityCode: '4711' };
  expect(documentFromSpec(own)).toMatchObject(own);
});

const figure = (min: number, max: number) =>
  fc
    .tuple(fc.integer({ min, max: max - 1 }), fc.nat(999_999))
    .map(([whole, fraction]) => `${whole}.${String(fraction).padStart(6, '0')}`);

const tax: fc.Arbitrary<TaxEntry> = fc
  .constantFrom(
    ...Object.entries(TAX_SUBTYPES).flatMap(([taxType, subTypes]) =>
      subTypes.map((subType) => ({ taxType, subType })),
    ),
  )
  .chain(
    (code): fc.Arbitrary<TaxEntry> =>
      FIXED_AMOUNT_SUBTYPES.includes(code.subType)
        ? figure(0, 1000).map((amount) => ({ ...code, amount }))
        : figure(0, 100).map((rate) => ({ ...code, rate })),
  );

const line: fc.Arbitrary<LineSpec> = fc.record(
  {
    itemCode: fc.constant('EG-100200300-1001'),
    unitType: fc.constant('EA'),
    quantity: figure(0, 1000),
    currency: fc.constantFrom('EGP', 'USD'),
    unitPriceEgp: figure(0, 10_000),
    sold: figure(0, 1000),
    fx: figure(1, 100),
    discRate: figure(0, 100),
    discAmount: figure(-50, 100),
    valueDifference: figure(-50, 100),
    itemsDiscount: figure(0, 100),
    taxes: fc.uniqueArray(tax, { selector: ({ taxType }) => taxType }),
  },
  { requiredKeys: ['itemCode', 'unitType', 'fx'] },
);

it('passes the checks whatever its lines', () => {
  const header = { documentType: 'i', receiver: { type: 'B', id: '100200300' } };
  fc.assert(
    fc.property(fc.array(line), figure(0, 100), (lines, extraDiscount) => {
      const document = buildDocument(header, lines, extraDiscount);
      for (const form of [document, toPlain(document)]) {
        expect([...equationProblems(form), ...documentProblems(form)]).toEqual([]);
      }
    }),
    { numRuns: 300 },
  );
}, 60_000);
