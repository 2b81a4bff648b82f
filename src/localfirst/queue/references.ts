import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { type LocalQueueItem, UNDER_WAY } from './records';

/**
 * The owner's systems name the invoice that a note takes back by its number, the portal by the id that it gave
 * it. Null while that invoice is still on its way there.
 */
export function withPortalReferences(
  document: LocalQueueItem['document'],
  items: readonly LocalQueueItem[],
): LocalQueueItem['document'] | null {
  const references = listOf(fieldsOf(document).references).map(asText);
  if (!document || references.length === 0) return document;
  const named = references.map((reference) => items.find(({ internal_id }) => internal_id === reference));
  if (named.some((item) => item && !item.uuid && UNDER_WAY.includes(item.status))) return null;
  return { ...document, references: references.map((reference, index) => named[index]?.uuid || reference) };
}
