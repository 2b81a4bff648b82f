import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { normalizeIsoDate } from './dates';
import { periodsOf } from './document';
import { firstNum, parseNum, piastres, textIn } from './lookup';
import { normStatus } from './status';

/** The ledger's record of one e-receipt of a list. */
export function normalizeReceipt(given: unknown): LedgerDocument {
  const row = fieldsOf(given);
  const buyer = fieldsOf(row.buyer);
  const buyerId = digitsOf(row.buyerId || buyer.id);
  const type = textIn(row.typeName || row.receiptType).toLowerCase();
  const isReturn = type === 'r' || type.includes('return') || type.includes('مرتجع');
  const total = firstNum([row.totalAmount, row.total]) || 0;
  const net = parseNum(row.netAmount || row.totalSales) || total;
  const taxes = firstNum([row.totalTaxes, row.totalVat]);
  const netAmount = piastres(net);
  return {
    uuid: textIn(row.uuid),
    internalId: textIn(row.receiptNumber),
    direction: textIn(row.direction).toLowerCase() === 'received' ? 'purchase' : 'sale',
    kind: isReturn ? 'credit' : 'receipt',
    ...periodsOf(normalizeIsoDate(row.dateTimeIssued || row.issueDate || row.dateTimeReceived)),
    counterpartyRin: buyerId,
    counterpartyName: textIn(row.buyerName || buyer.name || 'عميل نقدي (إيصال)'),
    receiverType: buyerId.length === 9 ? 'B' : 'P',
    status: normStatus(row.status || row.receiptStatus || 'Valid'),
    totalSales: netAmount,
    totalDiscount: 0,
    netAmount,
    vatAmount: piastres(Number.isNaN(taxes) ? Math.max(0, total - net) : taxes),
    scheduleTax: 0,
    whtAmount: 0,
    whtRate: 0,
    totalAmount: piastres(total),
    vatDeductible: false,
    hydrated: true,
    needsHydrate: false,
    source: 'eta_receipt',
  };
}
