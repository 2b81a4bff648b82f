import { numeric, r2 } from '../cents';
import { computeDepreciationSchedule, type FixedAsset } from '../depreciation';
import type { ExpenseRecord } from '../expenses/expense-definition';
import { expandExpensesForRange } from '../expenses/expense-occurrences';
import type { LedgerDocument } from '../ledger-document';
import { type PaidWages, type PayrollSummary, wagesOver } from '../payroll';
import { enumerateMonths } from '../periods';
import { recordsOf, trimmed } from '../reading';
import { type Accounts, openAccounts, type Postings, type TrialBalanceAccount } from './accounts';
import type { PartyPayment } from './party-statements';

export interface TrialBalance {
  fromYm: string;
  toYm: string;
  accounts: TrialBalanceAccount[];
  totalDebit: number;
  totalCredit: number;
  balanced: boolean;
}

export interface TrialBalanceOptions {
  fromYm?: string;
  toYm?: string;
  /** For an end of the range that is not given. */
  year?: number | string;
}

/** Every document, expense, salary, asset and payment of the range, posted to two sides of the books. */
export function computeTrialBalance(
  docs: readonly LedgerDocument[],
  expenses: readonly ExpenseRecord[],
  payroll: Partial<PayrollSummary> | null | undefined,
  assets: readonly FixedAsset[],
  payments: readonly PartyPayment[],
  options: TrialBalanceOptions = {},
): TrialBalance {
  const year = trimmed(options.year) || String(new Date().getFullYear());
  const fromYm = options.fromYm || `${year}-01`;
  const toYm = options.toYm || `${year}-12`;
  // What bears no date belongs to every range.
  const within = (month: string) => !month || (month >= fromYm && month <= toYm);
  const months = Math.min(Math.max(enumerateMonths(fromYm, toYm).length, 1), 12);
  const books = openAccounts();

  for (const doc of recordsOf(docs))
    if (doc.status === 'valid' && within(doc.monthKey)) postDocument(books, doc);
  for (const { amount, whtAmount, paid } of expandExpensesForRange(expenses, fromYm, toYm))
    books.post({ 5201: amount }, { 2202: whtAmount, [paid ? 1101 : 2102]: r2(amount - whtAmount) });
  postPayroll(books, wagesOver(payroll, fromYm, toYm));
  postAssets(books, assets, toYm.slice(0, 4), months);
  for (const { side, amount, date } of recordsOf(payments)) {
    const paid = r2(amount);
    if (paid <= 0 || !within(trimmed(date).slice(0, 7))) continue;
    if (side === 'supplier') books.post({ 2101: paid }, { 1101: paid });
    else books.post({ 1101: paid }, { 1201: paid });
  }

  const accounts = books.list();
  const totalDebit = accounts.reduce((total, { debit }) => r2(total + debit), 0);
  const totalCredit = accounts.reduce((total, { credit }) => r2(total + credit), 0);
  const balanced = Math.abs(totalDebit - totalCredit) < 0.02;
  return { fromYm, toYm, accounts, totalDebit, totalCredit, balanced };
}

function postDocument(books: Accounts, doc: LedgerDocument): void {
  const net = r2(doc.netAmount);
  const tax = r2(numeric(doc.vatAmount) + numeric(doc.scheduleTax));
  const withheld = r2(doc.whtAmount);
  const party = r2(net + tax - withheld);
  const sale = doc.direction === 'sale';
  const creditNote = doc.kind === 'credit';

  const cost = doc.vatDeductible ? net : r2(net + tax);
  const debits: Postings = sale
    ? { 1201: party, 1302: withheld }
    : { 5101: cost, 1301: doc.vatDeductible ? tax : 0 };
  const credits: Postings = sale
    ? { [creditNote ? 4102 : 4101]: net, 2201: tax }
    : { 2101: party, 2202: withheld };
  if (creditNote) {
    books.post(credits, debits);
    return;
  }
  books.post(debits, credits);
  const paid = Math.max(r2(doc.paidAmount), 0);
  if (sale) books.post({ 1101: paid }, { 1201: paid });
  else books.post({ 2101: paid }, { 1101: paid });
}

function postPayroll(books: Accounts, wages: PaidWages): void {
  const { gross, employeeInsurance, employerInsurance, salaryTax } = wages;
  books.post(
    { 5301: r2(gross + employerInsurance) },
    {
      2203: r2(employeeInsurance + employerInsurance + salaryTax),
      1101: r2(gross - employeeInsurance - salaryTax),
    },
  );
}

function postAssets(books: Accounts, assets: readonly FixedAsset[], year: string, months: number): void {
  const { totalCost, totalYearDepreciation } = computeDepreciationSchedule(assets, year);
  const depreciation = r2((totalYearDepreciation / 12) * months);
  books.post({ 1501: totalCost }, { 3101: totalCost });
  books.post({ 5401: depreciation }, { 1509: depreciation });
}
