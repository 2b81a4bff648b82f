/*
 * Completes a `LedgerDocument` from the few fields a test names, deriving the periods from the
 * issue date and the total from the amounts. The given fields are spread last, so they also win
 * over derived values.
 */
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { quarterOfDate } from '../../src/tax-engine/periods';

/** A valid sales invoice of the portal's archive, with the given fields and what follows from them. */
export function ledgerDocument(fields: Partial<LedgerDocument>): LedgerDocument {
  // With 1000 net, 140 VAT and 10 withheld, the total is 1130.
  const { dateIssued = '2025-03-10', netAmount = 0, vatAmount = 0, scheduleTax = 0, whtAmount = 0 } = fields;
  return {
    uuid: '',
    internalId: '',
    source: 'eta_portal',
    direction: 'sale',
    kind: 'invoice',
    status: 'valid',
    dateIssued,
    monthKey: dateIssued.slice(0, 7),
    quarterKey: quarterOfDate(dateIssued),
    year: dateIssued.slice(0, 4),
    counterpartyName: '',
    counterpartyRin: '',
    receiverType: 'B',
    totalSales: netAmount,
    totalDiscount: 0,
    netAmount,
    vatAmount,
    scheduleTax,
    whtAmount,
    totalAmount: Math.round((netAmount + vatAmount + scheduleTax - whtAmount) * 100) / 100,
    whtRate: 0,
    vatDeductible: false,
    hydrated: true,
    ...fields,
  };
}
