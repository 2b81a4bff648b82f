import { listOf } from '../../shared/records';
import { asText } from '../../shared/text';

/** A reference to another record comes as its id and its name, or as the id alone. */
export function idIn(reference: unknown): unknown {
  return Array.isArray(reference) ? reference[0] : reference;
}

export function nameIn(reference: unknown): string {
  return asText(listOf(reference)[1]);
}
