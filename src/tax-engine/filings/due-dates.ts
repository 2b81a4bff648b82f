import type { EntityRegime } from '../annual/entity-regimes';
import { dayInMonth, monthsOfQuarter, quarterOfDate, shiftYmStr, utcDate } from '../periods';

/** What most returns have in common. Each has a rule of its own nevertheless: the date of one may change alone. */
export function endOfNextMonth(monthKey: string): string {
  return dayInMonth(shiftYmStr(monthKey, 1), 31);
}

const afterQuarter = (quarterKey: string) => endOfNextMonth(monthsOfQuarter(quarterKey)[2]);

export function monthlyVatDue(monthKey: string): string {
  return endOfNextMonth(monthKey);
}

export function quarterlyVatDue(quarterKey: string): string {
  return afterQuarter(quarterKey);
}

export function form41Due(quarterKey: string): string {
  return afterQuarter(quarterKey);
}

/** Of the salaries' quarterly return, Form 4. */
export function salaryTaxDue(quarterKey: string): string {
  return afterQuarter(quarterKey);
}

/** Of the salaries' yearly settlement, Form 6. */
export function salarySettlementDue(year: number): string {
  return `${year + 1}-01-31`;
}

export function annualReturnDue(year: number, { deadlineMonth }: EntityRegime): string {
  return dayInMonth(`${year + 1}-0${deadlineMonth}`, 31);
}

/** The first of the periods, in ascending order, whose return can still be filed in time. */
function firstOpen<P>(periods: readonly P[], dueOf: (period: P) => string, today: string) {
  const period = periods.find((one) => dueOf(one) >= today)!;
  return { period, due: dueOf(period) };
}

export function nextMonthDue(dueOf: (monthKey: string) => string, today: string) {
  const month = today.slice(0, 7);
  return firstOpen([shiftYmStr(month, -1), month], dueOf, today);
}

export function nextQuarterDue(dueOf: (quarterKey: string) => string, today: string) {
  const month = today.slice(0, 7);
  return firstOpen([shiftYmStr(month, -3), month].map(quarterOfDate), dueOf, today);
}

export function nextYearDue(dueOf: (year: number) => string, today: string) {
  const year = Number(today.slice(0, 4));
  return firstOpen([year - 1, year], dueOf, today);
}

/** The quarter and the year whose salary tax is declared next. */
export function salaryTaxDueNext(today = utcDate()): { quarter: string; year: string } {
  return {
    quarter: nextQuarterDue(salaryTaxDue, today).period,
    year: String(nextYearDue(salarySettlementDue, today).period),
  };
}
