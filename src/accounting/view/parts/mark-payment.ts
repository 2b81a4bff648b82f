import type { ExpenseMonthOverride } from '../../../tax-engine/expenses/expense-definition';
import type { ExpenseOccurrence } from '../../../tax-engine/expenses/expense-occurrences';
import { entriesOf } from '../../entries';
import type { Work } from '../work';

/** Notes something about one month's payment of an expense, beside what was noted of it before. */
export function markPayment(
  work: Work,
  { expenseId, monthKey }: ExpenseOccurrence,
  marks: ExpenseMonthOverride,
  reason: string,
): Promise<boolean> {
  return work.change(
    'expenses',
    (stored) =>
      entriesOf(stored).map((expense) => {
        const { id, overrides } = expense;
        if (id !== expenseId) return expense;
        return {
          ...expense,
          overrides: { ...overrides, [monthKey]: { ...overrides?.[monthKey], ...marks } },
        };
      }),
    reason,
  );
}
