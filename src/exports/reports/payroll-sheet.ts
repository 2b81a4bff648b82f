/*
 * Builds one sheet that shows each settled salary by month, with its tax for the quarter and for
 * the year. salaryTaxMonths turns the periods into two ranges: the one for Form 6 decides which
 * rows settleSalaries returns and their tax of the year, the one for Form 4 how many months
 * monthsPaid counts. rowOf then lays out the cells in the order of headersFor.
 */
import { digitsOf } from '../../shared/typed-figure';
import { r2 } from '../../tax-engine/cents';
import {
  monthsPaid,
  type PayrollRow,
  type PayrollSummary,
  salaryTaxMonths,
  settleSalaries,
} from '../../tax-engine/payroll';
import { type InsuranceTerms, insuranceTerms } from '../../tax-engine/social-insurance';
import { sanitizeSapText } from '../upload-sheets/texts';
import { type SheetFiles, withFiles } from '../workbook/sheet-files';

/**
 * The wage title names the year of the insurance terms when it differs from the year of payment:
 * salaries of 2029 show the limits of 2027.
 */
const headersFor = ({ year, employeeShare, employerShare }: InsuranceTerms, paidIn: string) => [
  'كود الموظف',
  'الرقم القومي',
  'الرقم التأميني',
  'اسم الموظف',
  'عدد الشهور',
  'الأجر الشهري الشامل',
  `أجر الاشتراك التأميني${year === paidIn ? '' : ` (بحدود ${year})`}`,
  `حصة الموظف تأمينات (${employeeShare}%)`,
  `حصة الشركة تأمينات (${employerShare}%)`,
  'ضريبة كسب العمل الشهرية',
  'ضريبة الربع (نموذج 4)',
  'الضريبة السنوية (نموذج 6)',
  'صافي الراتب الشهري',
];
const AMOUNT_COLUMNS = [4, 5, 6, 7, 8, 9, 10, 11, 12];

/**
 * The payroll as the salary tax returns of a quarter (Form 4) and of a year (Form 6) ask for it. Both are filed after
 * their period, when others may have been employed who had no part in it.
 */
export function buildPayrollForm4Export(
  payroll: Partial<PayrollSummary>,
  periods: { quarter: string; year: string },
): SheetFiles {
  const { form4, form6 } = salaryTaxMonths(periods);
  // Employees are numbered after settling, so one whose work starts after the year leaves no gap
  // in the EMP codes.
  const rows = [
    headersFor(insuranceTerms(periods.year), periods.year),
    ...settleSalaries(payroll, ...form6).map(({ row, salaryTax }, index) =>
      rowOf(row, index, monthsPaid(row, ...form4), salaryTax),
    ),
  ];
  return withFiles({ name: 'نموذج-4-مرتبات', rows, numericCols: AMOUNT_COLUMNS }, {});
}

function rowOf(row: PayrollRow, index: number, ofQuarter: number, taxOfYear: number): (string | number)[] {
  // The quarter multiplies the unrounded tax: 100.004 over three months gives 300.01, not 300.
  const { salaryTaxMonthly: tax } = row;
  return [
    `EMP-${index + 1}`,
    digitsOf(row.nationalId),
    digitsOf(row.insuranceNo),
    sanitizeSapText(row.name || 'موظف', 80),
    ofQuarter,
    r2(row.grossMonthly),
    r2(row.insurableWage),
    r2(row.employeeInsuranceMonthly),
    r2(row.employerInsuranceMonthly),
    r2(tax),
    r2(tax * ofQuarter),
    taxOfYear,
    r2(row.netMonthly),
  ];
}
