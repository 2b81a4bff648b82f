import { r2 } from '../../tax-engine/cents';
import { normalizeExpenseDef } from '../../tax-engine/expenses/expense-definition';
import { forecastUpcomingExpenses } from '../../tax-engine/expenses/expense-forecast';
import {
  type ExpenseOccurrence,
  expandExpensesForRange,
} from '../../tax-engine/expenses/expense-occurrences';
import { invoicedExpenses } from '../../tax-engine/expenses/invoiced-expenses';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';

/** More than these nobody plans with. */
const FORECAST_ROWS = 60;

/** Every expense as the books read it, and what falls due in the period. */
export function expenseFigures(books: OpenBooks, period: ChosenPeriod) {
  const { range, expenses, manualExpensesTotal } = books.summary(period);
  const { label, fromYm, toYm } = range;
  const invoiced = invoicedExpenses(books.docs, books.expenses, fromYm, toYm);
  const keysOf = (payments: readonly ExpenseOccurrence[]) =>
    new Set(payments.map(({ occurrenceKey }) => occurrenceKey));
  const counted = keysOf(expenses);
  const elsewhere = keysOf(invoiced.map(({ payment }) => payment));
  return {
    label,
    total: manualExpensesTotal,
    count: expenses.length,
    // Also what its owner has skipped, or he could never take that back.
    payments: expandExpensesForRange(books.expenses, fromYm, toYm, { withSkipped: true })
      .map((payment) => ({ ...payment, isSkipped: !counted.has(payment.occurrenceKey) }))
      .filter(({ isSkipped, occurrenceKey }) => !isSkipped || !elsewhere.has(occurrenceKey)),
    rules: books.expenses.map(normalizeExpenseDef),
    invoiced,
  };
}

export type ListedPayment = ReturnType<typeof expenseFigures>['payments'][number];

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
