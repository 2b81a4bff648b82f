/*
 * Turns the portal's raw rows for accounts, invoices and payments into typed records, and adds the
 * invoices up by account and year. Accounts are read first, since invoicesFrom takes them to put a
 * name to each row's account id. Each invoice gets its kind there, and paymentLedgerFrom relies on
 * that kind alone to tell charges, payments and offsets apart. Missing texts become empty strings
 * or a default, so the records hold no null. Nothing is stored between calls, and amounts pass
 * through r2 both when read and when summed.
 */
import { groupBy } from '../../shared/group-by';
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { r2 } from '../../tax-engine/cents';
import { compareText, trimmed } from '../../tax-engine/reading';
import { mapLiabilityGroup } from './liabilities';
import { parseSapDate } from './values';

/** One of the company's accounts with the tax authority. */
export interface SapContractAccount {
  contractAccountId: string;
  description: string;
  currentBalance: number;
  openDebits: number;
  openCredits: number;
  openCollectable: number;
  currency: string;
  /** The portal named the account without telling what stands on it. */
  isBalanceUnknown?: true;
}

/** A movement on such an account: what was charged, paid, or set off against a credit. */
export interface SapInvoiceRow {
  invoiceId: string;
  contractAccountId: string;
  contractAccountDesc: string;
  group: string;
  /**
   * Set by invoiceFrom from the sign of amountDue and, below zero, from the two dates; the
   * portal's own status plays no part.
   */
  kind: 'tax_charge' | 'cash_payment' | 'credit_offset';
  description: string;
  invoiceDate: string;
  dueDate: string;
  /**
   * The first four characters of invoiceDate, empty where that date couldn't be read.
   */
  year: string;
  amountDue: number;
  amountPaid: number;
  amountRemaining: number;
  /**
   * The size of amountDue without its sign, so that payments, which come as negative amounts, add
   * up as positive totals.
   */
  absAmount: number;
  currency: string;
  statusId: string;
  formBundleId: string;
}

/** What an account comes to in a year. */
export interface SapAccountYear {
  contractAccountId: string;
  contractAccountDesc: string;
  group: string;
  year: string;
  charged: number;
  cashPaid: number;
  creditOffset: number;
  remaining: number;
  paymentsCount: number;
}

export interface SapPaymentLedger {
  actualPayments: SapInvoiceRow[];
  byAccountYear: SapAccountYear[];
  totalCashPaidAllTime: number;
}

export interface SapPaymentDoc {
  paymentId: string;
  method: string;
  date: string;
  amount: number;
  currency: string;
  statusId: string;
  formBundleId: string;
}

/**
 * An account counts as unknown only when all four of these are blank. A balance sent as "0.00" is
 * known to be nothing, and then the flag is left out, not set to false.
 */
const AMOUNTS = ['CurrentBalance', 'OpenDebits', 'OpenCredits', 'OpenCollectable'];

export function contractAccountsFrom(rows: unknown): SapContractAccount[] {
  return listOf(rows)
    .map(fieldsOf)
    .map((row) => {
      const balance = fieldsOf(row.ContractAccountBalance);
      return {
        contractAccountId: trimmed(row.ContractAccountID),
        description: trimmed(row.Description),
        currentBalance: r2(balance.CurrentBalance),
        openDebits: r2(balance.OpenDebits),
        openCredits: r2(balance.OpenCredits),
        openCollectable: r2(balance.OpenCollectable),
        currency: trimmed(balance.Currency) || 'EGP',
        ...(AMOUNTS.every((amount) => trimmed(balance[amount]) === '') && { isBalanceUnknown: true }),
      };
    });
}

/**
 * Rows that aren't records are dropped, and so are those where due, paid and remaining are all
 * zero after rounding. One amount other than zero is enough to keep a row.
 */
export function invoicesFrom(rows: unknown, accounts: readonly SapContractAccount[]): SapInvoiceRow[] {
  const names = new Map(
    accounts.map(({ contractAccountId, description }) => [contractAccountId, description]),
  );
  return listOf(rows)
    .filter(isFields)
    .map((row) => invoiceFrom(row, names))
    .filter(
      ({ amountDue, amountPaid, amountRemaining }) =>
        amountDue !== 0 || amountPaid !== 0 || amountRemaining !== 0,
    );
}

function invoiceFrom(row: Fields, names: ReadonlyMap<string, string>): SapInvoiceRow {
  const contractAccountId = trimmed(row.ContractAccountID);
  // An account without a description goes by its id, and a row without an id by a general Arabic
  // label. This name also decides the group below and is part of the key in the yearly totals.
  const contractAccountDesc = names.get(contractAccountId) || contractAccountId || 'حساب ضريبي';
  const invoiceDate = parseSapDate(row.InvoiceDate) ?? '';
  const dueDate = parseSapDate(row.DueDate) ?? '';
  const amountDue = r2(row.AmountDue);
  // Matters only for amounts below zero. For example, -500 dated 2025-03-01 and due 2025-03-31 is
  // a credit_offset, while -500 with both dates on 2025-03-01 is a cash_payment. If either date is
  // missing, it counts as a cash_payment too.
  const credited = invoiceDate !== '' && dueDate > invoiceDate ? 'credit_offset' : 'cash_payment';
  return {
    invoiceId: trimmed(row.InvoiceID),
    contractAccountId,
    contractAccountDesc,
    group: mapLiabilityGroup(contractAccountDesc),
    kind: amountDue >= 0 ? 'tax_charge' : credited,
    description: trimmed(row.InvoiceDescription),
    invoiceDate,
    dueDate,
    year: invoiceDate.slice(0, 4),
    amountDue,
    amountPaid: r2(row.AmountPaid),
    amountRemaining: r2(row.AmountRemaining),
    absAmount: Math.abs(amountDue),
    currency: trimmed(row.Currency) || 'EGP',
    statusId: trimmed(row.InvoiceStatusID),
    formBundleId: trimmed(row.FormBundleID),
  };
}

const NO_YEAR = '—';

export function paymentLedgerFrom(invoices: readonly SapInvoiceRow[]): SapPaymentLedger {
  // The filter makes a new array, so sorting it newest first leaves the caller's invoices in their
  // order.
  const actualPayments = invoices
    .filter(({ kind }) => kind === 'cash_payment')
    .sort((a, b) => compareText(b.invoiceDate, a.invoiceDate));
  // All kinds are grouped here, not just payments, because each year also shows what was charged
  // and offset.
  const accountYears = groupBy(invoices, ({ contractAccountDesc, year }) => `${contractAccountDesc}|${year}`);
  return {
    actualPayments,
    byAccountYear: [...accountYears.values()].map(accountYear).sort(byYearAndName),
    totalCashPaidAllTime: sumOf(actualPayments, ({ absAmount }) => absAmount),
  };
}

function accountYear(rows: readonly SapInvoiceRow[]): SapAccountYear {
  // Needs at least one row. The name, group and year are alike throughout, since the rows were
  // grouped by name and year.
  const { contractAccountId, contractAccountDesc, group, year } = rows[0]!;
  // Sums one kind by absolute amounts, so charged, cashPaid and creditOffset are each zero or
  // more. The remaining amount is summed across kinds but skips negatives: 300 and -120 left over
  // give 300, not 180.
  const total = (kind: SapInvoiceRow['kind']) =>
    sumOf(
      rows.filter((row) => row.kind === kind),
      ({ absAmount }) => absAmount,
    );
  return {
    contractAccountId,
    contractAccountDesc,
    group,
    year: year || NO_YEAR,
    charged: total('tax_charge'),
    cashPaid: total('cash_payment'),
    creditOffset: total('credit_offset'),
    remaining: sumOf(rows, ({ amountRemaining }) => Math.max(amountRemaining, 0)),
    paymentsCount: rows.filter(({ kind }) => kind === 'cash_payment').length,
  };
}

function byYearAndName(a: SapAccountYear, b: SapAccountYear): number {
  // The dash for a missing year is compared as an empty text, which puts those entries after the
  // dated years. Without this the dash would be compared as a character against digits.
  const years = [a, b].map(({ year }) => (year === NO_YEAR ? '' : year)) as [string, string];
  return compareText(years[1], years[0]) || a.contractAccountDesc.localeCompare(b.contractAccountDesc, 'ar');
}

export function paymentsFrom(rows: unknown): SapPaymentDoc[] {
  return listOf(rows)
    .map(fieldsOf)
    .map((row) => ({
      paymentId: trimmed(row.PaymentDocumentID),
      method: trimmed(row.PaymentMethodDescription),
      date: parseSapDate(row.ExecutionDate) ?? '',
      amount: r2(row.Amount),
      currency: trimmed(row.Currency) || 'EGP',
      statusId: trimmed(row.PaymentStatusID),
      formBundleId: trimmed(row.FormBundleID),
    }));
}

/** Rounded at each step, so that a total is what its rounded parts come to. */
export function sumOf<T>(list: readonly T[], amount: (entry: T) => number): number {
  return list.reduce((sum, entry) => r2(sum + amount(entry)), 0);
}
