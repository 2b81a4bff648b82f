import { countryAbroad } from '../../documents/buyer';
import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { Direction } from '../../tax-engine/ledger-document';
import { formatAddr } from './address';
import { firstIn, textIn } from './lookup';
import { type PortalAnswer, portalAnswer } from './portal-answer';

type Party = 'issuer' | 'receiver';

/** The registration number of a company; people have longer ones. */
export const COMPANY_ID = /^\d{9}$/;

const ID_FIELDS = (party: string) => [
  `${party}Id`,
  `${party}TaxId`,
  `${party}Rin`,
  `${party}RegistrationNumber`,
];

export function partyId(parts: PortalAnswer, party: Party): string {
  return digitsOf(writtenId(parts, party));
}

function writtenId(parts: PortalAnswer, party: Party): unknown {
  const { summary, answer } = parts;
  return firstIn(
    [summary, ...ID_FIELDS(party)],
    [parts[party], 'id', 'rin', 'taxId'],
    [answer, `${party}Id`, `${party}TaxId`],
  );
}

/** What names a buyer abroad beside his digits. */
export function foreignBuyer(parts: PortalAnswer) {
  const { address } = fieldsOf(parts.receiver);
  return {
    foreignId: textIn(writtenId(parts, 'receiver')),
    receiverCountry: countryAbroad({ type: 'F', address: fieldsOf(address) }),
  };
}

/** Who of the two the owner is tells more than what was asked for. */
export function directionOf(
  { summary, answer }: PortalAnswer,
  { owner, issuerId, receiverId }: { owner: string; issuerId: string; receiverId: string },
  given: string | undefined,
): Direction {
  if (owner && issuerId !== receiverId) {
    if (issuerId === owner) return 'sale';
    if (receiverId === owner) return 'purchase';
  }
  const hint = textIn(given || firstIn([summary, 'direction'], [answer, 'direction'])).toLowerCase();
  return hint === 'received' || hint === 'purchase' ? 'purchase' : 'sale';
}

export function partyName(parts: PortalAnswer, party: Party): string {
  const { summary, answer } = parts;
  const others = party === 'receiver' ? ['recipientName'] : [];
  const name = firstIn(
    [summary, `${party}Name`, ...others, `${party}NamePrimaryLang`, `${party}NameSecondaryLang`],
    [parts[party], 'name'],
    [answer, `${party}Name`, ...others],
  );
  return textIn(name);
}

/** What a document that this company has sold calls it; empty for any other. */
export function sellerNameIn(given: unknown, taxRin: string): string {
  const parts = portalAnswer(given);
  return partyId(parts, 'issuer') === taxRin ? partyName(parts, 'issuer') : '';
}

export function partyAddress(parts: PortalAnswer, party: Party): string {
  const names = [`${party}Address`, `${party}Addr`];
  return formatAddr(parts[party], firstIn([parts.summary, ...names], [parts.answer, ...names]));
}

/** A business, a person or a foreign buyer ("B", "P", "F"). */
export function receiverTypeOf({ summary, embedded, answer }: PortalAnswer, receiverId: string): string {
  const told =
    summary.receiverType ||
    firstIn([summary.receiver, 'type'], [embedded.receiver, 'type']) ||
    answer.receiverType;
  return textIn(told || (COMPANY_ID.test(receiverId) ? 'B' : 'P')).toUpperCase();
}
