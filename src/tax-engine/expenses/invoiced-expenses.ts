import { groupBy } from '../../shared/group-by';
import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import { isPurchase } from '../asset-purchases';
import { numeric, r2 } from '../cents';
import type { LedgerDocument } from '../ledger-document';
import { recordsOf, trimmed } from '../reading';
import type { ExpenseMonthOverride, ExpenseRecord } from './expense-definition';
import { type ExpenseOccurrence, expandExpensesForRange } from './expense-occurrences';

/** A month's payment that an invoice seems to hold as well. */
export interface InvoicedExpense {
  payment: ExpenseOccurrence;
  /** Null when it no longer counts, though the payment was left out because of it. */
  invoice: LedgerDocument | null;
  isLeftOut: boolean;
  /** Both count, and the owner hasn't said that they are two; or neither does. */
  isOpen: boolean;
}

/**
 * The payments of a range of months that have a purchase of the same month and amount beside them. An invoice stands
 * for one payment only: two offices may have the same rent. A share of a longer payment has no invoice of its own.
 */
export function invoicedExpenses(
  docs: readonly LedgerDocument[],
  expenses: readonly ExpenseRecord[],
  fromYm: string,
  toYm: string,
): InvoicedExpense[] {
  const marks = new Map(recordsOf(expenses).map(({ id, overrides }) => [trimmed(id), fieldsOf(overrides)]));
  const markOf = ({ expenseId, monthKey }: ExpenseOccurrence): ExpenseMonthOverride =>
    fieldsOf(marks.get(expenseId)?.[monthKey]);
  const payments = expandExpensesForRange(expenses, fromYm, toYm, { withSkipped: true }).filter(
    ({ isAmortized, amount }) => !isAmortized && amount > 0,
  );
  const months = new Set(payments.map(({ monthKey }) => monthKey));
  const free = groupBy(
    recordsOf(docs).filter((doc) => months.has(doc.monthKey) && isPurchase(doc)),
    ({ monthKey }) => monthKey,
  );

  const found = new Map<ExpenseOccurrence, LedgerDocument>();
  const take = (isMeant: (payment: ExpenseOccurrence, doc: LedgerDocument) => boolean) => {
    for (const payment of payments) {
      const ofMonth = free.get(payment.monthKey) ?? [];
      const place = found.has(payment) ? -1 : ofMonth.findIndex((doc) => isMeant(payment, doc));
      if (place >= 0) found.set(payment, ofMonth.splice(place, 1)[0]!);
    }
  };
  // The surest first, so that no other payment takes their invoice.
  take((payment, { uuid }) => markOf(payment).invoiceUuid === uuid);
  const isCounted = (payment: ExpenseOccurrence) => markOf(payment).skipped !== true;
  take((payment, doc) => isCounted(payment) && isAlike(payment, doc) && isOf(payment, doc));
  take((payment, doc) => isCounted(payment) && isAlike(payment, doc));
  take(isAlike);

  return payments.flatMap((payment) => {
    const isLeftOut = !isCounted(payment);
    const invoice = found.get(payment) ?? null;
    const { invoiceUuid } = markOf(payment);
    if (!invoice && !(isLeftOut && invoiceUuid)) return [];
    const isOpen = isLeftOut ? !invoice : invoice?.uuid !== invoiceUuid;
    return [{ payment, invoice, isLeftOut, isOpen }];
  });
}

function isOf({ supplierRin }: ExpenseOccurrence, { counterpartyRin }: LedgerDocument): boolean {
  return digitsOf(counterpartyRin) === supplierRin;
}

/** Of the same amount, before or after taxes, and of nobody else. */
function isAlike(payment: ExpenseOccurrence, doc: LedgerDocument): boolean {
  const { netAmount, vatAmount, scheduleTax, totalAmount, counterpartyRin } = doc;
  const gross = numeric(netAmount) + numeric(vatAmount) + numeric(scheduleTax);
  const isSameAmount = [netAmount, gross, totalAmount].some((amount) => r2(amount) === payment.amount);
  return isSameAmount && (!payment.supplierRin || !digitsOf(counterpartyRin) || isOf(payment, doc));
}
