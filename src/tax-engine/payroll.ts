import { groupBy } from '../shared/group-by';
import { type Fields, fieldsOf } from '../shared/records';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { numeric, percentOf, r2 } from './cents';
import { personalIncomeTax } from './income-tax';
import { isMonthKey, monthsBetweenYm, monthsOfQuarter, shiftYmStr } from './periods';
import { compareText, recordsOf } from './reading';
import { INSURANCE_PERIODS, type InsuranceTerms, insuranceTerms } from './social-insurance';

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

/** Of a year's salary, in pounds. */
const PERSONAL_EXEMPTION = 20_000;

/** What somebody costs and gets in a month. */
interface MonthlyPay {
  /** The same in all entries of somebody whose pay was raised. */
  person: string;
  name: string;
  nationalId: string;
  insuranceNo: string;
  insured: boolean;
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

/** The months for which somebody was paid the same: a raise ends them, and so do new terms of the social insurance. */
export interface PayrollRow extends MonthlyPay {
  /** Empty for somebody who has always been paid. */
  firstMonth: string;
  /** Empty while he still works at this pay. */
  lastMonth: string;
}

export interface PayrollSummary {
  rows: PayrollRow[];
}

type GivenPayroll = Partial<PayrollSummary> | null | undefined;

/** What was paid over some months. */
export interface PaidWages {
  gross: number;
  employeeInsurance: number;
  employerInsurance: number;
  salaryTax: number;
}

export function calculateEmployeeMonthly(
  employee: EmployeeRecord | null | undefined,
  terms: InsuranceTerms,
): MonthlyPay {
  const record: Fields = fieldsOf(employee);
  const gross = Math.max(numeric(record.grossMonthly), 0);
  const insured = record.insured !== false;
  const insurableWage = insured && gross > 0 ? insurableWageOf(record.insurableWage, gross, terms) : 0;
  const employeeShare = percentOf(insurableWage, terms.employeeShare);
  const employerShare = percentOf(insurableWage, terms.employerShare);
  const taxable = taxableSalary(gross, employeeShare);
  const salaryTaxAnnual = personalIncomeTax(taxable);
  const salaryTaxMonthly = r2(salaryTaxAnnual / 12);
  return {
    person: personOf(record),
    name: asText(record.name),
    nationalId: asText(record.nationalId),
    insuranceNo: asText(record.insuranceNo),
    insured,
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
function taxableSalary(gross: number, employeeShare: number): number {
  return Math.max(gross * 12 - PERSONAL_EXEMPTION - employeeShare * 12, 0);
}

function insurableWageOf(given: unknown, gross: number, { lowestWage, highestWage }: InsuranceTerms): number {
  const wage = numeric(given) > 0 ? numeric(given) : gross;
  return Math.min(Math.max(wage, lowestWage), highestWage);
}

/** All that was and is paid. Before the company's first month, if it is known, nobody was. */
export function summarizePayroll(
  employees: readonly EmployeeRecord[],
  { companyStart = '' } = {},
): PayrollSummary {
  const entries = recordsOf(employees);
  const rows = entries.flatMap((employee) => {
    const own = {
      firstMonth: latest([companyStart, employee.firstMonth]),
      lastMonth: lastMonthAt(employee, entries),
    };
    return INSURANCE_PERIODS.flatMap(({ terms, ...period }) => {
      const firstMonth = latest([own.firstMonth, period.firstMonth]);
      const lastMonth = earliest([own.lastMonth, period.lastMonth]);
      if (lastMonth && lastMonth < firstMonth) return [];
      return [{ ...calculateEmployeeMonthly(employee, terms), firstMonth, lastMonth }];
    });
  });
  return { rows };
}

/** What all who are paid in a month come to. */
export function payrollOfMonth({ rows }: PayrollSummary, month: string) {
  const paid = rows.filter((row) => monthsPaid(row, month, month) > 0);
  const sum = (figure: (row: PayrollRow) => number) =>
    r2(paid.reduce((total, row) => total + figure(row), 0));
  const totalEmployeeInsuranceMonthly = sum((row) => row.employeeInsuranceMonthly);
  const totalEmployerInsuranceMonthly = sum((row) => row.employerInsuranceMonthly);
  return {
    count: paid.length,
    totalGrossMonthly: sum((row) => row.grossMonthly),
    totalEmployeeInsuranceMonthly,
    totalEmployerInsuranceMonthly,
    totalInsuranceMonthly: r2(totalEmployeeInsuranceMonthly + totalEmployerInsuranceMonthly),
    totalSalaryTaxMonthly: sum((row) => row.salaryTaxMonthly),
    totalNetMonthly: sum((row) => row.netMonthly),
  };
}

/** An entry as it is paid in a month; of somebody who isn't paid then, as he was last, or will be first. */
export function entryInMonth(
  employee: EmployeeRecord,
  employees: readonly EmployeeRecord[],
  month: string,
): PayrollRow {
  const [firstMonth, lastMonth] = [latest([employee.firstMonth]), lastMonthAt(employee, employees)];
  const paidIn = latest([firstMonth, earliest([lastMonth, month])]);
  return { ...calculateEmployeeMonthly(employee, insuranceTerms(paidIn)), firstMonth, lastMonth };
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
  return earliest([employee.lastMonth, shiftYmStr(nextRaise(employee, employees), -1)]);
}

const inOrder = (months: readonly unknown[]) => months.filter(isMonthKey).sort(compareText);
/** Of those that are months; empty without one. */
const earliest = (months: readonly unknown[]) => inOrder(months)[0] ?? '';
const latest = (months: readonly unknown[]) => inOrder(months).at(-1) ?? '';

/** The payroll of a range of months. */
export function wagesOver(payroll: GivenPayroll, fromYm: string, toYm: string): PaidWages {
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
  { rows = [] }: Partial<PayrollSummary>,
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
