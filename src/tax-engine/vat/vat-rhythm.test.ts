import { expect, test } from 'vitest';
import { type VatRhythm, type VatRhythms, vatReturnOf, withRhythm } from './vat-rhythm';

const MONTHS = ['2026-08', '2026-11', '2027-02', '2027-05'];
const returnsOf = (rhythms: VatRhythms, ...filed: string[]) =>
  MONTHS.map((month) => vatReturnOf(month, rhythms, (period) => filed.includes(period)));

test.each<[string, [VatRhythm, string][], string[]]>([
  ['that never changed', [], MONTHS],
  ['that was always quarterly', [['quarterly', '']], ['2026-Q3', '2026-Q4', '2027-Q1', '2027-Q2']],
  [
    'that changes with the new year',
    [['quarterly', '2027-01']],
    ['2026-08', '2026-11', '2027-Q1', '2027-Q2'],
  ],
  [
    'whose first return of a new rhythm came late',
    [
      ['quarterly', ''],
      ['monthly', '2026-11'],
    ],
    ['2026-Q3', '2026-11', '2027-02', '2027-05'],
  ],
  [
    'that changes, and back again',
    [
      ['quarterly', '2026-10'],
      ['monthly', '2027-01'],
    ],
    ['2026-08', '2026-Q4', '2027-02', '2027-05'],
  ],
  [
    'that takes the change back',
    [
      ['quarterly', '2027-01'],
      ['monthly', '2027-01'],
    ],
    MONTHS,
  ],
  [
    'whose change is dated anew',
    [
      ['quarterly', '2027-01'],
      ['quarterly', '2026-10'],
    ],
    ['2026-08', '2026-Q4', '2027-Q1', '2027-Q2'],
  ],
  [
    'whose first change is corrected after the second',
    [
      ['quarterly', '2027-01'],
      ['monthly', '2027-04'],
      ['quarterly', '2026-10'],
    ],
    ['2026-08', '2026-Q4', '2027-Q1', '2027-Q2'],
  ],
])('a company %s keeps the rhythm of each period', (_name, changes, returns) => {
  const rhythms = changes.reduce<VatRhythms>((known, change) => withRhythm(known, ...change), {
    vatFrequency: 'monthly',
  });
  expect(returnsOf(rhythms)).toEqual(returns);
});

test('a plain rhythm of earlier versions leaves a quarter by the month that was begun so', () => {
  const quarterly: VatRhythms = { vatFrequency: 'quarterly' };
  expect(returnsOf(quarterly, '2026-10')).toEqual(['2026-Q3', '2026-11', '2027-Q1', '2027-Q2']);
  expect(returnsOf(quarterly, '2026-10', '2026-Q4')[1]).toBe('2026-Q4');
});
