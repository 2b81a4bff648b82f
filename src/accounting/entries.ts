import { asText } from '../shared/text';
import { recordsOf } from '../tax-engine/reading';

/**
 * The entries of a stored list, each with an id of its own. Older ones have none: they get the number that they
 * stand at, by which the returns know them already, and keep it when others are added before them.
 */
export function entriesOf<T extends { id?: string }>(stored: readonly T[] | undefined): T[] {
  const entries = recordsOf(stored);
  const given = new Set(entries.map(idOf));
  const used = new Set<string>();
  return entries.map((entry, index) => {
    const own = idOf(entry);
    let id = own || String(index);
    while (used.has(id) || (!own && given.has(id))) id += '-';
    used.add(id);
    return entry.id === id ? entry : { ...entry, id };
  });
}

/** The list without one entry. */
export function without<T extends { id?: string }>(stored: readonly T[] | undefined, id: string): T[] {
  return entriesOf(stored).filter((entry) => entry.id !== id);
}

/**
 * By what entries are known again in another copy of their list: by their ids, else by what they hold. Two of a day may
 * hold the same, and each stands for one of the other list.
 */
export function namesIn<T extends { id?: unknown }>(
  entries: readonly T[],
  contentOf: (entry: T) => string,
): string[] {
  const alike = new Map<string, number>();
  return entries.map((entry) => {
    const id = idOf(entry);
    if (id) return id;
    const content = contentOf(entry);
    const count = (alike.get(content) ?? 0) + 1;
    alike.set(content, count);
    return count === 1 ? content : `${content} ${count}`;
  });
}

function idOf({ id }: { id?: unknown }): string {
  return asText(id).trim();
}
