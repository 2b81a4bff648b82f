import type { EntityRegime } from '../annual/entity-regimes';
import { dayInMonth, quarterOfDate, shiftYmStr, utcDate, ymPad } from '../periods';

/** The monthly VAT return is due by the end of the next month. */
export function monthlyVatDue(monthKey: string): string {
  return dayInMonth(shiftYmStr(monthKey, 1), 31);
}

/** Every quarterly return is due by the end of the month after the quarter. */
export function quarterDue(quarterKey: string): string {
  return monthlyVatDue(ymPad(quarterKey.slice(0, 4), Number(quarterKey.at(-1)) * 3));
}

/** The quarter and the year whose salary tax is declared next: both are due by the end of the month after. */
export function salaryTaxDueNext(today = utcDate()): { quarter: string; year: string } {
  const last = shiftYmStr(today.slice(0, 7), -1);
  return { quarter: quarterOfDate(last), year: last.slice(0, 4) };
}

/** The salaries' yearly settlement is due in the next January. */
export function salarySettlementDue(year: number): string {
  return `${year + 1}-01-31`;
}

export function annualReturnDue(year: number, { deadlineMonth }: EntityRegime): string {
  return dayInMonth(`${year + 1}-0${deadlineMonth}`, 31);
}
