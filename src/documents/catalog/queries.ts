import { asText } from '../../shared/text';

/** A query or searched text as both are compared: Latin letters in lower case, Arabic as it is. */
export function searchText(...texts: unknown[]): string {
  return texts.map(asText).join(' ').trim().toLowerCase();
}

export function limitOr(limit: unknown, standard: number): number {
  return typeof limit === 'number' && limit > 0 ? limit : standard;
}
