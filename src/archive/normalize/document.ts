import { cut } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { quarterOfDate } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import { type Amounts, ledgerAmounts, readAmounts } from './amounts';
import { monthKeyOf, normalizeIsoDate } from './dates';
import { classifyDocKindInfo } from './kind';
import { type LineSums, readLines } from './lines';
import { firstIn, piastres, textIn } from './lookup';
import {
  COMPANY_ID,
  directionOf,
  foreignBuyer,
  partyAddress,
  partyId,
  partyName,
  receiverTypeOf,
} from './parties';
import { type PortalAnswer, portalAnswer } from './portal-answer';
import { extractExplicitStatus, type Status } from './status';

/**
 * The ledger's record of one document, from a row of a list or from a full answer (`fromRaw`). The owner's
 * tax number tells a sale from a purchase, and where it doesn't, the direction that was asked for.
 */
export function normalizeDocument(
  given: unknown,
  taxRin: unknown,
  directionHint?: string,
  window?: { fromIso: string },
  { fromRaw = false } = {},
): LedgerDocument {
  const parts = portalAnswer(given);
  const { answer, summary, embedded, root } = parts;
  const owner = digitsOf(taxRin);
  const issuerId = partyId(parts, 'issuer');
  const receiverId = partyId(parts, 'receiver');
  const direction = directionOf(parts, { owner, issuerId, receiverId }, directionHint);
  const isSale = direction === 'sale';
  const { kind, isExportType, hasExplicitKind } = classifyDocKindInfo(parts);
  const { status, hasExplicit } = extractExplicitStatus([summary, root, answer]);
  const lines = readLines(parts);
  const amounts = readAmounts(parts, lines);
  const dateIssued = issueDate(parts, window);
  const receiverAddr = partyAddress(parts, 'receiver');
  const uuid = textIn(
    firstIn(
      [summary, 'uuid', 'documentUuid', 'documentUUID', 'id'],
      [root, 'uuid', 'documentUuid', 'documentUUID'],
      [answer, 'uuid', 'documentUuid', 'documentUUID'],
    ),
  );
  const receiverType = receiverTypeOf(parts, receiverId);

  return {
    uuid,
    internalId: textIn(
      firstIn(
        [summary, 'internalId', 'internalID', 'invoiceNumber'],
        [embedded, 'internalID', 'internalId'],
        [answer, 'internalId', 'internalID'],
      ),
    ),
    direction,
    kind,
    hasExplicitKind,
    ...periodsOf(dateIssued),
    counterpartyRin: isSale ? receiverId : issuerId,
    counterpartyName: partyName(parts, isSale ? 'receiver' : 'issuer'),
    issuerAddr: partyAddress(parts, 'issuer'),
    receiverAddr,
    missingAddress: isSale && status === 'valid' && !receiverAddr,
    receiverType,
    ...(isSale && receiverType === 'F' && foreignBuyer(parts)),
    status,
    hasExplicitStatus: hasExplicit,
    ...statusDetails(parts, status),
    ...ledgerAmounts(amounts),
    ...foreignAmounts(lines, amounts),
    vatDeductible:
      !isSale &&
      status === 'valid' &&
      amounts.vat > 0 &&
      !amounts.isUnclear &&
      COMPANY_ID.test(issuerId) &&
      (!owner || receiverId === owner),
    taxSubTypes: [...lines.subTypes].sort(compareText),
    isMixed: lines.vatRates.size > 1,
    isExport: isExportType || lines.subTypes.has('V001') || (receiverType === 'F' && amounts.vat === 0),
    lines: lines.lines,
    ...completeness({
      amounts,
      lines,
      status,
      fromRaw,
      hasDocument: Object.keys(embedded).length > 0,
      uuid,
      dateIssued,
    }),
    source: 'eta_portal',
  };
}

export function periodsOf(dateIssued: string) {
  return {
    dateIssued,
    monthKey: monthKeyOf(dateIssued),
    quarterKey: quarterOfDate(dateIssued),
    year: dateIssued.slice(0, 4),
  };
}

function issueDate({ summary, embedded, answer }: PortalAnswer, window?: { fromIso: string }): string {
  const told = firstIn(
    [
      summary,
      ...['dateTimeIssued', 'issueDate', 'issuedDate', 'dateIssued', 'dateTimeReceived', 'dateTimeRecevied'],
      ...['submissionDate', 'dateTimeSubmitted', 'creationDate'],
    ],
    [embedded, 'dateTimeIssued', 'issueDate'],
    [answer, 'dateTimeIssued', 'issueDate', 'dateTimeReceived', 'dateTimeRecevied', 'submissionDate'],
  );
  return normalizeIsoDate(told ?? window?.fromIso);
}

/** In pounds it says what it comes to; the other currency is the one that its parties agreed on. */
function foreignAmounts({ currencies }: LineSums, { total }: Amounts) {
  const [[currency, fxRate] = ['EGP', 0], ...others] = currencies;
  if (currency === 'EGP' || !(fxRate > 0) || others.length) return {};
  return { currency, fxRate, foreignTotalAmount: piastres(total / fxRate) };
}

/** Why the document has its status, and what one of the two parties has asked for. */
function statusDetails({ summary, root, answer }: PortalAnswer, status: Status) {
  const reasons = ['documentStatusReason', 'statusReason'];
  const date = (name: string) => normalizeIsoDate(firstIn([summary, name], [root, name], [answer, name]));
  const cancelRequestDate = date('cancelRequestDate');
  const rejectRequestDate = date('rejectRequestDate');
  const asksToCancel = cancelRequestDate && !date('declineCancelRequestDate');
  const asksToReject = rejectRequestDate && !date('declineRejectRequestDate');
  const pendingAction = asksToCancel ? 'cancel_requested' : asksToReject ? 'reject_requested' : '';
  const reason = firstIn(
    [summary, ...reasons, 'cancelRequestReason', 'rejectRequestReason'],
    [root, ...reasons],
    [answer, ...reasons],
  );
  return {
    statusReason: cut(textIn(reason), 240),
    pendingAction: status === 'valid' ? pendingAction : '',
    cancelRequestDate,
    rejectRequestDate,
  } as const;
}

/** Whether the answer tells the whole document, or it still has to be asked for. */
function completeness(given: {
  amounts: Amounts;
  lines: LineSums;
  status: Status;
  fromRaw: boolean;
  hasDocument: boolean;
  uuid: string;
  dateIssued: string;
}) {
  const { amounts, lines, status, fromRaw, hasDocument, uuid, dateIssued } = given;
  const { total, net, hasNet, hasTaxes, hasHeader, isUnclear } = amounts;
  const rawConfirmedZero = fromRaw && hasHeader && total === 0 && net === 0;
  const isDetailed = fromRaw || hasDocument || lines.lines.length > 0;
  // A total alone leaves open how much of it is tax.
  const isKnown = (total > 0 || net > 0) && (hasNet || hasTaxes);
  const isUsable = isKnown || rawConfirmedZero || status !== 'valid';
  const hydrated = isUsable && (isDetailed || (hasNet && hasTaxes));
  const lacksAmounts = status === 'valid' && (!(total > 0) || isUnclear || (!hasNet && !hasTaxes));
  const needsHydrate = uuid !== '' && !hydrated && (!dateIssued || lacksAmounts);
  return { rawConfirmedZero, hydrated, needsHydrate };
}
