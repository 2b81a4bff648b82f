import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { FilingRecord } from './filing-records';
import { computeAnnualFilingsTracker, type FilingsTrackerOptions } from './filings-tracker';
import { upcomingTaxDeadlines } from './tax-calendar';

const docs = [
  ledgerDocument({ dateIssued: '2025-02-10', netAmount: 1000, vatAmount: 140 }),
  ledgerDocument({
    ...{ uuid: 'P', dateIssued: '2025-05-10', direction: 'purchase' },
    ...{ netAmount: 1000, whtAmount: 10 },
  }),
];
const tracker = (options: FilingsTrackerOptions) =>
  computeAnnualFilingsTracker(docs, [], null, [], { year: 2025, ...options });
const row = (id: string, options: FilingsTrackerOptions) =>
  tracker(options).items.find((item) => item.id === id);
const filed = (fields: Partial<FilingRecord>) => ({
  filed: true,
  receiptNo: '77',
  filedAt: '2025-03-20',
  ...fields,
});

describe('the filings of a year', () => {
  it('are due by the law', () => {
    const { items } = tracker({ entityType: 'natural_101' });
    expect(items).toHaveLength(17);
    const due = Object.fromEntries(items.map(({ id, dueDate }) => [id, dueDate]));
    expect(due).toMatchObject({
      'vat10:2025-01': '2025-02-28',
      'vat10:2025-12': '2026-01-31',
      'wht41:2025-Q1': '2025-04-30',
      'wht41:2025-Q4': '2026-01-31',
      'annual:2025': '2026-03-31',
    });
    expect(row('annual:2025', {})).toMatchObject({
      title: 'الإقرار السنوي للدخل (2025) — نموذج 106',
      dueDate: '2026-04-30',
      docsCount: 2,
    });
    expect(row('vat10:2025-Q2', { vatFrequency: 'quarterly' })?.dueDate).toBe('2025-07-31');
    expect(row('vat10:2024-01', { year: 2024 })?.dueDate).toBe('2024-02-29');
  });

  it.each([
    ['2025-03-31', {}, 'ready'],
    ['2025-04-01', {}, 'overdue'],
    ['2025-04-01', { 'vat10:2025-02': filed({}) }, 'filed'],
    ['2025-04-01', { 'vat10:2025-Q1': filed({}) }, 'filed'],
  ])('on %s with %j are %s', (day, filingRecords, status) => {
    expect(row('vat10:2025-02', { now: new Date(`${day}T12:00Z`), filingRecords })?.status).toBe(status);
  });

  it('count as filed where the company declared each of their months', () => {
    const months = ['01', '02', '03'].map((month) => [`vat10:2025-${month}`, filed({ receiptNo: month })]);
    const quarterOf = (records: typeof months) =>
      row('vat10:2025-Q1', { vatFrequency: 'quarterly', filingRecords: Object.fromEntries(records) });
    expect(quarterOf(months)).toMatchObject({ status: 'filed', receiptNo: '03' });
    expect(quarterOf(months.slice(1))?.status).toBe('overdue');
  });

  it.each<[string, Partial<FilingRecord>, FilingsTrackerOptions, [number, number]]>([
    ['the portal read them', { source: 'sap', sapVatDue: 1250.456, sapCreditCarry: 3 }, {}, [1250.46, 3]],
    ['the owner marked it filed', { sapVatDue: 1250.456 }, {}, [140, 0]],
    [
      'its return was filed',
      {},
      { sapFiledVatByPeriod: { '2025-02': { netPayable: 0, creditCarryForward: 8 } } },
      [0, 8],
    ],
  ])('show the amounts as %s', (_, record, options, amounts) => {
    const item = row('vat10:2025-02', { filingRecords: { 'vat10:2025-02': filed(record) }, ...options })!;
    expect([item.amountDue, item.creditCarry]).toEqual(amounts);
    expect(item).toMatchObject({ status: 'filed', receiptNo: '77', filedAt: '2025-03-20' });
  });

  it('count only the documents that each of them declares', () => {
    const counted = (excluded: boolean) =>
      row('wht41:2025-Q2', { whtOverrides: { 'inv:P': { excluded } } })!.docsCount;
    expect([counted(false), counted(true)]).toEqual([1, 0]);
  });

  it('leave out what is not owed, unless it was filed or there is something to pay', () => {
    const filingRecords = { 'wht41:2025-Q4': filed({}) };
    const { items } = tracker({ isOwed: (form) => form === 'annual', filingRecords });
    expect(items.map(({ id }) => id)).toEqual([
      ...['vat10:2025-02', 'wht41:2025-Q2', 'wht41:2025-Q4', 'annual:2025'],
    ]);
  });
});

describe('the tax calendar', () => {
  it.each(['2025-01-01', '2025-01-31', '2025-03-15', '2025-04-30', '2025-05-01', '2025-12-31'])(
    'on %s names the returns that the tracker lists as due next',
    (day) => {
      const now = new Date(`${day}T12:00Z`);
      for (const vatFrequency of ['monthly', 'quarterly'])
        for (const entityType of ['natural_105', 'corp_102']) {
          const options = { now, vatFrequency, entityType };
          const ready = [2023, 2024, 2025].flatMap((year) =>
            tracker({ ...options, year }).items.filter(({ status }) => status === 'ready'),
          );
          const next = (form: string) =>
            ready
              .filter(({ formType }) => formType === form)
              .map(({ dueDate }) => dueDate)
              .sort((a, b) => a.localeCompare(b))[0];
          expect(upcomingTaxDeadlines(now, options).map(({ id, due }) => [id, due])).toEqual([
            ['vat10', next('vat10')],
            ['wht41', next('wht41')],
            ['inc106', next('annual')],
          ]);
        }
    },
  );

  it.each([
    ['2025-01-31', 'Q4', '2025-01-31', '2025-01-31'],
    ['2025-02-01', 'Q1', '2025-04-30', '2026-01-31'],
  ])('on %s has the salary returns of %s', (day, quarter, due, settlement) => {
    const deadlines = upcomingTaxDeadlines(new Date(`${day}T23:00Z`), { hasEmployees: true });
    expect(deadlines.map(({ id }) => id)).toEqual(['vat10', 'wht41', 'sal4', 'sal6', 'inc106']);
    expect(deadlines[2]).toMatchObject({ title: `إقرار كسب العمل والمرتبات (نموذج 4 — ${quarter})`, due });
    expect(deadlines[3]!.due).toBe(settlement);
  });
});
