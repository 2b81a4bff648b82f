/** The invoices of one connection out of these, by its system's ids; `start` is what theirs begin with here. */
export function ownAmong(ids: readonly string[], start: string): ReadonlyMap<number, string> {
  const own = ids
    .filter((id) => id.startsWith(start))
    .map((id) => [Number(id.slice(start.length)), id] as const);
  return new Map(own.filter(([given]) => given > 0));
}
