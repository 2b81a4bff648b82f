import { buildCustomWorkbook } from '../../exports/workbook/custom-workbook';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';
import type { BookFile } from './book-file';
import { gapRows } from './gap-rows';
import { openTaxOf } from './open-tax';

/** Every movement of a period on both sides of the books. */
export function trialBalance(books: OpenBooks, period: ChosenPeriod) {
  const { fromYm, toYm, label } = books.range(period);
  const docs = books.docs.filter(({ monthKey }) => !monthKey || (fromYm <= monthKey && monthKey <= toYm));
  return { label, openTax: openTaxOf(docs), ...books.trialBalance({ fromYm, toYm }) };
}

export type TrialBalanceFigures = ReturnType<typeof trialBalance>;

export function trialBalanceFile(books: OpenBooks, period: ChosenPeriod): BookFile {
  const figures = trialBalance(books, period);
  const { accounts, totalDebit, totalCredit, balanced } = figures;
  const rows = [
    ['كود الحساب', 'اسم الحساب', 'التصنيف', 'مدين (ج.م)', 'دائن (ج.م)', 'الرصيد'],
    ...accounts.map(({ code, name, typeLabel, debit, credit, balance }) => [
      ...[code, name, typeLabel],
      ...[debit, credit, balance],
    ]),
    ['', 'الإجمالي', balanced ? 'متوازن ✓' : 'فرق', totalDebit, totalCredit, 0],
    ...gapRows(books, figures.openTax, figures).map(([text, total]) => ['', text, '', '', '', total]),
  ];
  return {
    name: `quorvalen-trial-balance-${books.range(period).year}.xlsx`,
    content: buildCustomWorkbook([{ name: 'ميزان-المراجعة', numericCols: [3, 4, 5], rows }]),
  };
}
