import { expect, test } from 'vitest';
import { buildMonthWindows } from './month-windows';

const now = new Date('2025-02-10T12:00:00Z');
const months = (from: string, to: string, options = {}) =>
  buildMonthWindows(from, to, { now, ...options }).map(({ toDate }) => toDate);

test.each<[string, string, object, string[]]>([
  ['2024-11', '2025-02', {}, ['2025-02-10', '2025-01-31', '2024-12-31', '2024-11-30']],
  ['2025-01', '2024-12-15', {}, ['2025-01-31', '2024-12-31']],
  ['2024-02', '2024-02', {}, ['2024-02-29']],
  ['2025-02', '2025-09', {}, ['2025-02-10']],
  ['2025-02', '2025-03', { clampToToday: false }, ['2025-03-31', '2025-02-28']],
  ['', '', {}, ['2025-02-10', '2025-01-31']],
])('from "%s" to "%s" %j', (from, to, options, expected) => {
  expect(months(from, to, options)).toEqual(expected);
});

test('reads no year before the portal, and no more than ten', () => {
  expect(months('1999-05', '2020-06')).toEqual(['2020-06-30', '2020-05-31']);
  const long = months('2020-01', '2035-12', { clampToToday: false });
  expect([long.length, long.at(-1)]).toEqual([120, '2026-01-31']);
});
