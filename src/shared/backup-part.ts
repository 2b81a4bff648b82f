import { hashesIn, type KnownEntries, withoutEarlier } from './known-entries';
import type { Fields } from './records';
import { changeAt } from './storage';

/**
 * What an area hands to the encrypted backup. The backup joins these parts and runs them; how a record
 * comes back, and what a restore may not roll back, its owner alone knows.
 *
 * A restore that was cut off runs anew, so putting the same records back twice must come to the same.
 */
export interface BackupPart {
  /** Whether a record is this part's, by its key. A snapshot names records by their keys, too. */
  covers(key: string): boolean;
  /** The system writes it by itself: it is no sign that the owner has data here, or changed any. */
  isIncidental?(key: string): boolean;
  /** Each company has its own; in a snapshot the plain names are those of the account that made it. */
  isOwn?: true;
  /** Many records of which none ever changes: they are read apart, and counted in place of compared. */
  lasting?: true;
  /** What tells one state of the owner's data from the next; without it, all that is stored. */
  essence?(stored: Fields): unknown;
  /** The records as a snapshot has them; without it, as they are stored. */
  take?(stored: Fields): Promise<Fields>;
  /** Hashes of what a snapshot has of them, by which the next one from the same device shows what is new in it. */
  hashes?(records: Fields): Promise<string[]>;
  /** Brings them back in place of what is here (`replace`), or beside it; `known` is what both have had of it. */
  putBack(records: Fields, replace: boolean, known?: KnownEntries): Promise<void>;
}

/**
 * What stands of a record of the snapshot (`given`) where its owner has gone on here since; `here` is undefined where he
 * has none, or goes back to the snapshot. Of single entries `given` has only what is news here, and `whole` all.
 */
export type Join<R> = (here: R | undefined, given: R, whole?: R) => R | Promise<R>;

/** What is here, if there is any. */
export const hereFirst = <R>(here: R | undefined, given: R): R => here ?? given;

/** The same for each entry of a map. */
export const entryByEntry = <R extends object>(here: R | undefined, given: R): R => ({ ...given, ...here });

/** Of what the system itself has read, the later reading, by the field with its time. */
export function latest<R extends object>(time: keyof R): Join<R> {
  const timeOf = (record: R) => Number(record[time]) || 0;
  return (here, given) => (here && timeOf(here) >= timeOf(given) ? here : given);
}

export interface JoinedMarks extends Pick<BackupPart, 'isIncidental' | 'essence'> {
  /** Also who goes back to a snapshot keeps what is here. */
  onlyGrows?: true;
  /** A list or map, each of whose entries is changed and removed by itself. */
  byEntry?: true;
}

/** One record, or with a name that ends in "_" that of each company. */
export function joinedRecord<R>(
  name: string,
  join: Join<R>,
  { onlyGrows, byEntry, ...marks }: JoinedMarks = {},
): BackupPart {
  return {
    covers: (key) => (name.endsWith('_') ? key.startsWith(name) : key === name),
    ...marks,
    ...(byEntry && {
      hashes: async (records) =>
        (await Promise.all(Object.entries(records).map((record) => hashesIn(...record)))).flat(),
    }),
    async putBack(records, replace, known) {
      for (const [key, record] of Object.entries(records))
        await changeAt<R>(key, async (stored) => {
          const given = record as R;
          if (stored === undefined || (replace && !onlyGrows)) return join(undefined, given);
          if (!byEntry || !known) return join(stored, given);
          return join(...(await withoutEarlier(key, stored, given, known)), given);
        });
    },
  };
}
