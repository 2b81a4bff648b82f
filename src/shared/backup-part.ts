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
  /** Brings them back in place of what is here (`replace`), or beside it. */
  putBack(records: Fields, replace: boolean): Promise<void>;
}

/** Settings and other records that come back whole. */
export function wholeRecords(
  covered: readonly string[],
  marks: Pick<BackupPart, 'isIncidental' | 'essence'> = {},
): BackupPart {
  return {
    covers: (key) => covered.includes(key),
    ...marks,
    async putBack(records) {
      for (const [key, value] of Object.entries(records)) await changeAt(key, () => value);
    },
  };
}

/** Maps that only grow: what is here already stays as it is. */
export function growingMaps(
  covered: readonly string[],
  marks: Pick<BackupPart, 'isIncidental'> = {},
): BackupPart {
  return {
    covers: (key) => covered.includes(key),
    ...marks,
    async putBack(records) {
      for (const [key, value] of Object.entries(records))
        await changeAt(key, (stored) => Object.assign({}, value, stored));
    },
  };
}
