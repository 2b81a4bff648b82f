import { expect, test } from 'vitest';
import { normalizeSapSnapshot } from '../../core-taxation/position/snapshot';
import { prefsOf } from '../preferences';
import type { Outline } from '../thread/outline';
import {
  choosePeriod,
  chooseRange,
  firstPeriods,
  monthOnShow,
  type Periods,
  THIS_YEAR,
  vatPeriodOf,
} from './periods';
import { periodSelector } from './selector';

const NOW = new Date('2026-12-25T12:00:00');
const month = (key: string, documents = 4) => ({
  ...{ key, documents, valid: documents - 1 },
  ...{ ofPortal: 0, lacking: 0, rest: 0 },
});
const LEDGER: Outline = {
  documents: 13,
  ofPortal: 0,
  hasReceipts: false,
  lacksDetails: false,
  doubts: [],
  months: [month('2026-08'), month('2025-03'), month('2019-02')],
};

const begin = () => firstPeriods(THIS_YEAR, LEDGER, NOW);
const unitsOf = ({ period, vatMonth, vatQuarter, whtQuarter, annualYear }: Periods) =>
  [period.preset, period.fromYm, period.toYm, vatMonth, vatQuarter, whtQuarter, annualYear].join(' ');

test.each([
  ['this_year', 'this_year   2026-08 2026-Q3 2026-Q3 2026'],
  ['prev_month', 'prev_month   2026-11 2026-Q4 2026-Q4 2026'],
  ['year:2025', 'year:2025   2025-03 2025-Q1 2025-Q1 2025'],
  ['custom', 'custom 2026-12 2026-12 2026-12 2026-Q4 2026-Q4 2026'],
  ['vatm:2025-02', 'custom 2025-02 2025-02 2025-02 2026-Q4 2026-Q4 2026'],
  ['whtq:2025-Q2', 'custom 2025-04 2025-06 2026-12 2025-Q2 2025-Q2 2026'],
  ['annyear:2026', 'this_year   2026-12 2026-Q4 2026-Q4 2026'],
  ['annyear:2024', 'year:2024   2026-12 2026-Q4 2026-Q4 2024'],
  ['month:2025-03', 'custom 2025-03 2025-03 2025-03 2025-Q1 2025-Q1 2025'],
  ['vat10:2025-03', 'this_year   2025-03 2026-Q4 2026-Q4 2026'],
  ['vat10:2025-Q1', 'this_year   2026-12 2025-Q1 2026-Q4 2026'],
  ['wht41:2025-Q1', 'this_year   2026-12 2026-Q4 2025-Q1 2026'],
  ['annual:2025', 'this_year   2026-12 2026-Q4 2026-Q4 2025'],
  ['sapyear:all', 'this_year   2026-12 2026-Q4 2026-Q4 2026'],
])('the choice %s', (value, units) => {
  expect(unitsOf(choosePeriod(begin(), value, LEDGER, NOW))).toBe(units);
});

test('a range within a quarter is that quarter, and is still there after a reload', () => {
  const chosen = chooseRange(begin(), { fromYm: '2025-02', toYm: '2025-03' }, LEDGER, NOW);
  expect(unitsOf(chosen)).toBe('custom 2025-02 2025-03 2025-03 2025-Q1 2025-Q1 2025');
  expect(firstPeriods(chosen.period, LEDGER, NOW)).toEqual(chosen);
});

test.each([
  ['this_year', '2026-12'],
  ['prev_month', '2026-11'],
  ['year:2025', '2025-12'],
  ['vatq:2026-Q3', '2026-09'],
  ['vatq:2027-Q1', '2027-03'],
  ['all', '2026-12'],
])('of %s the payroll shows %s', (value, month) => {
  expect(monthOnShow(choosePeriod(begin(), value, LEDGER, NOW).period, LEDGER, NOW)).toBe(month);
});

test('of a period that still runs the payroll shows no month to come', () => {
  const period = { preset: 'custom', fromYm: '2026-11', toYm: '2027-02' };
  expect(monthOnShow(period, LEDGER, NOW)).toBe('2026-12');
});

test.each([
  ['overview', 'monthly', 'this_year', '4 مستندات · السنة الحالية (2026)'],
  ['vat10', 'monthly', 'vatm:2026-12', '2026-12 · فواتير صالحة: 0'],
  ['vat10', 'quarterly', 'vatq:2026-Q4', '2026-Q4 · فواتير صالحة: 0'],
  ['wht41', 'monthly', 'whtq:2026-Q4', '2026-Q4 · معاملتان'],
  ['annual', 'monthly', 'annyear:2026', 'سنة 2026 · 4 مستندات'],
  ['sap', 'monthly', 'sapyear:all', 'كل السنوات · الفترات: 1'],
] as const)('the selector speaks the unit of %s (%s)', (tab, vatFrequency, chosen, count) => {
  const records = {
    prefs: prefsOf({ vatFrequency }),
    sapSnapshot: { ...normalizeSapSnapshot({}), periodMatrix: [{ year: '2021' }] as never },
  };
  const answered = () => ({ answer: { counted: 2 } }) as never;
  const books = { outline: LEDGER, companies: [], records, answered };
  const selector = periodSelector(tab, begin(), books, NOW);
  expect([selector.chosen, selector.count]).toEqual([chosen, count]);
  expect(selector.options.map(({ value }) => value)).toContain(chosen);
  const years = selector.options.flatMap(({ value }) => /:(\d{4})$/.exec(value)?.[1] ?? []);
  if (tab === 'overview') expect(years).toEqual(['2025', '2021', '2019']);
});

test('a return that was owed in another rhythm is shown, and the ones beside it, until another period is chosen', () => {
  const prefs = prefsOf({ vatFrequency: 'quarterly' });
  const records = { prefs, sapSnapshot: null };
  const books = { outline: LEDGER, companies: [], records, answered: () => undefined };
  const asked = choosePeriod(begin(), 'vat10:2024-05', LEDGER, NOW);
  expect(vatPeriodOf(asked, records)).toBe('2024-05');
  const { chosen, options } = periodSelector('vat10', asked, books, NOW);
  expect(chosen).toBe('vatm:2024-05');
  expect(options.map(({ value }) => value)).toEqual(expect.arrayContaining(['vatq:2026-Q4', chosen]));
  for (const [value, period] of [
    ['vatm:2024-06', '2024-06'],
    ['vatq:2025-Q1', '2025-Q1'],
    ['whtq:2025-Q2', '2025-Q2'],
    ['this_year', '2026-Q3'],
  ] as const)
    expect(vatPeriodOf(choosePeriod(asked, value, LEDGER, NOW), records)).toBe(period);
});
