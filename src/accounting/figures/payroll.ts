import { buildPayrollForm4Export } from '../../exports/reports/payroll-sheet';
import { r2 } from '../../tax-engine/cents';
import { salaryTaxDueNext } from '../../tax-engine/filings/due-dates';
import {
  entryInMonth,
  nextRaise,
  payrollOfMonth,
  salaryTaxMonths,
  settleSalaries,
  wagesOver,
} from '../../tax-engine/payroll';
import { quarterOfDate, shiftYmFrom } from '../../tax-engine/periods';
import type { OpenBooks } from '../thread/open-books';
import type { BookFile } from './book-file';

/** A month's payroll, and the salary tax that is declared with it. */
export function payrollFigures(books: OpenBooks, month: string) {
  const payroll = books.payroll();
  const declared = declaredIn(month);
  const { form4, form6 } = salaryTaxMonths(declared);
  return {
    ...payrollOfMonth(payroll, month),
    ...declared,
    form4Tax: wagesOver(payroll, ...form4).salaryTax,
    form6Tax: settleSalaries(payroll, ...form6).reduce((total, { salaryTax }) => r2(total + salaryTax), 0),
    rows: books.employees.map((employee) => {
      // His months as they were entered: he counts from the company's first one at the earliest.
      const { id, firstMonth = '', lastMonth = '', raiseOf = '' } = employee;
      const raisedFrom = nextRaise(employee, books.employees);
      const row = entryInMonth(employee, books.employees, month);
      return {
        ...row,
        id,
        firstMonth,
        lastMonth: raisedFrom ? row.lastMonth : lastMonth,
        raiseOf,
        raisedFrom,
      };
    }),
  };
}

export type PayrollFigures = ReturnType<typeof payrollFigures>;

export function payrollFile(
  books: OpenBooks,
  { month, kind }: { month: string; kind: 'xlsx' | 'csv' },
): BookFile {
  return {
    name: `Form4_Payroll_${month}.${kind}`,
    content: buildPayrollForm4Export(books.payroll(), declaredIn(month))[kind],
  };
}

/** At present that is what is due next; of any other month the quarter and year that it lies in. */
function declaredIn(month: string): { quarter: string; year: string } {
  return month === shiftYmFrom(new Date(), 0)
    ? salaryTaxDueNext()
    : { quarter: quarterOfDate(month), year: month.slice(0, 4) };
}
