/*
 * Checks the period range, the period summary, the yearly summary, the reconciliation and the
 * archive filter, mostly on one small set of documents. The expected sums follow from that set, so
 * a document added or changed there shifts the numbers in several tests. Clocks are passed in
 * wherever a result depends on the present month or hour, which keeps the results the same on
 * whatever day the tests run.
 */
import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { filterArchiveDocs } from '../archive-filter';
import { summarizePayroll } from '../payroll';
import { type AccountingPeriod, resolvePeriodRange } from './period-range';
import { computePeriodSummary } from './period-summary';
import { computeReconciliation } from './reconciliation';
import { computeMonthlyYearlySummary } from './yearly-summary';

/**
 * Months count from 0, so this is 15 January 2025, at noon by the local clock, as the ranges are
 * read from local time.
 */
const now = new Date(2025, 0, 15, 12);
/**
 * One document of 2023, six of January and February 2025 and one without a date. The submitted and
 * the rejected one carry 999 each, so that a sum which wrongly took them in would stand out.
 */
const docs = [
  ledgerDocument({ dateIssued: '2023-05-01', netAmount: 7, vatAmount: 1 }),
  ledgerDocument({
    dateIssued: '2025-01-10',
    netAmount: 1000,
    vatAmount: 140,
    internalId: 'S-1',
    counterpartyName: 'Nile Co',
  }),
  ledgerDocument({ dateIssued: '2025-01-11', kind: 'credit', netAmount: 100, vatAmount: 14 }),
  ledgerDocument({
    dateIssued: '2025-02-10',
    direction: 'purchase',
    netAmount: 300,
    vatAmount: 42,
    vatDeductible: true,
  }),
  ledgerDocument({
    dateIssued: '2025-02-10',
    direction: 'purchase',
    kind: 'receipt',
    netAmount: 50,
    vatAmount: 7,
    isManual: true,
  }),
  ledgerDocument({ dateIssued: '2025-02-11', netAmount: 999, status: 'submitted' }),
  ledgerDocument({ dateIssued: '2025-02-11', netAmount: 999, status: 'rejected' }),
  ledgerDocument({ dateIssued: '', netAmount: 1 }),
];

describe('a period', () => {
  // Each row holds the period, its first and last month, the label and the month that stands for
  // it. The last two rows have their ends reversed and an unreadable month.
  it.each<[AccountingPeriod | undefined, string, string, string, string]>([
    [undefined, '2025-01', '2025-12', 'السنة الحالية (2025)', '2025-01'],
    ['this_month', '2025-01', '2025-01', 'يناير 2025', '2025-01'],
    ['prev_month', '2024-12', '2024-12', 'ديسمبر 2024', '2024-12'],
    ['last_3m', '2024-11', '2025-01', 'آخر 3 شهور (2024-11 ← 2025-01)', '2025-01'],
    ['this_quarter', '2025-01', '2025-03', 'الربع الأول 2025', '2025-01'],
    ['year:2023', '2023-01', '2023-12', 'سنة 2023', '2023-12'],
    ['year:23', '2022-01', '2024-12', 'كل السنوات', '2025-01'],
    [
      { preset: 'custom', fromYm: '2025-06', toYm: '2025-02' },
      '2025-02',
      '2025-06',
      '2025-02 ← 2025-06',
      '2025-06',
    ],
    [
      { preset: 'custom', fromYm: 'soon', toYm: '2025-03' },
      '2025-01',
      '2025-03',
      '2025-01 ← 2025-03',
      '2025-03',
    ],
  ])('%j has its months', (period, fromYm, toYm, label, monthKey) => {
    // The years come unsorted and without 2025, so `year:23` shows that all years reach from the
    // oldest to the newest given, while its month stays the present one.
    const range = resolvePeriodRange(period, now, ['2024', '2022']);
    expect(range).toMatchObject({ fromYm, toYm, label, monthKey });
  });
});

describe('a period summary', () => {
  const twoMonths = { preset: 'custom', fromYm: '2025-01', toYm: '2025-02' };
  // The costs are easy to tell apart: each month has 10.1 of expenses, 110 of wages without
  // insurance and, from January 2025, 10 of depreciation. Noon UTC keeps the day the same on
  // clocks less than twelve hours away from it.
  const summaryOf = (period: AccountingPeriod, day: string) =>
    computePeriodSummary(
      docs,
      [{ amount: 10.1, startDate: '2024-01-01', frequency: 'monthly' }],
      summarizePayroll([
        { id: '1', name: '', nationalId: '', insuranceNo: '', grossMonthly: 110, insured: false },
      ]),
      period,
      {
        now: new Date(`${day}T12:00Z`),
        assets: [{ id: 'a', name: '', category: 'computers', cost: 240, purchaseDate: '2025-01-01' }],
      },
    );

  // Sales are 1000 - 100 = 900 and their tax 140 - 14 = 126. Purchases are 300 + 57 = 357, as the
  // receipt's tax of 7 can't be deducted. February has no valid sale, hence its net tax of 0 - 42.
  it('sums documents, expenses, payroll and depreciation', () => {
    expect(summaryOf(twoMonths, '2025-03-01')).toMatchObject({
      availableYears: ['2025', '2023'],
      docs: { length: 6 },
      totals: {
        salesInvCount: 1,
        salesCreditNet: 100,
        salesNetTotal: 900,
        outputVat: 126,
        purchInvCount: 2,
        purchNetTotal: 357,
        inputVat: 42,
        netVat: 84,
        grossMargin: 543,
        cancelledCount: 1,
        invalidCount: 1,
        totalDocs: 6,
      },
      manualExpensesTotal: 20.2,
      proratedDepreciation: 20,
      estimatedProfit: 282.8,
      months: [
        { key: '2025-01', label: 'يناير 2025', shortLabel: 'يناير', netVat: 126 },
        { key: '2025-02', netVat: -42, totalDocs: 4 },
      ],
      reconciliation: { invalidTotal: 1, cancelledOrRejectedTotal: 1 },
    });
  });

  // The margin is 543 for the two months and 908 - 357 = 551 for all years. On 2025-01-15 all
  // years have 13 months of expenses (131.3), 25 of wages since 2023-01 (2750) and one of
  // depreciation (10), which gives -2340.3. By 2026 it is 24 months of expenses, 36 of wages and
  // 12 of depreciation.
  it.each<[string, AccountingPeriod, boolean, [expenses: number, depreciation: number, profit: number]]>([
    ['2025-01-01', twoMonths, true, [10.1, 10, 412.9]],
    ['2025-02-28', twoMonths, true, [20.2, 20, 282.8]],
    ['2024-12-31', twoMonths, false, [20.2, 20, 282.8]],
    ['2025-01-15', 'all', true, [131.3, 10, -2340.3]],
    ['2026-01-01', 'all', false, [242.4, 120, -3771.4]],
  ])('on %s counts the costs of %j that are there so far', (day, period, isRunning, counted) => {
    const summary = summaryOf(period, day);
    expect(summary.isRunning).toBe(isRunning);
    expect([summary.expensesSoFar, summary.proratedDepreciation, summary.estimatedProfit]).toEqual(counted);
    // The total of the whole period doesn't depend on the day.
    expect(summary.manualExpensesTotal).toBe(period === 'all' ? 242.4 : 20.2);
  });

  // The months hold six of the eight documents: the one of 2023 and the undated one count only in
  // the list and the totals.
  it('of all years takes undated documents and shows the last year by month', () => {
    const { range, docs: all, months } = computePeriodSummary(docs, [], null, 'all', { now });
    expect(range).toMatchObject({ fromYm: '2023-01', toYm: '2025-12', year: '2025', isAll: true });
    expect(all).toHaveLength(docs.length);
    expect(months.map(({ totalDocs }) => totalDocs)).toEqual([2, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
  });
});

// The totals of all years are 900 + 7 + 1 = 908. The last 1 is the undated sale, which has no
// yearly row, so the rows add up to 907 only.
it('the yearly summary shows the newest year unless another is chosen', () => {
  expect(computeMonthlyYearlySummary(docs, 'all')).toMatchObject({
    year: '2025',
    latestActiveMonth: '2025-02',
    allYearsTotals: { salesNetTotal: 908, totalDocs: 8 },
    yearlyRows: [
      { key: '2025', salesNetTotal: 900 },
      { key: '2023', salesNetTotal: 7 },
    ],
    yearTotals: { label: 'إجمالي 2025', totalDocs: 6 },
  });
  // Index 4 is May.
  expect(computeMonthlyYearlySummary(docs, '2023').months[4]).toMatchObject({ key: '2023-05', outputVat: 1 });
});

it('documents can be cancelled for 72 hours', () => {
  const at = Date.parse('2025-03-14T12:00Z');
  const hoursAgo = (hours: number) =>
    ledgerDocument({ dateIssued: new Date(at - hours * 3_600_000).toISOString() });
  // Both ends of the window belong to it, while 72.01 hours and a date one hour ahead fall out.
  // The document with a request is valid, so it is in the window as well as among the requests.
  const report = computeReconciliation(
    [
      ...[72, 71.5, 0, 72.01, -1].map(hoursAgo),
      { ...hoursAgo(1), pendingAction: 'reject_requested' },
      ...Array.from({ length: 25 }, () => ledgerDocument({ status: 'invalid' })),
    ],
    at,
  );
  // The hours left are rounded: after 71.5 hours, 0.5 becomes 1. Of the 25 refused documents 20
  // are listed, but all are counted.
  expect(report.window72h.map(({ hoursLeft }) => hoursLeft)).toEqual([0, 1, 72, 71]);
  expect(report).toMatchObject({ pendingRequestsTotal: 1, invalidDocs: { length: 20 }, invalidTotal: 25 });
});

// The counts refer to the shared documents. The sales of 2025 are four because the submitted and
// the rejected one pass without a status filter. The search ignores case and outer spaces, and its
// two words are found in different fields, the number and the name.
it.each([
  [{}, 8],
  [{ year: '2025', month: 'all', direction: 'sale' }, 4],
  [{ status: 'excluded' }, 2],
  [{ status: 'cancelled_rejected' }, 1],
  [{ source: 'manual' }, 1],
  [{ source: 'portal', kind: 'invoice', status: 'valid' }, 4],
  [{ q: ' s-1 NILE ' }, 1],
])('the filter %j passes %d documents', (filter, count) => {
  expect(filterArchiveDocs(docs, filter)).toHaveLength(count);
});
