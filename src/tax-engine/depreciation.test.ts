/*
 * Checks the tax depreciation of a single asset for one year at a time. Each case changes a few
 * fields of a standard machine bought on the last day of 2025, then compares the accelerated
 * amount, the year's depreciation, the accumulated depreciation and the book value, in that order.
 */
import { expect, it } from 'vitest';
import { computeDepreciationSchedule, type FixedAsset } from './depreciation';

const asset = (fields: Partial<FixedAsset>): FixedAsset => ({
  id: 'a',
  name: 'أصل',
  category: 'machinery',
  cost: 100_000,
  purchaseDate: '2025-12-31',
  ...fields,
});

// In the first case 30 % of 100,000 goes first, then 25 % of the remaining 70,000: 30,000 + 17,500
// = 47,500.
it.each<[string, Partial<FixedAsset>, number, number[] | undefined]>([
  ['machinery, accelerated', { accelerated30: true }, 2025, [30_000, 47_500, 47_500, 52_500]],
  ['the year after', { accelerated30: true }, 2026, [0, 13_125, 60_625, 39_375]],
  ['machinery', {}, 2025, [0, 25_000, 25_000, 75_000]],
  [
    'computers, never accelerated',
    { category: 'computers', accelerated30: true },
    2027,
    [0, 12_500, 87_500, 12_500],
  ],
  ['a building in its last year', { category: 'buildings' }, 2044, [0, 5_000, 100_000, 0]],
  ['a building after that', { category: 'buildings' }, 2045, [0, 0, 100_000, 0]],
  ['an unknown class', { category: 'toString' }, 2025, [0, 25_000, 25_000, 75_000]],
  ['an asset sold this year', { disposalDate: '2025-02-01' }, 2025, [0, 25_000, 25_000, 75_000]],
  ['an asset sold last year', { disposalDate: '2025-02-01' }, 2026, undefined],
  ['an asset that is bought later', {}, 2024, undefined],
])('depreciates %s', (_, fields, year, expected) => {
  const { rows, totalYearDepreciation } = computeDepreciationSchedule([asset(fields)], year);
  const figures = rows.map((row) => [
    row.acceleratedAmount,
    row.yearDepreciation,
    row.accumulatedDepreciation,
    row.endingBookValue,
  ]);
  // An undefined expectation means no row at all, which differs from a row of zeros.
  expect(figures).toEqual(expected ? [expected] : []);
  expect(totalYearDepreciation).toBe(expected?.[1] ?? 0);
});
