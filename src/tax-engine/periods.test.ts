import { expect, it } from 'vitest';
import { enumerateMonths, monthsBetweenYm, quarterOfDate, shiftYmStr } from './periods';

it('lists months in order, whichever end comes first, and at most fifteen years', () => {
  expect(enumerateMonths('2025-01', '2024-11')).toEqual([
    { key: '2024-11', label: 'نوفمبر 2024', shortLabel: 'نوفمبر' },
    { key: '2024-12', label: 'ديسمبر 2024', shortLabel: 'ديسمبر' },
    { key: '2025-01', label: 'يناير 2025', shortLabel: 'يناير' },
  ]);
  expect(enumerateMonths('2020-01', '2035-12').map(({ key }) => key)).toMatchObject({
    length: 180,
    179: '2034-12',
  });
  expect(enumerateMonths('2025-1', '2025-03')).toEqual([]);
});

it('counts months across years', () => {
  expect(shiftYmStr('2025-01', -1)).toBe('2024-12');
  expect(shiftYmStr('2024-12', 13)).toBe('2026-01');
  expect(shiftYmStr('2025', 1)).toBe('');
  expect(monthsBetweenYm('2024-11', '2025-02')).toBe(3);
  expect(monthsBetweenYm('2025-02', '')).toBe(0);
});

it('finds the quarter of a date', () => {
  expect(['2025-03-31T22:00:00Z', '2025-04', '2025-12-01', ''].map(quarterOfDate)).toEqual([
    '2025-Q1',
    '2025-Q2',
    '2025-Q4',
    '',
  ]);
});
