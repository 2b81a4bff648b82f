import { contentHashOf } from './content-hash';
import { fieldsOf } from './records';
import { asText } from './text';

/**
 * Hashes of what this device (`here`) and that of a snapshot (`there`) have had. Whatever one of them has unchanged, while
 * the other has had it and has it no more, is the earlier state.
 */
export interface KnownEntries {
  here: ReadonlySet<string>;
  there: ReadonlySet<string>;
}

/** Every snapshot takes them along, so they are no longer than it takes to tell entries apart. */
export const HASH_LENGTH = 12;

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
      const hash = (await contentHashOf([key, name, value])).slice(0, HASH_LENGTH);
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
    return known.there.has(hash) && other !== hash && !(other && known.here.has(other));
  };
  return [
    recordOf(
      own.filter((entry) => !isEarlier(entry)),
      here,
    ),
    recordOf(
      others.filter(({ hash }) => !known.here.has(hash)),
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
