/*
 * Builds a trial balance by posting every event of a range of months to a fresh set of accounts.
 * Asset purchases are matched to invoices before any document is posted, because that match
 * decides how an invoice's cost is split between fixed assets and purchases, and later how much of
 * an asset still has to be brought in. Each posting is made with equal sides, so the totals at the
 * end serve as a check on the whole.
 */
import { type AssetPurchase, assetPurchases } from '../asset-purchases';
import { r2 } from '../cents';
import { computeDepreciationSchedule, depreciationOver, type FixedAsset } from '../depreciation';
import { costOf, incomeOf, passedOnFeesOf, taxOf } from '../document-amounts';
import type { ExpenseRecord } from '../expenses/expense-definition';
import { expandExpensesForRange } from '../expenses/expense-occurrences';
import type { LedgerDocument } from '../ledger-document';
import { type PaidWages, type PayrollSummary, wagesOver } from '../payroll';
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
  // The year fills in an end that is missing, so a given month wins over it; without either, the
  // current year is used.
  const year = trimmed(options.year) || String(new Date().getFullYear());
  const fromYm = options.fromYm || `${year}-01`;
  const toYm = options.toYm || `${year}-12`;
  // What bears no date belongs to every range.
  const within = (month: string) => !month || (month >= fromYm && month <= toYm);
  const books = openAccounts();

  // The same filtered documents feed the asset match and the postings. Otherwise an invoice
  // outside the range could count as having brought in an asset without ever being posted.
  const counted = recordsOf(docs).filter((doc) => doc.status === 'valid' && within(doc.monthKey));
  const purchased = assetPurchases(assets, counted);
  const inAssets = sumsBy(purchased, ({ invoiceUuid }) => invoiceUuid);
  for (const doc of counted) postDocument(books, doc, inAssets.get(doc.uuid) ?? 0);
  for (const { amount, whtAmount, paid } of expandExpensesForRange(expenses, fromYm, toYm))
    books.post({ 5201: amount }, { 2202: whtAmount, [paid ? 1101 : 2102]: r2(amount - whtAmount) });
  postPayroll(books, wagesOver(payroll, fromYm, toYm));
  postAssets(books, assets, purchased, toYm.slice(0, 4));
  // Posted to 1509 and not taken off 1501, which keeps the assets at cost.
  const depreciation = depreciationOver(assets, fromYm, toYm);
  books.post({ 5401: depreciation }, { 1509: depreciation });
  for (const { side, amount, date } of recordsOf(payments)) {
    // Rounded before the check, so an amount that rounds to nothing is skipped too.
    const paid = r2(amount);
    if (paid <= 0 || !within(trimmed(date).slice(0, 7))) continue;
    if (side === 'supplier') books.post({ 2101: paid }, { 1101: paid });
    else books.post({ 1101: paid }, { 1201: paid });
  }

  const accounts = books.list();
  const totalDebit = accounts.reduce((total, { debit }) => r2(total + debit), 0);
  const totalCredit = accounts.reduce((total, { credit }) => r2(total + credit), 0);
  // Every addition is rounded, so the two sides may drift apart slightly: a difference of 0.01
  // still passes, one of 0.03 does not.
  const balanced = Math.abs(totalDebit - totalCredit) < 0.02;
  return { fromYm, toYm, accounts, totalDebit, totalCredit, balanced };
}

/** `inAssets` is the part of a purchase's cost that bought fixed assets. */
function postDocument(books: Accounts, doc: LedgerDocument, inAssets: number): void {
  const sale = doc.direction === 'sale';
  const value = sale ? incomeOf(doc) : costOf(doc);
  const fees = sale ? passedOnFeesOf(doc) : 0;
  // A purchase's tax goes to 1301 just when it may be deducted.
  const tax = sale || doc.vatDeductible ? taxOf(doc) : 0;
  const withheld = r2(doc.whtAmount);
  // The balancing figure of the entry. A sale of 1000 with 140 tax and 10 withheld puts 1130 on
  // the customer and 10 in 1302, against 1000 of income and 140 of tax.
  const party = r2(value + fees + tax - withheld);
  const creditNote = doc.kind === 'credit';

  // An invoice with a cost of 1000, of which 600 bought an asset, debits 600 to 1501 and 400 to
  // 5101; the supplier's side does not change.
  const debits: Postings = sale
    ? { 1201: party, 1302: withheld }
    : { 1501: inAssets, 5101: r2(value - inAssets), 1301: tax };
  const credits: Postings = sale
    ? { [creditNote ? 4102 : 4101]: value, 2102: fees, 2201: tax }
    : { 2101: party, 2202: withheld };
  // A credit note is the same entry with its sides swapped, which leaves the amounts positive. Its
  // sales value goes to 4102, so that returns stay apart from income.
  if (creditNote) {
    books.post(credits, debits);
    return;
  }
  books.post(debits, credits);
  // Money paid with the document is a second entry: the first books the full debt, this one
  // settles part of it.
  const paid = Math.max(r2(doc.paidAmount), 0);
  if (sale) books.post({ 1101: paid }, { 1201: paid });
  else books.post({ 2101: paid }, { 1101: paid });
}

function postPayroll(books: Accounts, wages: PaidWages): void {
  // Both sides come to gross pay plus the employer's insurance: what is withheld from the staff
  // moves from the bank to 2203. In the test's year, 342,000 splits into 108,444 owed and 233,556
  // paid out.
  const { gross, employeeInsurance, employerInsurance, salaryTax } = wages;
  books.post(
    { 5301: r2(gross + employerInsurance) },
    {
      2203: r2(employeeInsurance + employerInsurance + salaryTax),
      1101: r2(gross - employeeInsurance - salaryTax),
    },
  );
}

/** What an invoice of the range has brought in stands in the accounts already. */
function postAssets(
  books: Accounts,
  assets: readonly FixedAsset[],
  purchased: readonly AssetPurchase[],
  year: string,
): void {
  const { rows } = computeDepreciationSchedule(assets, year);
  const posted = sumsBy(purchased, ({ assetId }) => assetId);
  // An asset of 1000 with 600 already posted from its invoice adds 400 here, set against capital
  // in 3101. Without the subtraction that 600 would stand in 1501 twice.
  const broughtIn = rows.reduce((total, { id, cost }) => r2(total + cost - (posted.get(id) ?? 0)), 0);
  books.post({ 1501: broughtIn }, { 3101: broughtIn });
}

function sumsBy(
  purchases: readonly AssetPurchase[],
  keyOf: (purchase: AssetPurchase) => string,
): Map<string, number> {
  const sums = new Map<string, number>();
  // One invoice may have brought several assets, so amounts under the same key add up instead of
  // replacing each other.
  for (const purchase of purchases)
    sums.set(keyOf(purchase), r2((sums.get(keyOf(purchase)) ?? 0) + purchase.amount));
  return sums;
}
