import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { enumerateMonths } from '../../tax-engine/periods';
import { type AccountingPrefs, prefsOf } from '../preferences';
import type { ChosenPeriod, CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { expenseFigures } from './expenses';
import { overviewFigures } from './overview';
import { trialBalance } from './trial-balance';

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

test('who changes to quarterly returns with a month still open files that month by itself', () => {
  const books = booksOn('2027-01-05', ['vat10:2026-10', 'vat10:2026-11'], { vatFrequency: 'quarterly' });
  const { returns, deadlines } = overviewFigures(books, { period: period('this_year') });
  const december = { id: 'vat10:2026-12', dueDate: '2027-01-31', amountDue: 8400, status: 'ready' };
  const vat = returns.filter(({ formType }) => formType === 'vat10');
  expect(vat).toMatchObject([december, { id: 'vat10:2027-Q1', dueDate: '2027-04-30', amountDue: 8400 }]);
  expect(deadlines[0]).toMatchObject({ id: 'vat10', due: '2027-01-31', freq: 'شهري' });
  const later = booksOn('2027-02-01', ['vat10:2026-10'], { vatFrequency: 'quarterly' });
  const [next] = overviewFigures(later, { period: period('this_year') }).deadlines;
  expect(next).toMatchObject({ id: 'vat10', due: '2027-04-30', freq: 'ربع سنوي' });
});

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
