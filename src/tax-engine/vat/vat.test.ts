import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { LedgerDocument } from '../ledger-document';
import { computeVatForm10 } from './vat-form10';
import { computeVatPeriodSeries } from './vat-series';

type Row = [LedgerDocument['direction'], LedgerDocument['kind'], number, number, Partial<LedgerDocument>?];

const deductible = { vatDeductible: true };
const march: LedgerDocument[] = (
  [
    ['sale', 'invoice', 12345.67, 1728.39],
    ['sale', 'invoice', 5000.1, 0, { isExport: true }],
    ['sale', 'invoice', 800.05, 0, { pendingAction: 'cancel_requested' }],
    ['sale', 'invoice', 2000, 0, { scheduleTax: 160 }],
    ['sale', 'receipt', 99.99, 14],
    ['sale', 'credit', 1000.33, 140.05],
    ['sale', 'credit', 250.05, 0, { isExport: true }],
    ['sale', 'credit', 50.05, 0],
    ['sale', 'debit', 333.33, 46.67],
    ['sale', 'invoice', 7777, 1088.78, { status: 'submitted' }],
    ['purchase', 'invoice', 4000.4, 560.06, deductible],
    ['purchase', 'invoice', 200, 28, { totalAmount: 0 }],
    ['purchase', 'customs', 3000, 420, deductible],
    ['purchase', 'receipt', 75.25, 10.54],
    ['purchase', 'credit', 500.5, 70.07, deductible],
    ['purchase', 'credit', 50, 7],
    ['purchase', 'debit', 20, 2.8, deductible],
    ['purchase', 'invoice', 7777, 1088.78, { status: 'cancelled', vatDeductible: true }],
    ['sale', 'invoice', 9999, 1399.86, { dateIssued: '2025-04-01' }],
  ] satisfies Row[]
).map(([direction, kind, netAmount, vatAmount, more]) =>
  ledgerDocument({ direction, kind, netAmount, vatAmount, ...more }),
);

describe('the VAT return', () => {
  it('of a month with documents of every kind', () => {
    expect(computeVatForm10(march, ' 2025-03 ', 123.45)).toEqual({
      monthKey: '2025-03',
      periodKey: '2025-03',
      validSalesCount: 5,
      validPurchCount: 2,
      creditNotesCount: 3,
      debitNotesCount: 1,
      ignoredInvalidCount: 2,
      salesNet: 19278.71,
      creditNotesNet: 1300.43,
      debitNotesNet: 333.33,
      salesExports: 4750.05,
      salesExempt: 750,
      outputVat: 1649.01,
      scheduleTax: 160,
      purchDeductibleNet: 6519.9,
      purchCreditNotesNet: 550.5,
      purchDebitNotesNet: 20,
      inputVat: 912.79,
      purchNonDeductible: 228.79,
      prevCredit: 123.45,
      netPayable: 772.77,
      carryForwardCredit: 0,
    });
  });

  it('of a quarter takes a document without a quarter by its date', () => {
    const docs = march.map((doc) => ({ ...doc, quarterKey: '' }));
    expect(computeVatForm10(docs, '2025-Q1').outputVat).toBe(1649.01);
    expect(computeVatForm10(docs, '2025-Q2').outputVat).toBe(1399.86);
  });

  it('never deducts less than nothing, and lets output VAT fall below it', () => {
    const notes = (['sale', 'purchase'] as const).map((direction) =>
      ledgerDocument({ direction, kind: 'credit', netAmount: 100, vatAmount: 14, vatDeductible: true }),
    );
    expect(computeVatForm10(notes, '2025-03')).toMatchObject({
      salesNet: -100,
      outputVat: -14,
      inputVat: 0,
      purchDeductibleNet: 0,
      carryForwardCredit: 14,
    });
  });
});

describe('a year of VAT returns', () => {
  // Output VAT, input VAT, credit carried in, payable, credit carried out; worked out in a spreadsheet.
  const year = [
    [1400.1, 2000.45, 250.5, 0, 850.85],
    [700.7, 350.15, 850.85, 0, 500.3],
    [0, 812.34, 500.3, 0, 1312.64],
    [910.33, 1120.99, 1312.64, 0, 1523.3],
    [140, 420.42, 1000, 0, 1280.42],
    [5600.56, 280.07, 1280.42, 4040.07, 0],
    [333.33, 666.66, 0, 0, 333.33],
    [420.01, 420, 333.33, 0, 333.32],
    [100, 0, 333.32, 0, 233.32],
    [0, 55.55, 233.32, 0, 288.87],
    [70.07, 14.01, 288.87, 0, 232.81],
    [999.99, 1500, 232.81, 0, 732.82],
  ] as const;
  const docs = year.flatMap(([output, input], month) => {
    const dateIssued = `2025-${String(month + 1).padStart(2, '0')}-28`;
    return [
      ledgerDocument({ dateIssued, vatAmount: output }),
      ledgerDocument({ dateIssued, direction: 'purchase', vatAmount: input, vatDeductible: true }),
    ];
  });
  const april = { creditCarryForward: 1000, netPayable: 0 };

  it('carries each credit on, and goes on from a filed return', () => {
    const series = computeVatPeriodSeries(docs, 2025, {
      openingCredit: 250.5,
      sapFiledVatByPeriod: { '2025-04': april },
    });
    expect(series.periods.map((p) => [p.prevCredit, p.netPayable, p.carryForwardCredit])).toEqual(
      year.map((row) => row.slice(2)),
    );
    expect(series.endingCredit).toBe(732.82);
    expect(series.periods.filter((p) => p.law6RefundEligible).map((p) => p.periodKey)).toEqual([
      '2025-04',
      '2025-05',
      '2025-10',
      '2025-11',
      '2025-12',
    ]);
    expect(series.byKey['2025-01']).toMatchObject({
      prevCreditSource: 'opening',
      prevCreditSourcePeriod: '',
    });
    expect(series.byKey['2025-04']).toMatchObject({ prevCreditSource: 'computed', sapFiled: april });
    expect(series.byKey['2025-05']).toMatchObject({
      prevCreditSource: 'sap',
      prevCreditSourcePeriod: '2025-04',
    });
  });

  it.each([
    ['quarterly', '2025-06', '2025-Q3'],
    ['monthly', '2025-Q2', '2025-07'],
  ])('goes on %s from the return of %s, which was filed before the rhythm changed', (rhythm, filed, next) => {
    const { byKey } = computeVatPeriodSeries(docs, 2025, {
      vatFrequency: rhythm,
      sapFiledVatByPeriod: { [filed]: { creditCarryForward: 77, netPayable: 0 } },
    });
    expect(byKey[next]).toMatchObject({ prevCredit: 77, prevCreditSourcePeriod: filed });
  });

  it.each([
    ['quarterly', 'each month by itself', ['2025-01', '2025-02', '2025-03'], [[90, 40]]],
    ['quarterly', 'in part by the month', ['2025-01', '2025-02'], [[50, 0]]],
    ['quarterly', 'as one', ['2025-01', '2025-02', '2025-03', '2025-Q1'], [[50, 0]]],
    [
      'monthly',
      'as one',
      ['2025-Q1'],
      [
        [0, 10],
        [0, 10],
        [50, 0],
      ],
    ],
    [
      'monthly',
      'by no return yet',
      [],
      [
        [90, 0],
        [0, 60],
        [0, 40],
      ],
    ],
  ])('takes a %s quarter that was declared %s as such', (vatFrequency, _how, filed, amounts) => {
    const bought = { direction: 'purchase', vatAmount: 60, vatDeductible: true } as const;
    const { periods } = computeVatPeriodSeries(
      [
        ledgerDocument({ dateIssued: '2025-01-05', vatAmount: 100 }),
        ledgerDocument({ ...bought, dateIssued: '2025-02-05' }),
        ledgerDocument({ dateIssued: '2025-03-05', vatAmount: 20 }),
      ],
      2025,
      { vatFrequency, openingCredit: 10, isFiled: (period) => filed.includes(period) },
    );
    const found = periods.slice(0, amounts.length);
    expect(found.map((period) => [period.netPayable, period.carryForwardCredit])).toEqual(amounts);
    expect(periods[amounts.length]).toMatchObject({ prevCredit: amounts.at(-1)![1] });
  });

  it('has four returns in the quarterly regime', () => {
    const series = computeVatPeriodSeries(docs, '2025', { vatFrequency: 'quarterly' });
    expect(series.periods.map((p) => [p.periodKey, p.carryForwardCredit, p.law6RefundEligible])).toEqual([
      ['2025-Q1', 1062.14, false],
      ['2025-Q2', 0, false],
      ['2025-Q3', 233.32, false],
      ['2025-Q4', 732.82, true],
    ]);
  });
});
