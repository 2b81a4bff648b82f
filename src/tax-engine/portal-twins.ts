import { foldLetters } from '../shared/arabic-letters';
import { groupBy } from '../shared/group-by';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { numeric } from './cents';
import type { LedgerDocument } from './ledger-document';
import { timeOr, utcDate } from './periods';
import { compareText, trimmed } from './reading';
import { LONGEST_REPAIR_MS } from './repaired-documents';

/** The authority keeps this much of a document's number. */
const NUMBER_LENGTH = 25;
const DAY_MS = 24 * 60 * 60 * 1000;
/** So near even a total is a sign. */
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
  /** The own one counts, and the owner is asked whether it is the portal's. */
  isOpen: boolean;
}

/**
 * Finds for the owner's documents those that the portal has, too. One is the same if he said so, if it came back from
 * signing, or if number, total, party and month agree; where less does, he is asked.
 */
export function portalTwins(allOfPortal: Documents, ownDocs: Documents): PortalTwin[] {
  if (!ownDocs.length) return [];
  const { byUuid, withNumberOf, alikeTo } = indexOf(withSomeMark(allOfPortal, ownDocs));
  const found = ownDocs.map((own) => {
    const first = (docs: Documents) => docs.filter((portal) => !isOther(own, portal)).sort(countedFirst)[0];
    const known =
      byUuid.get(own.portalUuid || '-') ?? first(withNumberOf(own).filter((portal) => cameBack(own, portal)));
    const alike = known ? [] : alikeTo(own);
    const one = known ?? first(alike.filter((portal) => isWrittenFrom(own, portal)));
    return { own, alike, one };
  });

  // Equal sales are common: each of the portal's is one own document at most, the likeliest pair first.
  const taken = new Set(found.map(({ one }) => one));
  const unclear = found
    .filter(({ own, one }) => !one && own.status === 'valid' && !isOnItsWay(own))
    .map(({ own, alike }) => {
      const free = (docs: Documents) => docs.filter((portal) => !taken.has(portal));
      const open = free(unanswered(own, alike));
      return { own, alike: open.length > 0 ? open : free(alike), isOpen: open.length > 0 };
    })
    .filter(({ alike }) => alike.length > 0)
    .sort((a, b) => likeness(b.own, b.alike[0]!) - likeness(a.own, a.alike[0]!));
  return [
    ...found.flatMap(({ own, one }) =>
      one ? [{ own, portal: one, alike: [one], isOne: true, isOpen: false }] : [],
    ),
    ...unclear.map(({ own, alike, isOpen }) => {
      const asked = isOpen && alike.find((portal) => !taken.has(portal));
      if (!asked) return { own, portal: alike[0]!, alike, isOne: false, isOpen: false };
      taken.add(asked);
      const others = alike.filter((portal) => portal !== asked);
      return { own, portal: asked, alike: [asked, ...others], isOne: false, isOpen: true };
    }),
  ];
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

function indexOf(portalDocs: Documents) {
  const byNumber = groupBy(portalDocs, numberKey);
  const byTotalOf = (docs: Documents) =>
    groupBy(docs, (doc) => totalKey(doc, Math.floor(grossOf(doc)), dayOf(doc)));
  const byTotal = byTotalOf(portalDocs);
  // A till has thousands of equal sales, and of those only the nearest tell anything.
  const ofNamed = byTotalOf(portalDocs.filter(idOf));
  const withNumberOf = (own: LedgerDocument) => (numberOf(own) && byNumber.get(numberKey(own))) || [];
  const withTotalOf = (own: LedgerDocument) =>
    daysNear(own).flatMap((day) => {
      const known = Math.abs(day - dayOf(own)) <= FEW_DAYS ? byTotal : ofNamed;
      return poundsNear(own).flatMap((pounds) => known.get(totalKey(own, pounds, day)) ?? []);
    });
  return {
    byUuid: new Map(portalDocs.map((doc) => [doc.uuid, doc])),
    withNumberOf,
    /** What a document may be, the likeliest first. */
    alikeTo: (own: LedgerDocument): Documents =>
      [...new Set([...withNumberOf(own), ...withTotalOf(own)])]
        .map((portal) => ({ portal, weight: mayBeOne(own, portal) ? likeness(own, portal) : 0 }))
        .filter(({ weight }) => weight > 0)
        .sort((a, b) => b.weight - a.weight)
        .map(({ portal }) => portal),
  };
}

/** The whole pounds of all totals that differ by the rounding alone. */
function poundsNear(own: LedgerDocument): number[] {
  return [...new Set([-ROUNDING, ROUNDING].map((difference) => Math.floor(grossOf(own) + difference)))];
}

/** What is written down late often bears the day of the writing. */
function daysNear(own: LedgerDocument): number[] {
  return Array.from({ length: 2 * MANY_DAYS + 1 }, (_, index) => dayOf(own) - MANY_DAYS + index);
}

/** Two signs agree, or all three however late; within a few days the total will do, unless the parties differ. */
function mayBeOne(own: LedgerDocument, portal: LedgerDocument): boolean {
  const days = daysBetween(own, portal);
  const signs = signsOf(own, portal);
  const isNear = days <= FEW_DAYS && isSameTotal(own, portal) && isSameParty(own, portal) !== false;
  const isLate = signs === 3 && days * DAY_MS <= LONGEST_REPAIR_MS;
  return (
    (isNear || (days <= MANY_DAYS && signs >= 2) || isLate) &&
    portal.uuid !== own.copiedUuid &&
    isSameKind(own, portal) &&
    isSinceSigning(own, portal) &&
    (portal.status === 'valid' || isWithdrawn(own, portal))
  );
}

/** Its own invoice counts no more. The tax on a sale is due although the authority refused its invoice. */
function isWithdrawn(own: LedgerDocument, portal: LedgerDocument): boolean {
  const isRefusedSale = portal.direction === 'sale' && portal.status === 'invalid';
  return isSameNumber(own, portal) && isSameTotal(own, portal) && !isRefusedSale;
}

/** How many of number, total and party agree. A buyer without a tax number is no sign. */
function signsOf(own: LedgerDocument, portal: LedgerDocument): number {
  const isParty = idOf(portal) !== '' && isSameParty(own, portal) === true;
  return [isSameNumber(own, portal), isSameTotal(own, portal), isParty].filter(Boolean).length;
}

/** Suppliers number alike, so the party says most; the form may have proposed the number, so the total says more. */
function likeness(own: LedgerDocument, portal: LedgerDocument): number {
  return (
    signsOf(own, portal) * 1000 +
    (isSameParty(own, portal) ? 400 : 0) +
    (isSameTotal(own, portal) ? 200 : 0) -
    daysBetween(own, portal)
  );
}

/** The owner said that they are two. */
function isOther({ otherUuids = [] }: LedgerDocument, { uuid }: LedgerDocument): boolean {
  return otherUuids.includes(uuid);
}

/** An older version marked so what a copy was made of, too. Only an answer leaves the portal's id empty. */
function isDenied(own: LedgerDocument, portal: LedgerDocument): boolean {
  return own.portalUuid !== undefined && isOther(own, portal);
}

/**
 * What he is yet to be asked about, of all that it may be, the likeliest first. What he said of a consumer's sale holds
 * for all like it, but for a likelier one; a company's own invoice may have come since. The form may have proposed the
 * number, so his answers about those that have it say nothing of the others.
 */
function unanswered(own: LedgerDocument, alike: Documents): Documents {
  const deniedOf = (isNumbered: boolean) =>
    alike.findIndex(
      (portal) => isDenied(own, portal) && !idOf(portal) && isSameNumber(own, portal) === isNumbered,
    );
  const [numbered, other] = [deniedOf(true), deniedOf(false)];
  return alike.filter((portal, place) => {
    if (isOther(own, portal)) return false;
    const denied = isSameNumber(own, portal) ? numbered : other;
    return denied < 0 || (place < denied && likeness(own, portal) > likeness(own, alike[denied]!));
  });
}

/** Of several with one number the one that counts comes first, and of those the earliest: numbers begin anew. */
function countedFirst(a: LedgerDocument, b: LedgerDocument): number {
  const weight = ({ status, dateIssued }: LedgerDocument) =>
    (status === 'valid' ? '0' : '1') + asText(dateIssued);
  return compareText(weight(a), weight(b));
}

const numberOf = ({ internalId, copiedAs = internalId }: LedgerDocument) =>
  trimmed(copiedAs).slice(0, NUMBER_LENGTH);
const numberKey = (doc: LedgerDocument) => `${doc.direction}|${numberOf(doc)}`;
const totalKey = ({ direction }: LedgerDocument, pounds: number, day: number) =>
  `${direction}|${pounds}|${day}`;
export const isSameNumber = (one: LedgerDocument, other: LedgerDocument) =>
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
  const sentAt = numeric(own.signingRequestedAt);
  // The owner may have made an e-receipt of the invoice on its way there.
  const isKind = portal.kind === own.kind || (isSameKind(own, portal) && isSameTotal(own, portal));
  const isOfNextSeries = dayOf(portal) * DAY_MS > sentAt + LONGEST_REPAIR_MS;
  return sentAt > 0 && isKind && isSinceSigning(own, portal) && !isOfNextSeries;
}

/** All three signs agree. Whatever would leave its month is asked about: that may have been filed. */
function isWrittenFrom(own: LedgerDocument, portal: LedgerDocument): boolean {
  return signsOf(own, portal) === 3 && own.monthKey === portal.monthKey;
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
