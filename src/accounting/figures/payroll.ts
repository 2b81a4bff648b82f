import { buildPayrollForm4Export } from '../../exports/reports/payroll-sheet';
import { shiftYmFrom } from '../../tax-engine/periods';
import type { OpenBooks } from '../thread/open-books';
import type { BookFile } from './book-file';

export function payrollFigures(books: OpenBooks, _: null) {
  const payroll = books.payroll();
  return { ...payroll, rows: payroll.rows.map((row, index) => ({ ...row, id: books.employees[index]!.id })) };
}

export type PayrollFigures = ReturnType<typeof payrollFigures>;

/** The sheet is this month's, whatever period is on show. */
export function payrollFile(books: OpenBooks, kind: 'xlsx' | 'csv'): BookFile {
  return {
    name: `Form4_Payroll_${shiftYmFrom(new Date(), 0)}.${kind}`,
    content: buildPayrollForm4Export(books.payroll())[kind],
  };
}
