import { groupBy } from '../shared/group-by';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { numeric } from './cents';
import type { LedgerDocument } from './ledger-document';
import { timeOr, utcDate } from './periods';
import { compareText, trimmed } from './reading';

/** The authority keeps this much of a document's number. */
const NUMBER_LENGTH = 25;
const DAY_MS = 24 * 60 * 60 * 1000;
/** The owner may write a document down on another day than it was made out. */
const FEW_DAYS = 3;
/** Further apart, even one number and party are no sign any more. */
const MANY_DAYS = 31;

/** What is stored of an own document's way to the portal, and of what its owner said. */
type Known = Pick<LedgerDocument, 'signingRequestedAt' | 'portalUuid' | 'otherUuids'>;

/**
 * Finds where in the list the portal's document stands that an own one is, too: the one that its owner named, that came
 * back from signing, or that agrees with what he wrote down. Of several the one that counts, and of those the latest.
 */
export function portalTwins(portalDocs: readonly LedgerDocument[]) {
  const places = groupBy([...portalDocs.keys()], (place) => numberKey(portalDocs[place]!));
  const rank = (place: number) => {
    const { status, dateIssued } = portalDocs[place]!;
    return (status === 'valid' ? '1' : '0') + asText(dateIssued);
  };
  return (own: LedgerDocument, { signingRequestedAt, portalUuid, otherUuids }: Known): number | undefined => {
    const named = portalUuid ? portalDocs.findIndex(({ uuid }) => uuid === portalUuid) : -1;
    if (named >= 0) return named;
    const sentAt = numeric(signingRequestedAt);
    const isSame = (portal: LedgerDocument) =>
      sentAt ? cameBack(own, portal, sentAt) : !otherUuids?.includes(portal.uuid) && isAlike(own, portal);
    return (places.get(numberKey(own)) ?? [])
      .filter((place) => isSame(portalDocs[place]!))
      .sort((a, b) => compareText(rank(b), rank(a)))[0];
  };
}

function numberKey({ direction, internalId }: LedgerDocument): string {
  return `${direction}|${trimmed(internalId).slice(0, NUMBER_LENGTH)}`;
}

/** An own document that counts, or did, beside one of the portal's that may be the same. */
export interface PossibleTwin {
  own: LedgerDocument;
  portal: LedgerDocument;
  /** The owner said that they are one, and only the portal's counts. */
  isOne: boolean;
  /** Both count, and he hasn't said that they are two. */
  isOpen: boolean;
}

/** The documents that the owner wrote down and that agree with one of the portal's only in part. */
export function possibleTwins(
  ledger: readonly LedgerDocument[],
  manualDocs: readonly LedgerDocument[],
): PossibleTwin[] {
  const written = manualDocs.filter(
    ({ isManual, signingRequestedAt }) => isManual && !numeric(signingRequestedAt),
  );
  if (!written.length) return [];
  const counted = ledger.filter(({ status }) => status === 'valid');
  const inLedger = new Set(counted.flatMap(({ isManual, uuid }) => (isManual ? uuid : [])));
  const portalDocs = counted.filter(({ isManual }) => !isManual);
  const byUuid = new Map(portalDocs.map((doc) => [doc.uuid, doc]));
  const byNumber = groupBy(portalDocs, numberKey);
  const ownNumbers = new Set(manualDocs.map(numberKey));
  // With the number of another own document it is that one.
  const byParty = groupBy(
    portalDocs.filter((doc) => !ownNumbers.has(numberKey(doc))),
    partyKey,
  );
  return written.flatMap((own): PossibleTwin[] => {
    const named = byUuid.get(own.portalUuid ?? '');
    if (named) return [{ own, portal: named, isOne: true, isOpen: false }];
    if (!inLedger.has(own.uuid)) return [];
    const alike = [
      ...(byNumber.get(numberKey(own)) ?? []).filter(
        (portal) => (isSameParty(own, portal) || isSameTotal(own, portal)) && isNear(own, portal, MANY_DAYS),
      ),
      ...(byParty.get(partyKey(own)) ?? []).filter(
        (portal) => isSameParty(own, portal) && isSameTotal(own, portal) && isNear(own, portal, FEW_DAYS),
      ),
    ].filter((portal) => isSameKind(own, portal) && isSameParty(own, portal) !== false);
    const open = alike.find(({ uuid }) => !own.otherUuids?.includes(uuid));
    const portal = open ?? alike[0];
    return portal ? [{ own, portal, isOne: false, isOpen: open !== undefined }] : [];
  });
}

function partyKey({ direction, counterpartyRin }: LedgerDocument): string {
  return `${direction}|${digitsOf(counterpartyRin)}`;
}

/** A number may have been used before, so only documents from the signing on are taken; the day before allows for zones. */
function cameBack(own: LedgerDocument, portal: LedgerDocument, sentAt: number): boolean {
  const earliest = utcDate(timeOr(new Date(sentAt - DAY_MS)));
  // The owner may have made an e-receipt of the invoice on its way there.
  const isKind = portal.kind === own.kind || (isSameKind(own, portal) && isSameTotal(own, portal));
  return isKind && asText(portal.dateIssued).slice(0, 10) >= earliest;
}

/** Of one number already. */
function isAlike(own: LedgerDocument, portal: LedgerDocument): boolean {
  return (
    isSameTotal(own, portal) &&
    isSameKind(own, portal) &&
    isSameParty(own, portal) !== false &&
    isNear(own, portal, FEW_DAYS)
  );
}

function isSameKind(one: LedgerDocument, other: LedgerDocument): boolean {
  const kindOf = ({ kind }: LedgerDocument) => (kind === 'receipt' ? 'invoice' : kind);
  return kindOf(one) === kindOf(other);
}

/** Each line's rounding may add a piastre. */
function isSameTotal(one: LedgerDocument, other: LedgerDocument): boolean {
  const total = numeric(one.totalAmount);
  return total > 0 && Math.abs(total - numeric(other.totalAmount)) < 0.05;
}

/** Undefined where one of them names no number. */
function isSameParty(one: LedgerDocument, other: LedgerDocument): boolean | undefined {
  const [rin, otherRin] = [digitsOf(one.counterpartyRin), digitsOf(other.counterpartyRin)];
  return rin && otherRin ? rin === otherRin : undefined;
}

function isNear(one: LedgerDocument, other: LedgerDocument, days: number): boolean {
  const dayOf = ({ dateIssued }: LedgerDocument) => Date.parse(asText(dateIssued).slice(0, 10));
  return Math.abs(dayOf(one) - dayOf(other)) <= days * DAY_MS;
}
