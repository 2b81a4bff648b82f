import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { ledgerAmounts, readAmounts } from './amounts';
import { normalizeIsoDate } from './dates';
import { periodsOf } from './document';
import { readLines } from './lines';
import { textIn } from './lookup';
import { portalAnswer } from './portal-answer';
import { normStatus } from './status';

/** The ledger's record of one e-receipt of a list, which may name no more than what it comes to. */
export function normalizeReceipt(given: unknown): LedgerDocument {
  const row = fieldsOf(given);
  const buyer = fieldsOf(row.buyer);
  const buyerId = digitsOf(row.buyerId || buyer.id);
  const type = textIn(row.typeName || row.receiptType).toLowerCase();
  // Each trade has types of its own, such as SC and RC for restaurants.
  const isReturn = /^r[a-z]{0,2}$/.test(type) || type.includes('return') || type.includes('مرتجع');
  const uuid = textIn(row.uuid);
  const toldStatus = row.status || row.receiptStatus;
  const status = normStatus(toldStatus || 'Valid');
  const amounts = amountsOf(row);
  const hydrated = !(amounts.total > 0) || (isTold(amounts) && !amounts.isUnclear);
  return {
    uuid,
    internalId: textIn(row.receiptNumber),
    direction: textIn(row.direction).toLowerCase() === 'received' ? 'purchase' : 'sale',
    kind: isReturn ? 'credit' : 'receipt',
    hasExplicitKind: type !== '',
    ...periodsOf(normalizeIsoDate(row.dateTimeIssued || row.issueDate || row.dateTimeReceived)),
    counterpartyRin: buyerId,
    counterpartyName: textIn(row.buyerName || buyer.name || 'عميل نقدي (إيصال)'),
    receiverType: buyerId.length === 9 ? 'B' : 'P',
    status,
    hasExplicitStatus: Boolean(toldStatus),
    ...ledgerAmounts(amounts),
    vatDeductible: false,
    hydrated,
    needsHydrate: !hydrated && uuid !== '' && status === 'valid',
    source: 'eta_receipt',
  };
}

/** The receipt with the amounts that its details name; one whose details name neither net nor taxes stays as it is. */
export function withReceiptDetails(receipt: LedgerDocument, details: object): LedgerDocument {
  const amounts = amountsOf({ totalAmount: receipt.totalAmount, ...details });
  return isTold(amounts)
    ? { ...receipt, ...ledgerAmounts(amounts), hydrated: true, needsHydrate: false }
    : receipt;
}

function amountsOf(answer: object) {
  const parts = portalAnswer(answer);
  return readAmounts(parts, readLines(parts));
}

const isTold = ({ hasNet, hasTaxes }: ReturnType<typeof readAmounts>) => hasNet || hasTaxes;
