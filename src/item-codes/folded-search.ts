import { foldLetters } from '../shared/arabic-letters';

/**
 * What a search box shows. The search itself compares letters as they are; where it finds nothing, all
 * entries are looked through once more, whichever way a letter was typed.
 */
export function searchTwice<Entry>(
  query: string,
  search: (query: string, limit?: number) => readonly Entry[],
  textOf: (entry: Entry) => string,
  limit = Number.MAX_SAFE_INTEGER,
): readonly Entry[] {
  const found = search(query, limit);
  const wanted = foldLetters(query.trim());
  if (found.length || !wanted) return found;
  return search('', Number.MAX_SAFE_INTEGER)
    .filter((entry) => foldLetters(textOf(entry)).includes(wanted))
    .slice(0, limit);
}
