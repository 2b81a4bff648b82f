import { contentHashOf } from './content-hash';
import { fieldsOf } from './records';
import { asText } from './text';

/**
 * Hashes of what two devices had alike once. What one of them has unchanged since, the other may have changed or removed:
 * that is the later state.
 */
export type KnownEntries = ReadonlySet<string>;

interface Entry {
  name: string;
  value: unknown;
  hash: string;
}

/** The entries of a stored list or map. In a list they are known by their ids, those without one by what they hold. */
function entriesIn(key: string, record: unknown): Promise<Entry[]> {
  const named = Array.isArray(record)
    ? record.map((value): [string, unknown] => [asText(fieldsOf(value).id), value])
    : Object.entries(fieldsOf(record));
  return Promise.all(
    named.map(async ([name, value]) => {
      const hash = (await contentHashOf([key, name, value])).slice(0, 16);
      return { name: name || hash, value, hash };
    }),
  );
}

export async function hashesIn(key: string, record: unknown): Promise<string[]> {
  return (await entriesIn(key, record)).map(({ hash }) => hash);
}

/** What is here and what a snapshot gives, each without what has become something else on the other's device. */
export async function withoutEarlier<R>(
  key: string,
  here: R,
  given: R,
  known: KnownEntries,
): Promise<[here: R, given: R]> {
  const [own, others] = await Promise.all([entriesIn(key, here), entriesIn(key, given)]);
  const there = new Map(others.map(({ name, hash }) => [name, hash]));
  const isEarlier = ({ name, hash }: Entry) => {
    const other = there.get(name);
    return known.has(hash) && other !== hash && !(other && known.has(other));
  };
  return [
    recordOf(
      own.filter((entry) => !isEarlier(entry)),
      here,
    ),
    recordOf(
      others.filter(({ hash }) => !known.has(hash)),
      given,
    ),
  ];
}

function recordOf<R>(entries: readonly Entry[], like: R): R {
  const record = Array.isArray(like)
    ? entries.map(({ value }) => value)
    : Object.fromEntries(entries.map(({ name, value }) => [name, value]));
  return record as R;
}
