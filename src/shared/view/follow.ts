import { platform } from '../platform';
import { localArea, type StorageKey, type Stored, storageGet } from '../storage';
import { announce, UNEXPECTED_ERROR } from './status-line';

/** Calls back with the records that changed, whoever changed them; a removed one is undefined. */
export function onLocalChange<K extends StorageKey>(
  keys: readonly K[],
  callback: (changed: Stored<K>) => void,
): void {
  platform.storage.onChanged.addListener((changes, area) => {
    if (area !== 'local') return;
    const changed = keys.filter((key) => key in changes).map((key) => [key, changes[key]?.newValue]);
    if (changed.length) callback(Object.fromEntries(changed));
  });
}

/** Paints from stored records: once they are read, then after every change of one of them. */
export function follow<K extends StorageKey>(keys: readonly K[], paint: (records: Stored<K>) => void): void {
  let records: Stored<K> = {};
  let read = false;
  onLocalChange(keys, (changed) => {
    records = { ...records, ...changed };
    if (read) paint(records);
  });
  storageGet(localArea(), keys).then(
    (stored) => {
      // What changed while the answer was on its way is newer than the answer.
      records = { ...stored, ...records };
      read = true;
      paint(records);
    },
    () => announce(UNEXPECTED_ERROR, 'bad'),
  );
}
