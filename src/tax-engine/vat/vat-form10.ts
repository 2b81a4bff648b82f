import { numeric, r2 } from '../cents';
import { vatBaseOf } from '../document-amounts';
import type { LedgerDocument } from '../ledger-document';
import { isMonthKey, quarterOfDate } from '../periods';
import { recordsOf, trimmed } from '../reading';

/** The VAT return (Form 10) of one month or quarter, in pounds. */
export interface VatForm10Result {
  monthKey: string;
  periodKey: string;
  validSalesCount: number;
  /** Of deductible purchases only. */
  validPurchCount: number;
  creditNotesCount: number;
  debitNotesCount: number;
  ignoredInvalidCount: number;
  salesNet: number;
  creditNotesNet: number;
  debitNotesNet: number;
  salesExports: number;
  salesExempt: number;
  outputVat: number;
  scheduleTax: number;
  purchDeductibleNet: number;
  purchCreditNotesNet: number;
  purchDebitNotesNet: number;
  inputVat: number;
  purchNonDeductible: number;
  /** Carried in from the period before. */
  prevCredit: number;
  netPayable: number;
  carryForwardCredit: number;
}

/** The sums stay unrounded until the end; each figure of the return is rounded once. */
export function computeVatForm10(
  docs: readonly LedgerDocument[],
  periodKey: string,
  carriedCredit?: number,
): VatForm10Result {
  const key = trimmed(periodKey);
  const inPeriod = recordsOf(docs).filter(periodTest(key));
  const valid = inPeriod.filter(({ status }) => status === 'valid');
  const sales = sumSales(valid.filter(({ direction }) => direction === 'sale'));
  const purchases = sumPurchases(valid.filter(({ direction }) => direction !== 'sale'));

  const credit = Math.max(numeric(carriedCredit), 0);
  const outputVat = r2(sales.vat);
  const inputVat = atLeastZero(purchases.deductibleVat);
  const balance = r2(outputVat + sales.scheduleTax - inputVat - credit);
  return {
    monthKey: key,
    periodKey: key,
    validSalesCount: sales.count,
    validPurchCount: purchases.deductibleCount,
    creditNotesCount: sales.creditNotesCount,
    debitNotesCount: sales.debitNotesCount,
    ignoredInvalidCount: inPeriod.length - valid.length,
    salesNet: r2(sales.net),
    creditNotesNet: r2(sales.creditNotesNet),
    debitNotesNet: r2(sales.debitNotesNet),
    salesExports: atLeastZero(sales.exports),
    salesExempt: atLeastZero(sales.exempt),
    outputVat,
    scheduleTax: r2(sales.scheduleTax),
    purchDeductibleNet: atLeastZero(purchases.deductibleNet),
    purchCreditNotesNet: r2(purchases.creditNotesNet),
    purchDebitNotesNet: r2(purchases.debitNotesNet),
    inputVat,
    purchNonDeductible: atLeastZero(purchases.nonDeductible),
    prevCredit: r2(credit),
    netPayable: Math.max(balance, 0),
    carryForwardCredit: Math.max(-balance, 0),
  };
}

/** Whether a document belongs to a period; a key that is neither a month nor a quarter lets all pass. */
function periodTest(key: string): (doc: LedgerDocument) => boolean {
  if (isMonthKey(key)) return (doc) => doc.monthKey === key;
  if (/^\d{4}-Q[1-4]$/.test(key)) return (doc) => (doc.quarterKey || quarterOfDate(doc.dateIssued)) === key;
  return () => true;
}

function atLeastZero(sum: number): number {
  return Math.max(r2(sum), 0);
}

function sumSales(sales: readonly LedgerDocument[]) {
  const sums = {
    count: 0,
    net: 0,
    vat: 0,
    scheduleTax: 0,
    exports: 0,
    exempt: 0,
    creditNotesCount: 0,
    creditNotesNet: 0,
    debitNotesCount: 0,
    debitNotesNet: 0,
  };
  for (const doc of sales) {
    const net = vatBaseOf(doc);
    const vat = numeric(doc.vatAmount);
    const scheduleTax = numeric(doc.scheduleTax);
    const sign = doc.kind === 'credit' ? -1 : 1;
    if (doc.kind === 'credit') {
      sums.creditNotesCount += 1;
      sums.creditNotesNet += net;
    } else if (doc.kind === 'debit') {
      sums.debitNotesCount += 1;
      sums.debitNotesNet += net;
    } else sums.count += 1;
    sums.net += sign * net;
    sums.vat += sign * vat;
    sums.scheduleTax += sign * scheduleTax;
    if (doc.isExport) sums.exports += sign * net;
    else if (vat === 0 && scheduleTax === 0 && !doc.needsHydrate) sums.exempt += sign * net;
  }
  return sums;
}

function sumPurchases(purchases: readonly LedgerDocument[]) {
  const sums = {
    deductibleCount: 0,
    deductibleNet: 0,
    deductibleVat: 0,
    nonDeductible: 0,
    creditNotesNet: 0,
    debitNotesNet: 0,
  };
  for (const doc of purchases) {
    const net = vatBaseOf(doc);
    const sign = doc.kind === 'credit' ? -1 : 1;
    if (doc.kind === 'credit') sums.creditNotesNet += net;
    else if (doc.kind === 'debit') sums.debitNotesNet += net;
    else if (doc.vatDeductible) sums.deductibleCount += 1;

    if (doc.vatDeductible) {
      sums.deductibleNet += sign * net;
      sums.deductibleVat += sign * numeric(doc.vatAmount);
    } else sums.nonDeductible += sign * (numeric(doc.totalAmount) || net);
  }
  return sums;
}
