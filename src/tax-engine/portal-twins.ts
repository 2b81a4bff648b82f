import { foldLetters } from '../shared/arabic-letters';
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
/** Short of a month: the next rent is another one. */
const MANY_DAYS = 25;
/** Each line's rounding may add a piastre. */
const ROUNDING = 0.05;
/** Shorter names stand in too many others. */
const SHORTEST_NAME = 3;

type Documents = readonly LedgerDocument[];

/** A document that the owner entered, and the portal's that it is, or may be. */
export interface PortalTwin {
  own: LedgerDocument;
  portal: LedgerDocument;
  /** All that it may be, `portal` first: a shop sells the same thing often, and isn't asked about each sale. */
  alike: Documents;
  /** Only the portal's counts. */
  isOne: boolean;
  /** Both count, and the owner is asked whether they are two: about each of the portal's one question at a time. */
  isOpen: boolean;
}

/**
 * Finds for the owner's documents those that the portal has, too. One is the same if he said so, if it came back from
 * signing, or if a number that he typed, party, total and day agree; where only some of these do, he is asked.
 */
export function portalTwins(allOfPortal: Documents, ownDocs: Documents): PortalTwin[] {
  if (!ownDocs.length) return [];
  const portalDocs = withSomeMark(allOfPortal, ownDocs);
  const byUuid = new Map(portalDocs.map((doc) => [doc.uuid, doc]));
  const byNumber = groupBy(portalDocs, numberKey);
  const withNumberOf = (own: LedgerDocument) => (numberOf(own) && byNumber.get(numberKey(own))) || [];
  const counted = portalDocs.filter(({ status }) => status === 'valid');
  const byTotal = groupBy(counted, (doc) => totalKey(doc, Math.floor(grossOf(doc)), dayOf(doc)));
  const withTotalOf = (own: LedgerDocument) =>
    daysNear(own).flatMap((day) =>
      poundsNear(own).flatMap((pounds) => byTotal.get(totalKey(own, pounds, day)) ?? []),
    );

  const same = new Map<LedgerDocument, LedgerDocument>();
  for (const own of ownDocs) {
    const isSame = numeric(own.signingRequestedAt) ? cameBack : isWrittenFrom;
    const found = withNumberOf(own).filter((portal) => !isOther(own, portal) && isSame(own, portal));
    const portal = byUuid.get(own.portalUuid || '-') ?? found.sort(byWeight)[0];
    if (portal) same.set(own, portal);
  }

  // A document of the portal stands for one own one at most, unless they share its number: equal sales are common.
  const taken = new Set(same.values());
  const isFree = (own: LedgerDocument, portal: LedgerDocument) =>
    !taken.has(portal) || isSameNumber(own, portal) || isOther(own, portal);
  const asked = new Set<LedgerDocument>();
  return ownDocs.flatMap((own) => {
    const portal = same.get(own);
    if (portal) return { own, portal, alike: [portal], isOne: true, isOpen: false };
    if (own.status !== 'valid' || isOnItsWay(own)) return [];
    const found = new Set([...withNumberOf(own), ...withTotalOf(own)]);
    const alike = [...found].filter(
      (doc) => isFree(own, doc) && doc.uuid !== own.copiedUuid && mayBeOne(own, doc),
    );
    const open = alike.filter((doc) => !isOther(own, doc));
    // What he said of a sale holds for all like it. A supplier's invoice may have come since.
    const isSettled = own.direction === 'sale' ? open.length < alike.length : !open.length;
    const likeliest = likeliestFirst(own, isSettled ? alike : open, asked);
    const [nearest] = likeliest;
    if (!nearest) return [];
    const isOpen = !isSettled && !asked.has(nearest);
    if (isOpen) asked.add(nearest);
    return { own, portal: nearest, alike: likeliest, isOne: false, isOpen };
  });
}

/** Of many thousands those few that any of the own documents can be. */
function withSomeMark(portalDocs: Documents, ownDocs: Documents) {
  const numbers = new Set(ownDocs.map(numberOf));
  const totals = new Set(ownDocs.flatMap(poundsNear));
  const uuids = new Set(ownDocs.map(({ portalUuid }) => portalUuid));
  return portalDocs.filter(
    (doc) => numbers.has(numberOf(doc)) || totals.has(Math.floor(grossOf(doc))) || uuids.has(doc.uuid),
  );
}

/** The whole pounds of all totals that differ by the rounding alone. */
function poundsNear(own: LedgerDocument): number[] {
  return [...new Set([-ROUNDING, ROUNDING].map((difference) => Math.floor(grossOf(own) + difference)))];
}

/** A purchase is often written down weeks later, under the day of the writing. */
function daysNear(own: LedgerDocument): number[] {
  const before = own.direction === 'purchase' ? MANY_DAYS : FEW_DAYS;
  return Array.from({ length: before + 1 + FEW_DAYS }, (_, index) => dayOf(own) - before + index);
}

/**
 * Two of number, total and a party with a tax number agree; within a few days the total will do, unless the parties
 * differ.
 */
function mayBeOne(own: LedgerDocument, portal: LedgerDocument): boolean {
  const isTotal = isSameTotal(own, portal);
  const isParty = isSameParty(own, portal);
  const days = daysBetween(own, portal);
  const isNear = days <= FEW_DAYS && isTotal && isParty !== false;
  const agreeing = [isSameNumber(own, portal), isTotal, isParty && idOf(portal)].filter(Boolean).length;
  return (
    (isNear || (days <= MANY_DAYS && agreeing >= 2)) &&
    portal.status === 'valid' &&
    isSameKind(own, portal) &&
    isSinceSigning(own, portal)
  );
}

/** Suppliers number alike, so the party says most. Of equal sales each is asked about with another one. */
function likeliestFirst(
  own: LedgerDocument,
  alike: Documents,
  asked: ReadonlySet<LedgerDocument>,
): Documents {
  const likeness = (portal: LedgerDocument) =>
    (isSameParty(own, portal) ? 400 : 0) +
    (isSameNumber(own, portal) ? 200 : 0) +
    (isSameTotal(own, portal) ? 100 : 0) -
    (asked.has(portal) ? 50 : 0) -
    daysBetween(own, portal);
  return alike
    .map((portal) => ({ portal, weight: likeness(portal) }))
    .sort((a, b) => b.weight - a.weight)
    .map(({ portal }) => portal);
}

/** The owner said that they are two. */
function isOther({ otherUuids = [] }: LedgerDocument, { uuid }: LedgerDocument): boolean {
  return otherUuids.includes(uuid);
}

/** Of several with one number the one that counts comes first, and of those the earliest: numbers begin anew. */
function byWeight(a: LedgerDocument, b: LedgerDocument): number {
  const weight = ({ status, dateIssued }: LedgerDocument) =>
    (status === 'valid' ? '0' : '1') + asText(dateIssued);
  return compareText(weight(a), weight(b));
}

/** None where the form gave it: it goes on from the portal's, and so does whoever makes the next document there. */
const numberOf = ({ internalId, givenNumber, signingRequestedAt }: LedgerDocument) =>
  givenNumber === internalId && !signingRequestedAt ? '' : trimmed(internalId).slice(0, NUMBER_LENGTH);
const numberKey = (doc: LedgerDocument) => `${doc.direction}|${numberOf(doc)}`;
const totalKey = ({ direction }: LedgerDocument, pounds: number, day: number) =>
  `${direction}|${pounds}|${day}`;
const isSameNumber = (one: LedgerDocument, other: LedgerDocument) =>
  numberOf(one) !== '' && numberKey(one) === numberKey(other);

/** A number may have been used before, so only documents from the signing on are taken; the day before allows for zones. */
function isSinceSigning({ signingRequestedAt }: LedgerDocument, portal: LedgerDocument): boolean {
  const sentAt = numeric(signingRequestedAt);
  return !sentAt || asText(portal.dateIssued).slice(0, 10) >= utcDate(timeOr(new Date(sentAt - DAY_MS)));
}

/** It will come back under its own number, unless that was changed in the queue. */
function isOnItsWay({ signingRequestedAt }: LedgerDocument): boolean {
  return Date.now() - numeric(signingRequestedAt) < FEW_DAYS * DAY_MS;
}

function cameBack(own: LedgerDocument, portal: LedgerDocument): boolean {
  // The owner may have made an e-receipt of the invoice on its way there.
  const isKind = portal.kind === own.kind || (isSameKind(own, portal) && isSameTotal(own, portal));
  return isKind && isSinceSigning(own, portal);
}

/**
 * Of one number already. Earlier versions didn't note who gave it, so those documents are asked about, as is whatever
 * would leave its month: that may have been filed.
 */
function isWrittenFrom(own: LedgerDocument, portal: LedgerDocument): boolean {
  // The tax on a sale is due although the authority refused its invoice.
  const isRefusedSale = portal.direction === 'sale' && portal.status === 'invalid';
  return (
    own.givenNumber !== undefined &&
    own.monthKey === portal.monthKey &&
    !isRefusedSale &&
    isSameKind(own, portal) &&
    isSameTotal(own, portal) &&
    isSameParty(own, portal) === true &&
    daysBetween(own, portal) <= FEW_DAYS
  );
}

function isSameKind(one: LedgerDocument, other: LedgerDocument): boolean {
  const kindOf = ({ kind }: LedgerDocument) => (kind === 'receipt' ? 'invoice' : kind);
  return kindOf(one) === kindOf(other);
}

function isSameTotal(one: LedgerDocument, other: LedgerDocument): boolean {
  return grossOf(one) > 0 && Math.abs(grossOf(one) - grossOf(other)) < ROUNDING;
}

/** Who pays often withholds tax of which the invoice says nothing. */
function grossOf({ totalAmount, whtAmount }: LedgerDocument): number {
  return numeric(totalAmount) + numeric(whtAmount);
}

/** Consumers have no numbers. Undefined where only one of the two names his, and the names don't tell. */
function isSameParty(one: LedgerDocument, other: LedgerDocument): boolean | undefined {
  const [id, otherId] = [idOf(one), idOf(other)];
  if (id && otherId) return id === otherId;
  if (!id && !otherId) return true;
  const [short, long] = [nameOf(one), nameOf(other)].sort((a, b) => a.length - b.length) as [string, string];
  return (short.length >= SHORTEST_NAME && long.includes(short)) || undefined;
}

const idOf = ({ counterpartyRin, counterpartyNationalId }: LedgerDocument) =>
  digitsOf(counterpartyRin) || digitsOf(counterpartyNationalId);
const nameOf = ({ counterpartyName }: LedgerDocument) =>
  foldLetters(trimmed(counterpartyName)).replace(/^شركه\s+/, '');

const dayOf = ({ dateIssued }: LedgerDocument) => Date.parse(asText(dateIssued).slice(0, 10)) / DAY_MS;
const daysBetween = (one: LedgerDocument, other: LedgerDocument) => Math.abs(dayOf(one) - dayOf(other));
