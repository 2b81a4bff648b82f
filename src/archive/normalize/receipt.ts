import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { ledgerAmounts, readAmounts } from './amounts';
import { normalizeIsoDate } from './dates';
import { periodsOf } from './document';
import { readLines } from './lines';
import { firstIn, textIn } from './lookup';
import { type PortalAnswer, portalAnswer } from './portal-answer';
import { normStatus } from './status';

/** The ledger's record of one e-receipt of a list, which may name no more than what it comes to. */
export function normalizeReceipt(given: unknown): LedgerDocument {
  const row = fieldsOf(given);
  const buyer = fieldsOf(row.buyer);
  const buyerId = digitsOf(row.buyerId || buyer.id);
  const type = textIn(row.typeName || row.receiptType);
  const uuid = textIn(row.uuid);
  const toldStatus = row.status || row.receiptStatus;
  const status = normStatus(toldStatus || 'Valid');
  const amounts = amountsOf(row);
  const hydrated = !(amounts.total > 0) || (isTold(amounts) && !amounts.isUnclear);
  return {
    uuid,
    internalId: textIn(row.receiptNumber),
    direction: textIn(row.direction).toLowerCase() === 'received' ? 'purchase' : 'sale',
    ...kindOf(type),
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
  if (!isTold(amounts)) return receipt;
  // A list may leave out that it is a return.
  const type = receipt.hasExplicitKind ? '' : typeIn(portalAnswer(details));
  return {
    ...receipt,
    ...(type && kindOf(type)),
    ...ledgerAmounts(amounts),
    ...{ hydrated: true, needsHydrate: false },
  };
}

/** Each trade has types of its own, such as SC and RC for restaurants. */
function kindOf(told: string): Pick<LedgerDocument, 'kind' | 'hasExplicitKind'> {
  const type = told.toLowerCase();
  const isReturn = /^r[a-z]{0,2}$/.test(type) || type.includes('return') || type.includes('مرتجع');
  return { kind: isReturn ? 'credit' : 'receipt', hasExplicitKind: type !== '' };
}

/** The receipt itself names its type within a record. */
function typeIn({ embedded, summary }: PortalAnswer): string {
  const names = ['receiptType', 'typeName'];
  const places = [embedded, summary].flatMap((place) => [fieldsOf(place.documentType), place]);
  return textIn(firstIn(...places.map((place) => [place, ...names] as const)));
}

function amountsOf(answer: object) {
  const parts = portalAnswer(answer);
  return readAmounts(parts, readLines(parts));
}

const isTold = ({ hasNet, hasTaxes }: ReturnType<typeof readAmounts>) => hasNet || hasTaxes;
