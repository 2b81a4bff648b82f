import { type Fields, fieldsOf, listOf } from '../shared/records';
import { asText } from '../shared/text';
import { numeric, r2 } from './cents';
import { personalIncomeTax } from './income-tax';

export interface EmployeeRecord {
  id: string;
  name: string;
  nationalId: string;
  insuranceNo: string;
  grossMonthly: number;
  /** The gross salary stands in for it when it is absent. */
  insurableWage?: number;
  insured?: boolean;
}

/** The salary tax exemption and the social insurance limits of 2026, in pounds. */
const DEFAULTS_2026 = {
  personalExemptionAnnual: 20_000,
  minInsurableMonthly: 2_700,
  maxInsurableMonthly: 16_700,
  employeeInsuranceRate: 0.11,
  employerInsuranceRate: 0.1875,
};

export type PayrollSettings = typeof DEFAULTS_2026;

export interface PayrollRow {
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

export interface PayrollSummary {
  count: number;
  rows: PayrollRow[];
  totalGrossMonthly: number;
  totalEmployeeInsuranceMonthly: number;
  totalEmployerInsuranceMonthly: number;
  totalInsuranceMonthly: number;
  totalSalaryTaxMonthly: number;
  totalNetMonthly: number;
  form4QuarterlyTax: number;
  form4QuarterlyGross: number;
  form6AnnualTax: number;
  totalGrossAnnual: number;
  totalEmployerInsuranceAnnual: number;
}

export function calculateEmployeeMonthly(
  employee?: EmployeeRecord | null,
  settings?: Partial<PayrollSettings>,
): PayrollRow {
  const record: Fields = fieldsOf(employee);
  const { personalExemptionAnnual, ...insurance } = { ...DEFAULTS_2026, ...settings };
  const gross = Math.max(numeric(record.grossMonthly), 0);
  const insured = record.insured !== false;
  const insurableWage = insured && gross > 0 ? insurableWageOf(record.insurableWage, gross, insurance) : 0;
  const employeeShare = r2(insurableWage * insurance.employeeInsuranceRate);
  const employerShare = r2(insurableWage * insurance.employerInsuranceRate);
  const taxable = Math.max(gross * 12 - personalExemptionAnnual - employeeShare * 12, 0);
  const salaryTaxAnnual = personalIncomeTax(taxable);
  const salaryTaxMonthly = r2(salaryTaxAnnual / 12);
  return {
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

function insurableWageOf(
  given: unknown,
  gross: number,
  { minInsurableMonthly, maxInsurableMonthly }: Omit<PayrollSettings, 'personalExemptionAnnual'>,
): number {
  const wage = numeric(given) > 0 ? numeric(given) : gross;
  return Math.min(Math.max(wage, minInsurableMonthly), maxInsurableMonthly);
}

/** The company's payroll, with the salary tax returns of a quarter (Form 4) and of the year (Form 6). */
export function summarizePayroll(
  employees: readonly EmployeeRecord[],
  settings?: Partial<PayrollSettings>,
): PayrollSummary {
  const rows = listOf(employees).map((employee) =>
    calculateEmployeeMonthly(employee as EmployeeRecord, settings),
  );
  const sum = (figure: (row: PayrollRow) => number) =>
    r2(rows.reduce((total, row) => total + figure(row), 0));
  const totalGrossMonthly = sum((row) => row.grossMonthly);
  const totalEmployeeInsuranceMonthly = sum((row) => row.employeeInsuranceMonthly);
  const totalEmployerInsuranceMonthly = sum((row) => row.employerInsuranceMonthly);
  const totalSalaryTaxMonthly = sum((row) => row.salaryTaxMonthly);
  return {
    count: rows.length,
    rows,
    totalGrossMonthly,
    totalEmployeeInsuranceMonthly,
    totalEmployerInsuranceMonthly,
    totalInsuranceMonthly: r2(totalEmployeeInsuranceMonthly + totalEmployerInsuranceMonthly),
    totalSalaryTaxMonthly,
    totalNetMonthly: sum((row) => row.netMonthly),
    form4QuarterlyTax: r2(totalSalaryTaxMonthly * 3),
    form4QuarterlyGross: r2(totalGrossMonthly * 3),
    form6AnnualTax: r2(totalSalaryTaxMonthly * 12),
    totalGrossAnnual: r2(totalGrossMonthly * 12),
    totalEmployerInsuranceAnnual: r2(totalEmployerInsuranceMonthly * 12),
  };
}
