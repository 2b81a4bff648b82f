/*
 * Expands the expenses over the months that follow a reference date and adds up what falls due in
 * them. The occurrences come from the same expansion that the ledger range uses, so skipped months
 * and changed amounts count here too.
 */
import { numeric, r2 } from '../cents';
import { shiftYmFrom, timeOr } from '../periods';
import type { ExpenseRecord } from './expense-definition';
import { type ExpenseOccurrence, expandExpensesForRange } from './expense-occurrences';

export interface ExpenseForecast {
  fromYm: string;
  toYm: string;
  items: ExpenseOccurrence[];
  /** Totals by month key, only of months with an expense. */
  byMonth: Record<string, number>;
  total3m: number;
  total12m: number;
}

/** What the coming months will cost, beginning with the month after this one. */
export function forecastUpcomingExpenses(
  expenses: readonly ExpenseRecord[],
  now?: Date,
  monthsAhead = 12,
): ExpenseForecast {
  const reference = timeOr(now);
  // Zero or no number gives 12 months; anything else is held between 1 and 36, so 100 becomes 36.
  const span = Math.min(Math.max(Math.floor(numeric(monthsAhead)) || 12, 1), 36);
  const fromYm = shiftYmFrom(reference, 1);
  const thirdYm = shiftYmFrom(reference, 3);
  const toYm = shiftYmFrom(reference, span);
  const items = expandExpensesForRange(expenses, fromYm, toYm, { now: reference });
  const forecast: ExpenseForecast = { fromYm, toYm, items, byMonth: {}, total3m: 0, total12m: 0 };
  for (const { monthKey, amount } of items) {
    forecast.byMonth[monthKey] = r2((forecast.byMonth[monthKey] ?? 0) + amount);
    // Takes the whole span, which is twelve months only by default.
    forecast.total12m = r2(forecast.total12m + amount);
    // Month keys sort as text in order of time.
    if (monthKey <= thirdYm) forecast.total3m = r2(forecast.total3m + amount);
  }
  return forecast;
}
