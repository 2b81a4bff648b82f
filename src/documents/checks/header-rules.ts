import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { PERSON_ID_THRESHOLD } from '../buyer';
import { SCALE, type Scaled, toScaledOrNull } from '../money';
import { NOTE_TYPES } from '../note';
import type { ProblemCode } from '../problem-codes';
import { isBlank, type Rule } from './rule';

const NAMES_PERSONS = BigInt(PERSON_ID_THRESHOLD) * SCALE;

/** What the rules ask of a document's header, read once. */
export interface Header {
  isExport: boolean;
  isNote: boolean;
  deliveryDate: unknown;
  receiver: { type: string; country: string; id: string };
  total: Scaled | null;
  ownNames: readonly string[];
  references: readonly string[];
}

export function headerOf(document: Fields): Header {
  const kind = asText(document.documentType);
  const receiver = fieldsOf(document.receiver);
  return {
    isExport: ['ei', 'ec', 'ed'].includes(kind),
    isNote: NOTE_TYPES.includes(kind),
    deliveryDate: document.serviceDeliveryDate,
    receiver: {
      type: asText(receiver.type),
      country: asText(fieldsOf(receiver.address).country).toUpperCase(),
      id: asText(receiver.id).trim(),
    },
    total: toScaledOrNull(document.totalAmount),
    ownNames: [document.internalID, document.uuid].map(asText),
    references: listOf(document.references).map(asText).filter(Boolean),
  };
}

function needsReceiverId({ receiver, total }: Header): boolean {
  if (receiver.type === 'P') return total !== null && total >= NAMES_PERSONS;
  return receiver.type === 'F' || receiver.type === 'B';
}

export const HEADER_RULES: readonly Rule<Header, ProblemCode>[] = [
  ['EXPORT_RECEIVER_NOT_F', ({ isExport, receiver }) => isExport && receiver.type !== 'F'],
  ['EXPORT_RECEIVER_COUNTRY_EG', ({ isExport, receiver }) => isExport && receiver.country === 'EG'],
  ['SERVICE_DELIVERY_DATE_MISSING', ({ isExport, deliveryDate }) => isExport && isBlank(deliveryDate)],
  [
    'RECEIVER_ID_REQUIRED',
    (header) => !header.isExport && header.receiver.id === '' && needsReceiverId(header),
  ],
  ['REFERENCE_REQUIRED', ({ isNote, references }) => isNote && references.length === 0],
  [
    'REFERENCE_INVALID',
    ({ isNote, references, ownNames }) =>
      isNote && references.some((reference) => ownNames.includes(reference)),
  ],
];

export const HEADER_WARNINGS: readonly Rule<Header>[] = [
  [
    'BUYER_PERSON_WITHOUT_ID',
    ({ receiver, total }) =>
      receiver.type === 'P' && receiver.id === '' && total !== null && total < NAMES_PERSONS,
  ],
];
