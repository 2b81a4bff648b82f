import { idAtSource } from '../../localfirst/queue/item-identity';

/** A connection's own invoices out of these, by the ids that their system gives them. */
export function ownAmong(ids: readonly string[], keyStart: string): ReadonlyMap<number, string> {
  const own = ids
    .filter((id) => id.startsWith(keyStart))
    .map((id) => [Number(idAtSource(id.slice(keyStart.length))), id] as const);
  return new Map(own.filter(([number]) => number > 0));
}
