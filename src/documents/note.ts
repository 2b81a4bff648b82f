import { fieldsOf } from '../shared/records';
import { asText } from '../shared/text';

export const NOTE_TYPES: readonly string[] = ['c', 'd', 'ec', 'ed'];

/** Whether a document changes or takes back an earlier sale; a receipt names its kind in a form of its own. */
export function isNote(document: unknown): boolean {
  const { documentType } = fieldsOf(document);
  const isReturn = asText(fieldsOf(documentType).receiptType).toLowerCase().startsWith('r');
  return isReturn || NOTE_TYPES.includes(asText(documentType).toLowerCase());
}
