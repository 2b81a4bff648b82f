import { r2 } from '../../tax-engine/cents';
import { normalizeExpenseDef } from '../../tax-engine/expenses/expense-definition';
import { forecastUpcomingExpenses } from '../../tax-engine/expenses/expense-forecast';
import { invoicedExpenses } from '../../tax-engine/expenses/invoiced-expenses';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';

/** More than these nobody plans with. */
const FORECAST_ROWS = 60;

/** Every expense as the books read it, and what falls due in the period. */
export function expenseFigures(books: OpenBooks, period: ChosenPeriod) {
  const { range, expenses, manualExpensesTotal } = books.summary(period);
  return {
    label: range.label,
    total: manualExpensesTotal,
    payments: expenses,
    rules: books.expenses.map(normalizeExpenseDef),
    invoiced: invoicedExpenses(books.docs, books.expenses, range.fromYm, range.toYm),
  };
}

/** The twelve months after this one. */
export function expenseForecast(books: OpenBooks, _: null) {
  const { items, total3m, total12m } = forecastUpcomingExpenses(books.expenses);
  return {
    payments: items.length,
    total3m,
    total12m,
    monthly: r2(total12m / 12),
    rows: items.slice(0, FORECAST_ROWS),
  };
}

/** The assets of the period's year. */
export function assetFigures(books: OpenBooks, period: ChosenPeriod) {
  return books.depreciation(books.summary(period).range.year);
}
