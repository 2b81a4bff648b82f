/*
 * Checks how expenses expand into monthly occurrences and how the forecast adds them up. Most
 * cases pass one expense through a helper that reduces the result to amounts by date; the others
 * look at descriptions, withholding or the paid state. The clock is fixed in the middle of June
 * 2025, so what is paid and what is still to come doesn't depend on the day of the run.
 */
import { describe, expect, it } from 'vitest';
import type { ExpenseRecord } from './expense-definition';
import { forecastUpcomingExpenses } from './expense-forecast';
import { expandExpensesForRange } from './expense-occurrences';

const now = new Date('2025-06-15T12:00:00Z');
const expand = (expense: ExpenseRecord, from = '2025-01', to = '2025-12') =>
  expandExpensesForRange([{ id: 'e', ...expense }], from, to, { now });
/**
 * Dates can serve as keys because one expense gives at most one occurrence a month.
 */
const amounts = (...args: Parameters<typeof expand>) =>
  Object.fromEntries(expand(...args).map(({ date, amount }) => [date, amount]));

describe('an expense', () => {
  it.each<[string, ExpenseRecord, Record<string, number>]>([
    [
      'paid every quarter',
      { amount: 3000, startDate: '2025-02-15', frequency: 'quarterly' },
      { '2025-02-15': 3000, '2025-05-15': 3000, '2025-08-15': 3000, '2025-11-15': 3000 },
    ],
    [
      'spread over the months that it covers',
      { amount: 1000, startDate: '2025-10-31', frequency: 'quarterly', recognitionMode: 'accrual' },
      { '2025-10-31': 333.33, '2025-11-30': 333.33, '2025-12-31': 333.33 },
    ],
    [
      'that ends early in a month counts in it',
      { amount: 50, startDate: '2025-01-20', frequency: 'monthly', endDate: '2025-02-05' },
      { '2025-01-20': 50, '2025-02-20': 50 },
    ],
    [
      'with a number of payments',
      { amount: 9, startDate: '2024-12-31', frequency: 'semiannual', endMode: 'occurrences', occurrences: 2 },
      { '2025-06-30': 9 },
    ],
    [
      'with months skipped and changed',
      {
        amount: 50,
        startDate: '2025-10-01',
        frequency: 'monthly',
        overrides: { '2025-10': { skipped: true }, '2025-11': { actualAmount: 0 } },
      },
      { '2025-11-01': 0, '2025-12-01': 50 },
    ],
    ['paid once', { amount: 70, startDate: '2025-03-09' }, { '2025-03-09': 70 }],
  ])('%s', (_, expense, expected) => {
    // The comparison is exact, so a payment in a month that isn't listed fails the case too.
    expect(amounts(expense)).toEqual(expected);
  });

  it('paid weekly stops after the number of payments, wherever the range begins', () => {
    const weekly: ExpenseRecord = {
      amount: 100,
      startDate: '2025-09-01',
      frequency: 'weekly',
      endMode: 'occurrences',
      occurrences: 8,
    };
    // September has five Mondays from the 1st on, which leaves three of the eight payments for
    // October.
    expect(amounts(weekly)).toEqual({ '2025-09-01': 500, '2025-10-01': 300 });
    expect(amounts(weekly, '2025-10')).toEqual({ '2025-10-01': 300 });
    // The skipped September still uses up its five payments; they don't move to later months.
    expect(amounts({ ...weekly, overrides: { '2025-09': { skipped: true } } })).toEqual({
      '2025-10-01': 300,
    });
    // The 6th and the 13th of October remain, the end date included.
    expect(amounts({ ...weekly, endMode: 'endDate', endDate: '2025-10-13' })).toEqual({
      '2025-09-01': 500,
      '2025-10-01': 200,
    });
  });

  // The range opens two months before the start, and those months must give nothing. The first
  // year carries no note of an increase, since none has been applied yet.
  it('grows each year from its anniversary on', () => {
    const rent: ExpenseRecord = {
      description: 'إيجار',
      amount: 12000,
      startDate: '2023-03-01',
      frequency: 'annual',
      annualEscalationPct: 10,
      whtRate: 5,
    };
    expect(expand(rent, '2023-01', '2025-12')).toMatchObject([
      { amount: 12000, whtAmount: 600, description: 'إيجار' },
      { amount: 13200, whtAmount: 660, description: 'إيجار (زيادة 10%/سنة)' },
      { amount: 14520, whtAmount: 726, supplierName: 'إيجار' },
    ]);
  });

  it('counts as paid up to today unless the owner said otherwise', () => {
    const expense: ExpenseRecord = { amount: 1, startDate: '2025-04-15', frequency: 'monthly' };
    const paid = (more: ExpenseRecord) =>
      expand({ ...expense, ...more }, '2025-05', '2025-07').map((e) => e.paid);
    // June's payment falls on the 15th, the very day of the fixed clock, and already counts as
    // paid.
    expect(paid({})).toEqual([true, true, false]);
    // A mark for one month outweighs both the default and the date, so even a future payment can
    // be paid.
    expect(paid({ paidByDefault: false, overrides: { '2025-07': { paid: true } } })).toEqual([
      false,
      false,
      true,
    ]);
  });

  it('is forecast from next month on', () => {
    const forecast = forecastUpcomingExpenses(
      [
        { amount: 10.1, startDate: '2025-01-10', frequency: 'monthly' },
        { amount: 5, startDate: '2025-07-01' },
      ],
      now,
    );
    // Three months make 15.1 + 10.1 + 10.1 = 35.3, and twelve make 12 × 10.1 + 5 = 126.2. June is
    // left out.
    expect(forecast).toMatchObject({ fromYm: '2025-07', toYm: '2026-06', total3m: 35.3, total12m: 126.2 });
    expect(forecast.byMonth).toMatchObject({ '2025-07': 15.1, '2025-08': 10.1 });
    // 100 months are cut to 36, counted from June 2025.
    expect(forecastUpcomingExpenses([], now, 100).toYm).toBe('2028-06');
  });
});
