import { expect, it } from 'vitest';
import { personalIncomeTax } from './income-tax';
import {
  calculateEmployeeMonthly,
  type EmployeeRecord,
  payrollOfMonth,
  settleSalaries,
  summarizePayroll,
  wagesOver,
} from './payroll';
import { insuranceTerms } from './social-insurance';

const employee = (fields: Partial<EmployeeRecord>): EmployeeRecord => ({
  id: 'emp-1',
  name: 'أحمد',
  nationalId: '',
  insuranceNo: '',
  grossMonthly: 12_000,
  ...fields,
});

it.each<[Partial<EmployeeRecord>, number[]]>([
  [{}, [12_000, 1320, 2250, 108_160, 11_382, 948.5, 9731.5, 14_250]],
  [{ grossMonthly: 30_000 }, [16_700, 1837, 3131.25, 317_956, 56_290.1, 4690.84, 23_472.16, 33_131.25]],
  [{ grossMonthly: 2000 }, [2700, 297, 506.25, 436, 0, 0, 1703, 2506.25]],
  [{ insurableWage: 5000 }, [5000, 550, 937.5, 117_400, 13_230, 1102.5, 10_347.5, 12_937.5]],
  [{ insured: false }, [0, 0, 0, 124_000, 14_550, 1212.5, 10_787.5, 12_000]],
  [{ grossMonthly: 80_000 }, [16_700, 1837, 3131.25, 917_956, 219_489, 18_290.75, 59_872.25, 83_131.25]],
])('works out the pay of %j', (fields, expected) => {
  const row = calculateEmployeeMonthly(employee(fields), insuranceTerms('2026'));
  expect([
    row.insurableWage,
    row.employeeInsuranceMonthly,
    row.employerInsuranceMonthly,
    row.taxableAnnual,
    row.salaryTaxAnnual,
    row.salaryTaxMonthly,
    row.netMonthly,
    row.totalCompanyCostMonthly,
  ]).toEqual(expected);
});

it.each([
  [40_000, 0],
  [55_000, 1500],
  [70_000, 3750],
  [200_000, 29_750],
  [400_000, 74_750],
  [600_000, 124_750],
  [600_000.004, 124_750],
  [650_000, 141_250],
  [750_000, 169_000],
  [850_000, 197_500],
  [950_000, 227_500],
  [1_200_000, 290_000],
  [1_300_000, 327_500],
  [1_500_000, 382_500],
  [-1, 0],
])('taxes %d a year with %d', (taxable, tax) => {
  expect(personalIncomeTax(taxable)).toBe(tax);
});

it.each([
  ['2024-12', '2024-12', [1870, 3187.5, 18_351.25]],
  ['2026-12', '2026-12', [2134, 3637.5, 18_290.75]],
  ['2027-01', '2027-01', [2587.5, 4331.25, 18_195.13]],
  ['2030-06', '2030-06', [2587.5, 4331.25, 18_195.13]],
  ['2026-12', '2027-01', [4721.5, 7968.75, 36_485.88]],
])('insures the wages of %s to %s by the terms of their own years', (from, to, expected) => {
  const payroll = summarizePayroll([employee({ grossMonthly: 2500 }), employee({ grossMonthly: 80_000 })]);
  const paid = wagesOver(payroll, from, to);
  expect([paid.employeeInsurance, paid.employerInsurance, paid.salaryTax]).toEqual(expected);
  if (from !== to) return;
  const [totalEmployeeInsuranceMonthly, totalEmployerInsuranceMonthly, totalSalaryTaxMonthly] = expected;
  expect(payrollOfMonth(payroll, from)).toMatchObject({
    ...{ count: 2, totalGrossMonthly: 82_500, totalSalaryTaxMonthly },
    ...{ totalEmployeeInsuranceMonthly, totalEmployerInsuranceMonthly },
  });
});

it.each<[string, Partial<EmployeeRecord>, string, number]>([
  ['who has always been there', {}, '', 12],
  ['who began in October', { firstMonth: '2025-10' }, '', 3],
  ['who began before', { firstMonth: '2024-03' }, '', 12],
  ['who begins later', { firstMonth: '2026-02' }, '', 0],
  ['who left in September', { lastMonth: '2025-09' }, '', 9],
  ['who left the year before', { lastMonth: '2024-12' }, '', 0],
  ['older than his company', { firstMonth: '2025-01' }, '2025-11', 2],
  ['of a company that began in May', {}, '2025-05', 8],
])('pays somebody %s for the months that he worked', (_name, fields, companyStart, months) => {
  const payroll = summarizePayroll([employee(fields)], { companyStart });
  expect(wagesOver(payroll, '2025-01', '2025-12')).toEqual({
    gross: months * 12_000,
    employeeInsurance: months * 1320,
    employerInsurance: months * 2250,
    salaryTax: months * 948.5,
  });
});

it('pays a raise from its month on, until its owner leaves', () => {
  const first = employee({
    id: '1',
    nationalId: '29001011234567',
    grossMonthly: 10_000,
    lastMonth: '2025-11',
  });
  const raise = { ...first, id: '2', raiseOf: '1', grossMonthly: 15_000, firstMonth: '2025-07' };
  const second = { ...raise, id: '3', grossMonthly: 20_000, firstMonth: '2025-10' };
  const grossOf = (...entries: EmployeeRecord[]) =>
    wagesOver(summarizePayroll(entries), '2025-01', '2025-12').gross;
  expect(grossOf(first, raise, second)).toBe(6 * 10_000 + 3 * 15_000 + 2 * 20_000);
  expect(grossOf(first, second)).toBe(9 * 10_000 + 2 * 20_000);
  // Entered anew on another device, whose entry a restore keeps.
  expect(grossOf({ ...first, id: 'other' }, raise)).toBe(6 * 10_000 + 5 * 15_000);
  expect(wagesOver(summarizePayroll([first, raise, second]), '2023-01', '2025-12').gross).toBe(385_000);
  expect(payrollOfMonth(summarizePayroll([first, raise, employee({})]), '2025-12')).toMatchObject({
    count: 1,
    totalGrossMonthly: 12_000,
  });
});

it('settles a year by what somebody earned in all of it', () => {
  const first = employee({ id: '1', grossMonthly: 10_000, insured: false });
  const raise = { ...first, id: '2', raiseOf: '1', grossMonthly: 30_000, firstMonth: '2025-07' };
  const left = employee({ id: '3', grossMonthly: 20_000, insured: false, lastMonth: '2025-06' });
  const settled = settleSalaries(summarizePayroll([first, raise, left]), '2025-01', '2025-12');
  // All three were paid 240,000 a year, of which 220,000 are taxed.
  expect(settled.map(({ salaryTax }) => salaryTax)).toEqual([17_125.02, 17_125.02, 17_125.02]);
});
