import { platform } from '../platform';
import type { StorageKey, Stored } from '../storage';
import { readRecords } from './read-records';
import { announce, UNEXPECTED_ERROR } from './status-line';

/** Ends what was started. */
export type End = () => void;

/** Calls back with the records that changed, whoever changed them; a removed one is undefined. */
export function onLocalChange<K extends StorageKey>(
  keys: readonly K[],
  callback: (changed: Stored<K>) => void,
): End {
  return onChangeWhere(
    (key) => (keys as readonly string[]).includes(key),
    (changed) => callback(changed as Stored<K>),
  );
}

/** As `onLocalChange`, for records whose keys are known only by a rule, such as those of one company. */
export function onChangeWhere(
  concerns: (key: string) => boolean,
  callback: (changed: Record<string, unknown>) => void,
): End {
  const listener = (changes: Record<string, chrome.storage.StorageChange>, area: string) => {
    if (area !== 'local') return;
    const changed = Object.keys(changes).filter(concerns);
    if (changed.length) callback(Object.fromEntries(changed.map((key) => [key, changes[key]?.newValue])));
  };
  platform.storage.onChanged.addListener(listener);
  return () => platform.storage.onChanged.removeListener(listener);
}

/** Paints from stored records: once they are read, then after every change of one of them. */
export function follow<K extends StorageKey>(keys: readonly K[], paint: (records: Stored<K>) => void): End {
  let records: Stored<K> = {};
  let read = false;
  let ended = false;
  const stop = onLocalChange(keys, (changed) => {
    records = { ...records, ...changed };
    if (read) paint(records);
  });
  readRecords('local', keys).then(
    (stored) => {
      if (ended) return;
      // What changed while the answer was on its way is newer than the answer.
      records = { ...(stored as Stored<K>), ...records };
      read = true;
      paint(records);
    },
    () => announce(UNEXPECTED_ERROR, 'bad'),
  );
  return () => {
    ended = true;
    stop();
  };
}
