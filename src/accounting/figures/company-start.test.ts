import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parseContractObjects } from '../../core-taxation/position/liabilities';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { annualReturn } from './annual-return';
import { overviewFigures } from './overview';
import { payrollFigures } from './payroll';

const TODAY = new Date('2026-01-20T12:00Z');
beforeEach(() => void vi.useFakeTimers({ now: TODAY }));
afterEach(() => void vi.useRealTimers());

const tax = (Description: string, from: string, to = '31.12.9999') => ({
  Description,
  ContractObjectFacts: [
    { FactCategoryDescription: 'تاريخ بدء', Value: from },
    { FactCategoryDescription: 'تاريخ نهاية', Value: to },
  ],
});
const INCOME = tax('ضريبة الدخل - أشخاص اعتبارية', '15.10.2025');
const VAT = tax('ضريبة القيمة المضافة', '01.11.2025');

const OF_2025 = { preset: 'year:2025', fromYm: '', toYm: '' };

function books(registrations: object[], employee: object = {}) {
  const records = { manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], filings: {} };
  return openBooks('310000001', [], {
    ...{ ...records, prefs: prefsOf({ hasEmployees: true }) },
    employees: [{ id: '1', name: 'منى', grossMonthly: 12_000, ...employee }],
    sapSnapshot: { taxLiabilities: parseContractObjects(registrations, TODAY), bundles: [] },
  } as unknown as CompanyBooks);
}

test.each<[string, object[], string[]]>([
  [
    'a company that began in October, with VAT from November',
    [INCOME, VAT],
    ['vat10:2025-11', 'vat10:2025-12', 'annual:2025'],
  ],
  [
    'one whose taxes have unknown names, of which one may be VAT,',
    [tax('ضريبة جديدة', '15.10.2025')],
    ['vat10:2025-10', 'vat10:2025-11', 'vat10:2025-12', 'annual:2025'],
  ],
  ['one that is not registered for VAT', [INCOME, tax('مساهمة', '15.10.2025')], ['annual:2025']],
  [
    'one whose VAT has ended',
    [INCOME, tax('ضريبة القيمة المضافة', '01.11.2025', '30.11.2025')],
    ['vat10:2025-11', 'annual:2025'],
  ],
])('%s owes its own returns alone', (_name, registrations, owed) => {
  expect(annualReturn(books(registrations), '2025').returns.map(({ id }) => id)).toEqual(owed);
  expect(annualReturn(books([]), '2025').returns).toHaveLength(17);
  // In January the calendar reminds of December's.
  const { deadlines } = overviewFigures(books(registrations), { period: OF_2025 });
  const hasVat = deadlines.some(({ id }) => id === 'vat10');
  expect([hasVat, deadlines.some(({ id }) => id === 'wht41')]).toEqual([
    owed.includes('vat10:2025-12'),
    false,
  ]);
});

test.each<[string, object[], object, number]>([
  ['an employee counts for the whole year while nothing else is known', [], {}, 12],
  ['an employee counts from his first month', [], { firstMonth: '2025-11' }, 2],
  ['nobody counts before the company began', [INCOME, VAT], { firstMonth: '2024-01' }, 3],
])('%s, wherever his wages stand', (_name, registrations, employee, months) => {
  const opened = books(registrations, employee);
  const cost = months * (12_000 + 2250);
  expect(annualReturn(opened, '2025').payrollTotal).toBe(cost);
  expect(overviewFigures(opened, { period: OF_2025 }).profit).toBe(-cost);
  const { accounts } = opened.trialBalance({ fromYm: '2025-01', toYm: '2025-12' });
  expect(accounts.find(({ code }) => code === '5301')?.balance).toBe(cost);
  // In January the tax of the year before is declared.
  expect(payrollFigures(opened, '2026-01')).toMatchObject({ year: '2025', form6Tax: months * 948.5 });
});
