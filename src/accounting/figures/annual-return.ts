import { r2 } from '../../tax-engine/cents';
import { invoicedExpenses } from '../../tax-engine/expenses/invoiced-expenses';
import type { OpenBooks } from '../thread/open-books';
import { assetsWithPurchases } from './asset-purchases';
import { openTaxOf } from './open-tax';

/** A year's income tax under both regimes, and every return of that year. */
export function annualReturn(books: OpenBooks, year: string) {
  const { depreciationSchedule: _, ...statement } = books.annual(year);
  return {
    ...statement,
    openTax: openTaxOf(books.docsOf(year)),
    payrollTotal: r2(statement.payrollGross + statement.employerInsurance),
    filed: filedReturn(books, year),
    assets: assetsWithPurchases(books, year),
    invoiced: invoicedExpenses(books.docsOf(year), books.expenses, `${year}-01`, `${year}-12`),
    returns: books.returns(year).items,
    years: books.yearly(year).yearlyRows,
  };
}

export type AnnualReturn = ReturnType<typeof annualReturn>;

/** The return of that year as the core-taxation portal has it, with what was paid for it since. */
function filedReturn({ sapSnapshot }: OpenBooks, year: string) {
  const filed = sapSnapshot?.calibration?.annualHistory.find((entry) => String(entry.year) === year);
  if (!filed) return null;
  const nextYear = String(Number(year) + 1);
  const payments = (sapSnapshot?.paymentLedger?.actualPayments ?? []).filter(
    ({ group, invoiceDate }) =>
      group === 'annual' && invoiceDate >= `${nextYear}-01` && invoiceDate < `${nextYear}-06`,
  );
  return {
    ...filed,
    paid: payments.reduce((total, { absAmount }) => r2(total + r2(absAmount)), 0),
    payments: payments.map(({ invoiceDate, absAmount }) => ({ date: invoiceDate, amount: absAmount })),
  };
}
