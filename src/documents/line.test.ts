import { describe, expect, it } from 'vitest';
import { buildLine, type LineSpec } from './line';
import { toPlain } from './money';

const lineOf = (spec: LineSpec) => toPlain(buildLine({ quantity: 1, ...spec }));

describe('a line', () => {
  it('rounds the price, the discount and the tax once each', () => {
    const line = lineOf({
      quantity: '3',
      unitPriceEgp: '33.333335',
      discRate: '10',
      taxes: [{ taxType: 'T1', subType: 'V009', rate: '14' }],
    });
    expect(line).toMatchObject({
      unitValue: { currencySold: 'EGP', amountEGP: 33.33334 },
      salesTotal: 100.00002,
      discount: { rate: 10, amount: 10 },
      netTotal: 90.00002,
      taxableItems: [{ taxType: 'T1', amount: 12.6, subType: 'V009', rate: 14 }],
      total: 102.60002,
    });
  });

  it('taxes fees and the table tax, and withholds T4', () => {
    const line = lineOf({
      quantity: 2,
      unitPriceEgp: 50,
      itemsDiscount: 1,
      taxes: [
        { taxType: 'T5', subType: 'ST01', rate: 10 },
        { taxType: 'T3', subType: 'Tbl02', amount: 5 },
        { taxType: 'T2', subType: 'Tbl01', rate: 10 },
        { taxType: 'T1', subType: 'V009', rate: 14 },
        { taxType: 'T4', subType: 'W001', rate: 1 },
        { taxType: 'T13', subType: 'ST03', amount: 2 },
      ],
    });
    expect(line.taxableItems.map(({ taxType, amount }) => [taxType, amount])).toEqual([
      ['T5', 10],
      ['T3', 5],
      ['T2', 11.5],
      ['T1', 17.71],
      ['T4', 0.99],
      ['T13', 2],
    ]);
    expect(line).toMatchObject({ totalTaxableFees: 10, itemsDiscount: 1, total: 144.22 });
  });

  it('converts a foreign price at its rate', () => {
    expect(lineOf({ currency: 'usd', sold: '10.5', fx: '48.12345' }).unitValue).toStrictEqual({
      currencySold: 'USD',
      amountEGP: 505.29623,
      amountSold: 10.5,
      currencyExchangeRate: 48.12345,
    });
  });

  it.each([undefined, '', 0, 'unknown'])('is refused in a foreign currency with the rate %j', (fx) => {
    expect(() => lineOf({ currency: 'USD', sold: 100, fx })).toThrow('bad amount');
  });

  it.each<[LineSpec, object | undefined, number]>([
    [{ discRate: 0, discAmount: 5 }, { rate: 0, amount: 5 }, 95],
    [{ discRate: 10, discAmount: 5 }, { rate: 10, amount: 10 }, 90],
    [{ discAmount: 5 }, { rate: 0, amount: 5 }, 95],
    [{ discAmount: -5 }, { rate: 0, amount: -5 }, 105],
    [{ discAmount: 0 }, undefined, 100],
  ])('with %j has the discount %j', (spec, discount, netTotal) => {
    const line = lineOf({ unitPriceEgp: 100, ...spec });
    expect(line.discount).toEqual(discount);
    expect('discount' in line).toBe(discount !== undefined);
    expect(line.netTotal).toBe(netTotal);
  });

  it('counts the last of several entries of one type, once', () => {
    const line = lineOf({
      unitPriceEgp: 100,
      taxes: [{ taxType: 'T1', rate: 14 }, { taxType: 't1', rate: 10 }, null],
    });
    expect(line.taxableItems).toMatchObject([
      { taxType: 'T1', amount: 10, rate: 14 },
      { taxType: 'T1', amount: 10, rate: 10 },
      { taxType: '', amount: 0, rate: 0 },
    ]);
    expect(line.total).toBe(110);
  });

  it('takes fixed taxes by their amount and other fees by their rate', () => {
    const line = lineOf({
      unitPriceEgp: 100,
      taxes: [
        { taxType: 'T3', subType: 'Tbl02', rate: 5, amount: 7 },
        { taxType: 'T6', subType: 'ST02', rate: 5, amount: 8 },
        { taxType: 'T5', subType: 'ST01', rate: 5, amount: 9 },
      ],
    });
    expect(line.taxableItems.map((tax) => tax.amount)).toEqual([7, 8, 5]);
  });

  it.each([
    ['6221234567890', 'GS1'],
    [' 12345678 ', 'GS1'],
    ['1234567', 'EGS'],
    ['123456789012345', 'EGS'],
    ['EG-123456789-1001', 'EGS'],
  ])('of the item code %j is of the type %s', (itemCode, itemType) => {
    expect(lineOf({ itemCode }).itemType).toBe(itemType);
    expect(lineOf({ itemCode, itemType: 'EGS' }).itemType).toBe('EGS');
  });

  it('keeps its members in the order that is signed', () => {
    const line = lineOf({ discAmount: 1, extra: { weightUnitType: 'KGM', weightQuantity: 2 } });
    expect(Object.keys(line).join(' ')).toBe(
      'description itemType itemCode unitType weightUnitType weightQuantity quantity unitValue salesTotal ' +
        'discount netTotal valueDifference totalTaxableFees itemsDiscount taxableItems total',
    );
  });
});
