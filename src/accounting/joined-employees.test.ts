import { expect, test } from 'vitest';
import '../../tests/fakes/locks';
import { fakePlatform } from '../../tests/fakes/platform';
import { summarizePayloadCounts } from '../backup/envelope/counts';
import { partOf } from '../backup/parts';
import { usePlatform } from '../shared/platform';
import { type EmployeeRecord, summarizePayroll, wagesOver } from '../tax-engine/payroll';
import { joinedEmployees } from './joined-employees';

test('a restore brings back each raise of an employee beside his first pay, and counts one person', async () => {
  const fake = fakePlatform();
  usePlatform(fake);
  const key = 'quorvalen_employees_100';
  const first = { id: '1', name: 'منى', nationalId: '29001011234567', grossMonthly: 10_000 };
  const raises = ['2025-07', '2025-10'].map((firstMonth) => ({
    ...first,
    id: firstMonth,
    raiseOf: '1',
    firstMonth,
  }));
  await fake.storage.local.set({ [key]: [first, raises[0]] });
  await partOf(key)!.putBack({ [key]: [first, ...raises] }, false);
  expect(fake.storage.local.records[key]).toEqual([first, ...raises]);
  expect(summarizePayloadCounts({ storage: fake.storage.local.records }).employees).toBe(1);
});

const employee = (id: string, name: string, grossMonthly: number, more: Partial<EmployeeRecord> = {}) => ({
  ...{ id, name, nationalId: '', insuranceNo: '', grossMonthly },
  ...more,
});
const MONA = { nationalId: '29001011234567' };
/** One left and came back, and two share a name. */
const STAFF = [
  employee('1', 'منى', 4000, { ...MONA, lastMonth: '2025-06' }),
  employee('2', 'منى', 9000, { ...MONA, firstMonth: '2026-01' }),
  employee('3', 'محمد', 7000),
  employee('4', 'محمد', 12_000),
];
const raise = employee('5', 'منى', 10_000, { ...MONA, firstMonth: '2026-04', raiseOf: '2' });

test.each<[what: string, here: EmployeeRecord[] | undefined, wages: [string, number][]]>([
  [
    'where nobody is here',
    undefined,
    [
      ['2025-03', 23_000],
      ['2026-02', 28_000],
      ['2026-05', 29_000],
    ],
  ],
  [
    'where some are here',
    [STAFF[1]!, STAFF[3]!],
    [
      ['2025-03', 23_000],
      ['2026-02', 28_000],
      ['2026-05', 29_000],
    ],
  ],
  [
    'beside those whose pay was entered anew',
    [
      employee('8', 'محمد', 8000, { firstMonth: '2026-05' }),
      employee('9', 'منى', 11_000, { ...MONA, firstMonth: '2026-05' }),
    ],
    [
      ['2025-03', 23_000],
      ['2026-04', 29_000],
      ['2026-05', 31_000],
    ],
  ],
  [
    'beside one who was entered as always paid',
    [employee('9', 'منى', 11_000, MONA)],
    [
      ['2025-03', 30_000],
      ['2026-05', 30_000],
    ],
  ],
])('after a restore the wages are right %s', (_what, here, wages) => {
  const once = joinedEmployees(here, [...STAFF, raise]);
  // One that was cut off runs anew.
  const employees = joinedEmployees(once, [...STAFF, raise]);
  expect(employees).toEqual(once);
  const grossOf = (month: string) => wagesOver(summarizePayroll(employees), month, month).gross;
  expect(wages.map(([month]) => [month, grossOf(month)])).toEqual(wages);
});

test('of two with one name, whose numbers tell them apart, each keeps his own pay', () => {
  const numbered = employee('2', 'محمد', 7000, MONA);
  const again = employee('9', 'محمد', 7000, { ...MONA, firstMonth: '2026-11' });
  const payroll = summarizePayroll(joinedEmployees([again], [employee('1', 'محمد', 5000), numbered]));
  const months = ['2026-10', '2026-11'];
  expect(months.map((month) => wagesOver(payroll, month, month).gross)).toEqual([12_000, 12_000]);
});

test('a raise that only a later snapshot knows ends with the pay that was entered anew', () => {
  const staff = [employee('3', 'محمد', 7000)];
  const here = [employee('8', 'محمد', 8000, { firstMonth: '2026-05' })];
  const later = [...staff, employee('6', 'محمد', 7500, { raiseOf: '3', firstMonth: '2026-03' })];
  const payroll = summarizePayroll(joinedEmployees(joinedEmployees(here, staff), later));
  const months = ['2026-02', '2026-04', '2026-06'];
  expect(months.map((month) => wagesOver(payroll, month, month).gross)).toEqual([7000, 7500, 8000]);
});
