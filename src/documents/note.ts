import { fieldsOf } from '../shared/records';
import { asText } from '../shared/text';

/** By the authority's letters. */
export const NOTE_NAMES: Readonly<Record<string, string>> = {
  c: 'إشعار دائن',
  ec: 'إشعار دائن',
  d: 'إشعار مدين',
  ed: 'إشعار مدين',
};
export const NOTE_TYPES: readonly string[] = Object.keys(NOTE_NAMES);

/** What the owner calls it; empty for a sale. */
export function noteName(document: unknown): string {
  const type = asText(fieldsOf(document).documentType).toLowerCase();
  return NOTE_TYPES.includes(type) ? NOTE_NAMES[type]! : '';
}

/** Whether a document changes or takes back an earlier sale; a receipt names its kind in a form of its own. */
export function isNote(document: unknown): boolean {
  const { documentType } = fieldsOf(document);
  const isReturn = asText(fieldsOf(documentType).receiptType).toLowerCase().startsWith('r');
  return isReturn || NOTE_TYPES.includes(asText(documentType).toLowerCase());
}
