import { buildPayrollForm4Export } from '../../exports/reports/payroll-sheet';
import { r2 } from '../../tax-engine/cents';
import { salaryTaxDueNext } from '../../tax-engine/filings/due-dates';
import { nextRaise, salaryTaxMonths, settleSalaries, wagesOver } from '../../tax-engine/payroll';
import { shiftYmFrom } from '../../tax-engine/periods';
import type { OpenBooks } from '../thread/open-books';
import type { BookFile } from './book-file';

/** A month's payroll, and the salary tax that is declared next. */
export function payrollFigures(books: OpenBooks, _: null) {
  const payroll = books.payroll();
  const due = salaryTaxDueNext();
  const { form4, form6 } = salaryTaxMonths(due);
  return {
    ...payroll,
    ...due,
    form4Tax: wagesOver(payroll, ...form4).salaryTax,
    form6Tax: settleSalaries(payroll, ...form6).reduce((total, { salaryTax }) => r2(total + salaryTax), 0),
    rows: payroll.rows.map((row, index) => {
      // His months as they were entered: he counts from the company's first one at the earliest.
      const { id, firstMonth = '', lastMonth = '', raiseOf = '' } = books.employees[index]!;
      const raisedFrom = nextRaise(books.employees[index]!, books.employees);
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

/** The sheet is this month's, whatever period is on show. */
export function payrollFile(books: OpenBooks, kind: 'xlsx' | 'csv'): BookFile {
  return {
    name: `Form4_Payroll_${shiftYmFrom(new Date(), 0)}.${kind}`,
    content: buildPayrollForm4Export(books.payroll(), salaryTaxDueNext())[kind],
  };
}
