import { numeric, percentOf } from '../cents';
import type { ExpenseRecord } from '../expenses/expense-definition';
import { expandExpensesForRange } from '../expenses/expense-occurrences';
import type { LedgerDocument } from '../ledger-document';
import { monthsOfQuarter, quarterOfDate } from '../periods';
import { recordsOf, trimmed } from '../reading';
import { natureCodeOfRate } from './nature-codes';

interface Withholding {
  name: string;
  rin: string;
  date: string;
  natureCode: string;
  /** "1" a deduction, "2" returns that reverse one. */
  deductType: string;
  grossAmount: number;
  netAmount: number;
  rate: number;
  wht: number;
}

/** A withholding that the owner typed in. */
export interface WhtManualEntry extends Withholding {
  id: string;
  nationalId: string;
  fileNo: string;
  taxOffice: string;
  address: string;
  /** Holds the base in older records. */
  amount?: number;
}

/** A withholding of the quarter before the owner's corrections. */
export interface WhtCandidate extends Withholding {
  entryId: string;
  source: 'eta_invoice' | 'manual_invoice' | 'manual_expense' | 'manual_wht';
  nationalId?: string;
  fileNo?: string;
  taxOffice?: string;
  address?: string;
}

export function purchaseCandidates(docs: readonly LedgerDocument[], quarterKey: string): WhtCandidate[] {
  return recordsOf(docs).flatMap((doc, index): WhtCandidate[] => {
    const wht = numeric(doc.whtAmount);
    if (doc.status !== 'valid' || doc.direction !== 'purchase' || wht <= 0) return [];
    if ((doc.quarterKey || quarterOfDate(doc.dateIssued)) !== quarterKey) return [];
    const rate = numeric(doc.whtRate) || 1;
    return [
      {
        entryId: `inv:${doc.uuid || doc.internalId || index}`,
        source: doc.isManual ? 'manual_invoice' : 'eta_invoice',
        rin: doc.counterpartyRin,
        name: doc.counterpartyName || 'مورد',
        date: trimmed(doc.dateIssued).slice(0, 10),
        natureCode: doc.whtNatureCode || natureCodeOfRate(rate),
        deductType: doc.kind === 'credit' ? '2' : '1',
        grossAmount: numeric(doc.totalAmount) || numeric(doc.netAmount),
        netAmount: numeric(doc.netAmount),
        rate,
        wht,
        nationalId: doc.counterpartyNationalId ?? '',
        fileNo: doc.counterpartyFileNo ?? '',
        address: doc.issuerAddr ?? '',
      },
    ];
  });
}

export function expenseCandidates(expenses: readonly ExpenseRecord[], quarterKey: string): WhtCandidate[] {
  const [first, , last] = monthsOfQuarter(quarterKey);
  return expandExpensesForRange(expenses, first, last)
    .filter(({ whtRate, amount }) => whtRate > 0 && amount > 0)
    .map((occurrence) => ({
      entryId: `exp:${occurrence.occurrenceKey}`,
      source: 'manual_expense',
      rin: occurrence.supplierRin,
      name: occurrence.supplierName || 'مصروف',
      date: occurrence.date,
      natureCode: occurrence.whtNatureCode,
      deductType: '1',
      grossAmount: occurrence.amount,
      netAmount: occurrence.amount,
      rate: occurrence.whtRate,
      wht: occurrence.whtAmount,
    }));
}

export function typedCandidates(entries: readonly WhtManualEntry[], quarterKey: string): WhtCandidate[] {
  return recordsOf(entries).flatMap((entry, index): WhtCandidate[] => {
    if (quarterOfDate(trimmed(entry.date)) !== quarterKey) return [];
    const rate = numeric(entry.rate) || 1;
    const netAmount = numeric(entry.netAmount) || numeric(entry.amount);
    return [
      {
        entryId: `wht:${entry.id || index}`,
        source: 'manual_wht',
        rin: entry.rin,
        name: entry.name || 'مورد',
        date: trimmed(entry.date).slice(0, 10),
        natureCode: entry.natureCode || '2',
        deductType: entry.deductType || '1',
        grossAmount: numeric(entry.grossAmount) || netAmount,
        netAmount,
        rate,
        wht: numeric(entry.wht) || percentOf(netAmount, rate),
        nationalId: entry.nationalId,
        fileNo: entry.fileNo,
        taxOffice: entry.taxOffice,
        address: entry.address,
      },
    ];
  });
}
