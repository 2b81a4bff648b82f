import { type Fields, fieldsOf, listOf } from '../shared/records';
import { localArea, storedKeys } from '../shared/storage';
import { r2 } from '../tax-engine/cents';
import { trimmed } from '../tax-engine/reading';
import { BOOKS } from './records';

/** What may stand in the books twice, since its owner has entered it on two devices. */
export interface Alike {
  name: string;
  amount: number;
  count: number;
}

/** Recurring expenses of one category and amount, and assets of one name and cost, by company. */
export async function alikeInBooks(): Promise<Map<string, Alike>> {
  const keys = (await storedKeys()).filter((key) => signOf(key, {}) !== undefined);
  const found = new Map<string, Alike>();
  for (const [key, entries] of Object.entries(await localArea().get(keys)))
    for (const entry of listOf(entries).map(fieldsOf)) {
      const sign = signOf(key, entry);
      if (!sign) continue;
      const id = JSON.stringify([key, sign]);
      const { name, description, amount, cost } = entry;
      const count = (found.get(id)?.count ?? 0) + 1;
      found.set(id, { name: trimmed(name || description), amount: r2(amount ?? cost), count });
    }
  return found;
}

/** Null for what is none of them, undefined where a record holds nothing of the kind. */
function signOf(key: string, { frequency = 'once', category, amount, name, cost }: Fields) {
  if (key.startsWith(BOOKS.assets)) return [trimmed(name).toLowerCase(), r2(cost)];
  if (key.startsWith(BOOKS.expenses)) return frequency === 'once' ? null : [trimmed(category), r2(amount)];
  return undefined;
}

/** Those of which there are more than before. */
export function doubledSince(before: ReadonlyMap<string, Alike>, now: ReadonlyMap<string, Alike>): Alike[] {
  return [...now].flatMap(([id, alike]) =>
    alike.count > Math.max(before.get(id)?.count ?? 0, 1) ? [alike] : [],
  );
}
