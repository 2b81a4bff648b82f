/*
 * Supplies the choices of the tax filter above the returns and the test for which rows fall under
 * a choice. The cards decide which groups can appear and in what order, while the rows of the
 * period matrix decide which of them have anything to show. The same row test serves both the
 * counts in the labels and the list that the choice filters.
 */
import { liabilityGroupForCategory } from '../position/liabilities';
import type { SapPeriodRow } from '../position/period-matrix';
import type { SapSnapshot } from '../position/snapshot';
import { cardsOf } from './position-of';

const LABELS: Record<string, string> = {
  vat10: 'القيمة المضافة',
  annual: 'ضريبة الدخل السنوية',
  wht41: 'الخصم تحت حساب الضريبة (41)',
  payroll: 'المرتبات وكسب العمل',
  stamp: 'ضريبة الدمغة',
  advance: 'الدفعات المقدمة',
  dev_fee: 'رسم التنمية',
};

export function isOfGroup(row: SapPeriodRow, group: string): boolean {
  return group === 'all' || liabilityGroupForCategory(row.category) === group;
}

/** The taxes that have returns, as their cards stand, with the number of returns in the year. */
export function groupChoices(snapshot: SapSnapshot, year: string): Record<string, string> {
  const { periodMatrix } = snapshot;
  const inYear = periodMatrix.filter((row) => year === 'all' || row.year === year);
  const titles = new Map<string, string>();
  // Rows of every year count here, so a tax with returns only in 2023 stays on offer when 2024 is
  // chosen, with (0) behind its name.
  for (const { group, titleAr } of cardsOf(snapshot))
    if (periodMatrix.some((row) => isOfGroup(row, group))) titles.set(group, titleAr);
  return Object.fromEntries([
    ['all', `الكل (${inYear.length})`],
    ...[...titles].map(([group, title]) => [
      group,
      `${LABELS[group] ?? title} (${inYear.filter((row) => isOfGroup(row, group)).length})`,
    ]),
  ]);
}
