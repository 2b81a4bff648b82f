import { groupBy } from '../shared/group-by';
import { type Fields, fieldsOf } from '../shared/records';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { numeric, r2 } from './cents';
import { personalIncomeTax } from './income-tax';
import { isMonthKey, monthsBetweenYm, monthsOfQuarter, shiftYmFrom, shiftYmStr } from './periods';
import { compareText, recordsOf } from './reading';

export interface EmployeeRecord {
  id: string;
  name: string;
  nationalId: string;
  insuranceNo: string;
  grossMonthly: number;
  /** The gross salary stands in for it when it is absent. */
  insurableWage?: number;
  insured?: boolean;
  /** YYYY-MM; without it he has always been paid. */
  firstMonth?: string;
  /** YYYY-MM, of somebody who has left. */
  lastMonth?: string;
  /** Marks a raise: another entry of the same person from its first month on. Holds the id of his first entry. */
  raiseOf?: string;
}

/** The salary tax exemption and the social insurance limits of 2026, in pounds. */
const DEFAULTS_2026 = {
  personalExemptionAnnual: 20_000,
  minInsurableMonthly: 2_700,
  maxInsurableMonthly: 16_700,
  employeeInsuranceRate: 0.11,
  employerInsuranceRate: 0.1875,
  /** The company's own first month, if it is known: nobody was paid before it. */
  companyStart: '',
};

export type PayrollSettings = typeof DEFAULTS_2026;

export interface PayrollRow {
  /** The same in all entries of somebody whose pay was raised. */
  person: string;
  name: string;
  nationalId: string;
  insuranceNo: string;
  insured: boolean;
  /** Empty for somebody who has always been paid. */
  firstMonth: string;
  /** Empty for somebody who still works at this pay. */
  lastMonth: string;
  grossMonthly: number;
  insurableWage: number;
  employeeInsuranceMonthly: number;
  employerInsuranceMonthly: number;
  taxableAnnual: number;
  salaryTaxAnnual: number;
  salaryTaxMonthly: number;
  netMonthly: number;
  totalCompanyCostMonthly: number;
}

export interface PayrollSummary {
  count: number;
  rows: PayrollRow[];
  totalGrossMonthly: number;
  totalEmployeeInsuranceMonthly: number;
  totalEmployerInsuranceMonthly: number;
  totalInsuranceMonthly: number;
  totalSalaryTaxMonthly: number;
  totalNetMonthly: number;
}

/** What was paid over some months. */
export interface PaidWages {
  gross: number;
  employeeInsurance: number;
  employerInsurance: number;
  salaryTax: number;
}

export function calculateEmployeeMonthly(
  employee?: EmployeeRecord | null,
  settings?: Partial<PayrollSettings>,
): PayrollRow {
  const record: Fields = fieldsOf(employee);
  const { personalExemptionAnnual, companyStart, ...insurance } = { ...DEFAULTS_2026, ...settings };
  const gross = Math.max(numeric(record.grossMonthly), 0);
  const insured = record.insured !== false;
  const insurableWage = insured && gross > 0 ? insurableWageOf(record.insurableWage, gross, insurance) : 0;
  const employeeShare = r2(insurableWage * insurance.employeeInsuranceRate);
  const employerShare = r2(insurableWage * insurance.employerInsuranceRate);
  const taxable = taxableSalary(gross, employeeShare, personalExemptionAnnual);
  const salaryTaxAnnual = personalIncomeTax(taxable);
  const salaryTaxMonthly = r2(salaryTaxAnnual / 12);
  return {
    person: personOf(record),
    name: asText(record.name),
    nationalId: asText(record.nationalId),
    insuranceNo: asText(record.insuranceNo),
    insured,
    firstMonth:
      isMonthKey(record.firstMonth) && record.firstMonth > companyStart ? record.firstMonth : companyStart,
    lastMonth: isMonthKey(record.lastMonth) ? record.lastMonth : '',
    grossMonthly: r2(gross),
    insurableWage: r2(insurableWage),
    employeeInsuranceMonthly: employeeShare,
    employerInsuranceMonthly: employerShare,
    taxableAnnual: r2(taxable),
    salaryTaxAnnual,
    salaryTaxMonthly,
    netMonthly: Math.max(r2(gross - employeeShare - salaryTaxMonthly), 0),
    totalCompanyCostMonthly: r2(gross + employerShare),
  };
}

/** Of a year at this monthly pay. */
function taxableSalary(
  gross: number,
  employeeShare: number,
  exemption = DEFAULTS_2026.personalExemptionAnnual,
): number {
  return Math.max(gross * 12 - exemption - employeeShare * 12, 0);
}

function insurableWageOf(
  given: unknown,
  gross: number,
  {
    minInsurableMonthly,
    maxInsurableMonthly,
  }: Pick<PayrollSettings, 'minInsurableMonthly' | 'maxInsurableMonthly'>,
): number {
  const wage = numeric(given) > 0 ? numeric(given) : gross;
  return Math.min(Math.max(wage, minInsurableMonthly), maxInsurableMonthly);
}

/** Every entry of the payroll, and what those come to that are paid in the present month. */
export function summarizePayroll(
  employees: readonly EmployeeRecord[],
  settings?: Partial<PayrollSettings>,
): PayrollSummary {
  const entries = recordsOf(employees);
  const rows = entries.map((employee) =>
    calculateEmployeeMonthly({ ...employee, lastMonth: lastMonthAt(employee, entries) }, settings),
  );
  const month = shiftYmFrom(new Date(), 0);
  const paid = rows.filter((row) => monthsPaid(row, month, month) > 0);
  const sum = (figure: (row: PayrollRow) => number) =>
    r2(paid.reduce((total, row) => total + figure(row), 0));
  const totalGrossMonthly = sum((row) => row.grossMonthly);
  const totalEmployeeInsuranceMonthly = sum((row) => row.employeeInsuranceMonthly);
  const totalEmployerInsuranceMonthly = sum((row) => row.employerInsuranceMonthly);
  const totalSalaryTaxMonthly = sum((row) => row.salaryTaxMonthly);
  return {
    count: paid.length,
    rows,
    totalGrossMonthly,
    totalEmployeeInsuranceMonthly,
    totalEmployerInsuranceMonthly,
    totalInsuranceMonthly: r2(totalEmployeeInsuranceMonthly + totalEmployerInsuranceMonthly),
    totalSalaryTaxMonthly,
    totalNetMonthly: sum((row) => row.netMonthly),
  };
}

/** The next raise ends an entry the month before. */
export function nextRaise(employee: EmployeeRecord, employees: readonly EmployeeRecord[]): string {
  const { firstMonth = '' } = employee;
  const later = employees
    .filter((other) => other.raiseOf && personOf(other) === personOf(employee))
    .flatMap(({ firstMonth: month = '' }) => (month > firstMonth ? [month] : []));
  return later.sort(compareText)[0] ?? '';
}

/** By the national number, if there is one: on another device he may have been entered under another id. */
export function personOf({
  nationalId,
  raiseOf,
  id,
}: Partial<Record<'nationalId' | 'raiseOf' | 'id', unknown>>): string {
  return digitsOf(nationalId) || asText(raiseOf) || asText(id);
}

function lastMonthAt(employee: EmployeeRecord, employees: readonly EmployeeRecord[]): string {
  const months = [employee.lastMonth, shiftYmStr(nextRaise(employee, employees), -1)];
  return months.filter(isMonthKey).sort(compareText)[0] ?? '';
}

/** The payroll of a range of months. */
export function wagesOver(
  payroll: Partial<Pick<PayrollSummary, 'rows'>> | null | undefined,
  fromYm: string,
  toYm: string,
): PaidWages {
  const rows = payroll?.rows ?? [];
  const sum = (figure: (row: PayrollRow) => number) =>
    r2(rows.reduce((total, row) => total + figure(row) * monthsPaid(row, fromYm, toYm), 0));
  return {
    gross: sum((row) => row.grossMonthly),
    employeeInsurance: sum((row) => row.employeeInsuranceMonthly),
    employerInsurance: sum((row) => row.employerInsuranceMonthly),
    salaryTax: sum((row) => row.salaryTaxMonthly),
  };
}

/** Somebody's part in the settlement of a year. */
interface SettledPay {
  row: PayrollRow;
  salaryTax: number;
}

/**
 * A year's settlement of all who were paid in it. It taxes what somebody earned in all: a raise counts neither as if he
 * had always been paid so, nor by itself.
 */
export function settleSalaries(
  { rows = [] }: Partial<Pick<PayrollSummary, 'rows'>>,
  fromYm: string,
  toYm: string,
): SettledPay[] {
  const paid = rows
    .map((row) => ({ row, months: monthsPaid(row, fromYm, toYm) }))
    .filter(({ months }) => months > 0);
  const monthlyTaxes = new Map<string, number>();
  for (const [person, own] of groupBy(paid, ({ row }) => row.person)) {
    const months = own.reduce((total, pay) => total + pay.months, 0);
    const { gross, employeeInsurance } = wagesOver({ rows: own.map(({ row }) => row) }, fromYm, toYm);
    const taxable = taxableSalary(gross / months, employeeInsurance / months);
    monthlyTaxes.set(person, r2(personalIncomeTax(taxable) / 12));
  }
  return paid.map(({ row, months }) => ({ row, salaryTax: r2(monthlyTaxes.get(row.person)! * months) }));
}

/** What the salary tax returns of a quarter (Form 4) and of a year (Form 6) declare. */
export function salaryTaxMonths({ quarter, year }: { quarter: string; year: string }) {
  const [first, , last] = monthsOfQuarter(quarter);
  return { form4: [first, last], form6: [`${year}-01`, `${year}-12`] } as const;
}

/** How many months of a range somebody is paid for. */
export function monthsPaid(
  { firstMonth, lastMonth }: Pick<PayrollRow, 'firstMonth' | 'lastMonth'>,
  fromYm: string,
  toYm: string,
): number {
  const last = lastMonth && lastMonth < toYm ? lastMonth : toYm;
  const first = firstMonth > fromYm ? firstMonth : fromYm;
  return Math.max(monthsBetweenYm(first, last) + 1, 0);
}
