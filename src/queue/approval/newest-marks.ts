const KEEP_IDS = 3000;

/** Sets the mark of each id; of too many the ones set last are kept. */
export function withMarks<Mark>(
  marks: Record<string, Mark> | undefined,
  ids: readonly string[],
  mark: Mark,
): Record<string, Mark> {
  const all = new Map(Object.entries(marks ?? {}));
  for (const id of ids) {
    // A new mark goes to the end.
    all.delete(id);
    all.set(id, mark);
  }
  return Object.fromEntries([...all].slice(-KEEP_IDS));
}
