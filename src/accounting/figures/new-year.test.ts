import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { enumerateMonths } from '../../tax-engine/periods';
import { type VatRhythms, withRhythm } from '../../tax-engine/vat/vat-rhythm';
import { type AccountingPrefs, prefsOf } from '../preferences';
import type { ChosenPeriod, CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { expenseFigures } from './expenses';
import { overviewFigures } from './overview';
import { trialBalance } from './trial-balance';
import { vatReturn } from './vat-return';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

/** Sells for 60,000 a month since October 2026, with a clerk, an office and a machine. */
function booksOn(day: string, filed: readonly string[] = [], settings: Partial<AccountingPrefs> = {}) {
  vi.setSystemTime(new Date(`${day}T10:00Z`));
  const sales = enumerateMonths('2026-10', day.slice(0, 7))
    .map(({ key }) => ledgerDocument({ dateIssued: `${key}-01`, netAmount: 60_000, vatAmount: 8400 }))
    .map((sale, index) => ({ ...sale, uuid: `S${index}` }));
  const rent = { id: 'r', category: 'rent', amount: 20_000, startDate: '2026-10-01', whtRate: 5 };
  return openBooks('310000001', sales, {
    ...{ manualDocs: [], payments: [], whtEntries: [], sapSnapshot: null, refusedSales: [] },
    addrOverrides: {},
    prefs: prefsOf({ hasEmployees: true, ...settings }),
    expenses: [{ ...rent, frequency: 'monthly' }],
    employees: [{ id: '1', name: 'منى', grossMonthly: 10_000, insured: false, firstMonth: '2026-10' }],
    assets: [{ id: 'm', name: '', category: 'machinery', cost: 48_000, purchaseDate: '2026-10-01' }],
    filings: Object.fromEntries(filed.map((id) => [id, { filed: true }])),
  } as unknown as CompanyBooks);
}
const period = (preset: string): ChosenPeriod => ({ preset, fromYm: '', toYm: '' });

const LATE = ['vat10:2026-11', 'vat10:2026-10'];
const OF_DECEMBER = ['vat10:2026-12', 'wht41:2026-Q4'];
test.each<[string, string[], string[]]>([
  ['2027-01-01', [], [...OF_DECEMBER, 'annual:2026', ...LATE]],
  ['2027-01-10', LATE, [...OF_DECEMBER, 'annual:2026', 'vat10:2027-01', 'wht41:2027-Q1']],
  ['2027-01-31', OF_DECEMBER, ['annual:2026', ...LATE, 'vat10:2027-01', 'wht41:2027-Q1']],
  ['2027-03-10', [], ['vat10:2027-02', 'annual:2026', 'vat10:2027-01', ...OF_DECEMBER.toReversed()]],
  [
    '2027-03-10',
    [...LATE, ...OF_DECEMBER, 'vat10:2027-01'],
    ['vat10:2027-02', 'annual:2026', 'vat10:2027-01', 'vat10:2027-03', 'wht41:2027-Q1'],
  ],
])('on %s, with %j filed, the first page lists what is due', (day, filed, shown) => {
  const { returns } = overviewFigures(booksOn(day, filed), { period: period('this_year') });
  expect(returns.map(({ id }) => id)).toEqual(shown);
});

const BY_MONTH = withRhythm({ vatFrequency: 'monthly' }, 'quarterly', '2027-01');
const BY_QUARTER = withRhythm({ vatFrequency: 'quarterly' }, 'monthly', '2027-01');
const OLD_SETTING = { vatFrequency: 'quarterly' } as const;
test.each<[string, string[], VatRhythms, string[], string]>([
  ['2026-12-27', ['2026-10'], BY_MONTH, ['2026-11 8400', '2026-12 8400'], '2026-12-31 شهري'],
  ['2026-12-27', ['2026-10'], OLD_SETTING, ['2026-11 8400', '2026-12 8400'], '2026-12-31 شهري'],
  ['2027-01-05', ['2026-10', '2026-11'], BY_MONTH, ['2026-12 8400', '2027-Q1 8400'], '2027-01-31 شهري'],
  ['2027-02-01', ['2026-10', '2026-11', '2026-12'], BY_MONTH, ['2027-Q1 16800'], '2027-04-30 ربع سنوي'],
  ['2026-12-27', [], BY_QUARTER, ['2026-Q4 25200'], '2027-01-31 ربع سنوي'],
  ['2027-02-01', ['2026-Q4'], BY_QUARTER, ['2027-01 8400', '2027-02 8400'], '2027-02-28 شهري'],
])(
  'on %s, with %j filed and another rhythm since, each period keeps its own return',
  (day, filed, rhythms, open, next) => {
    const books = booksOn(
      day,
      filed.map((key) => `vat10:${key}`),
      rhythms,
    );
    const { returns, deadlines } = overviewFigures(books, { period: period('this_year') });
    const vat = returns.filter(({ formType, status }) => formType === 'vat10' && status !== 'filed');
    expect(vat.map(({ periodKey, amountDue }) => `${periodKey} ${amountDue}`)).toEqual(open);
    expect(vat.every(({ status }) => status === 'ready')).toBe(true);
    expect(`${deadlines[0]!.due} ${deadlines[0]!.freq}`).toBe(next);
    // The tab of the return counts the same.
    for (const { periodKey, amountDue } of vat)
      expect(vatReturn(books, { period: periodKey, credit: null }).form.netPayable).toBe(amountDue);
  },
);

test.each([
  ['2027-01-10', 'this_year', 60_000 - 20_000 - 10_000 - 750],
  ['2027-03-10', 'this_year', 3 * (60_000 - 20_000 - 10_000 - 750)],
  ['2027-01-10', 'year:2026', 3 * (60_000 - 20_000 - 10_000) - 12_000],
  ['2027-03-10', 'all', 6 * (60_000 - 20_000 - 10_000) - 12_000 - 3 * 750],
])('on %s the profit of %s counts what it cost so far', (day, preset, profit) => {
  const books = booksOn(day);
  expect(overviewFigures(books, { period: period(preset) }).profit).toBe(profit);
  // These keep all of their months.
  const months = { this_year: 12, 'year:2026': 3, all: 15 }[preset]!;
  expect(expenseFigures(books, period(preset)).total).toBe(months * 20_000);
  const { accounts } = trialBalance(books, period(preset));
  const balance = (wanted: string) => accounts.find(({ code }) => code === wanted)?.balance;
  expect([balance('5201'), balance('5301')]).toEqual([months * 20_000, months * 10_000]);
  expect(balance('5401')).toBe({ this_year: 9000, 'year:2026': 12_000, all: 21_000 }[preset]);
});
