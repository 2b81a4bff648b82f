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
/** Further apart, even one number is no sign any more. */
const MANY_DAYS = 31;
/** Each line's rounding may add a piastre. */
const ROUNDING = 0.05;
/** Shorter names stand in too many others. */
const SHORTEST_NAME = 3;

/** A document that the owner entered, and the portal's that it is, or may be. */
export interface PortalTwin {
  own: LedgerDocument;
  portal: LedgerDocument;
  /** All that it may be, `portal` first: a shop sells the same thing often, and isn't asked about each sale. */
  alike: readonly LedgerDocument[];
  /** Only the portal's counts. */
  isOne: boolean;
  /** Both count, and the owner hasn't said yet that they are two. */
  isOpen: boolean;
}

/**
 * Finds for the owner's documents those that the portal has, too. One is the same if he said so, if it came back from
 * signing, or if number, party, total and day agree; where only some of these do, he is asked.
 */
export function portalTwins(
  allOfPortal: readonly LedgerDocument[],
  ownDocs: readonly LedgerDocument[],
): PortalTwin[] {
  if (!ownDocs.length) return [];
  const portalDocs = withSomeMark(allOfPortal, ownDocs);
  const byUuid = new Map(portalDocs.map((doc) => [doc.uuid, doc]));
  const byNumber = groupBy(portalDocs, numberKey);
  const withNumberOf = (own: LedgerDocument) => (numberOf(own) && byNumber.get(numberKey(own))) || [];

  const found = new Map<LedgerDocument, PortalTwin>();
  for (const own of ownDocs) {
    const isSame = numeric(own.signingRequestedAt) ? cameBack : isAlike;
    const same = withNumberOf(own).filter((portal) => !isOther(own, portal) && isSame(own, portal));
    const portal = byUuid.get(own.portalUuid || '-') ?? same.sort(byWeight)[0];
    if (portal) found.set(own, { own, portal, alike: [portal], isOne: true, isOpen: false });
  }

  // A document of the portal stands for one own one at most, unless they share its number: equal sales are common.
  const taken = new Set([...found.values()].map(({ portal }) => portal));
  const counted = portalDocs.filter(({ status }) => status === 'valid');
  const saleKey = (direction: string, pounds: number, day: number) => `${direction}|${pounds}|${day}`;
  const bySale = groupBy(counted, (doc) => saleKey(doc.direction, Math.floor(grossOf(doc)), dayOf(doc)));
  const ask = (candidatesFor: (own: LedgerDocument) => readonly LedgerDocument[]) => {
    for (const own of ownDocs) {
      if (own.status !== 'valid' || isOnItsWay(own) || found.get(own)?.isOne || found.get(own)?.isOpen)
        continue;
      const candidates = candidatesFor(own)
        .filter((portal) => isSameKind(own, portal) && isSinceSigning(own, portal))
        .sort((a, b) => likeness(own, b) - likeness(own, a) || daysBetween(own, a) - daysBetween(own, b));
      const open = candidates.filter((portal) => !isOther(own, portal));
      const alike = open.length ? open : candidates;
      const [portal] = alike;
      if (!portal) continue;
      if (open.length) taken.add(portal);
      found.set(own, { own, portal, alike, isOne: false, isOpen: open.length > 0 });
    }
  };
  ask((own) =>
    withNumberOf(own).filter(
      (portal) =>
        portal.status === 'valid' &&
        (isSameTotal(own, portal) || isSameParty(own, portal)) &&
        daysBetween(own, portal) <= MANY_DAYS,
    ),
  );
  ask((own) =>
    poundsNear(grossOf(own))
      .flatMap((pounds) => daysNear(dayOf(own)).map((day) => saleKey(own.direction, pounds, day)))
      .flatMap((key) => bySale.get(key) ?? [])
      .filter(
        (portal) =>
          (!taken.has(portal) || isOther(own, portal)) &&
          isSameTotal(own, portal) &&
          isSameParty(own, portal) !== false,
      ),
  );
  return [...found.values()];
}

/** Of many thousands those few that any of the own documents can be. */
function withSomeMark(portalDocs: readonly LedgerDocument[], ownDocs: readonly LedgerDocument[]) {
  const numbers = new Set(ownDocs.map(numberOf));
  const totals = new Set(ownDocs.flatMap((own) => poundsNear(grossOf(own))));
  const uuids = new Set(ownDocs.map(({ portalUuid }) => portalUuid));
  return portalDocs.filter(
    (doc) => numbers.has(numberOf(doc)) || totals.has(Math.floor(grossOf(doc))) || uuids.has(doc.uuid),
  );
}

/** The whole pounds of all totals that differ by the rounding alone. */
function poundsNear(total: number): number[] {
  return [...new Set([-ROUNDING, ROUNDING].map((difference) => Math.floor(total + difference)))];
}

/** None for a document without a date. */
function daysNear(day: number): number[] {
  return Number.isNaN(day)
    ? []
    : Array.from({ length: 2 * FEW_DAYS + 1 }, (_, index) => day - FEW_DAYS + index);
}

/** Suppliers number alike, so the number alone may lead to another one's. */
function likeness(own: LedgerDocument, portal: LedgerDocument): number {
  return (isSameParty(own, portal) ? 2 : 0) + (isSameTotal(own, portal) ? 1 : 0);
}

/** The owner said that they are two. */
function isOther({ otherUuids = [] }: LedgerDocument, { uuid }: LedgerDocument): boolean {
  return otherUuids.includes(uuid);
}

/** Of several with one number the one that counts comes first, and of those the latest. */
function byWeight(a: LedgerDocument, b: LedgerDocument): number {
  const weight = ({ status, dateIssued }: LedgerDocument) =>
    (status === 'valid' ? '1' : '0') + asText(dateIssued);
  return compareText(weight(b), weight(a));
}

const numberOf = ({ internalId }: LedgerDocument) => trimmed(internalId).slice(0, NUMBER_LENGTH);
const numberKey = (doc: LedgerDocument) => `${doc.direction}|${numberOf(doc)}`;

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

/** Of one number already. */
function isAlike(own: LedgerDocument, portal: LedgerDocument): boolean {
  return (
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
