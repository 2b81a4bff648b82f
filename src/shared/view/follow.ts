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
    if (changed.length) callback(Object.fromEntries(changed) as Stored<K>);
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
  readTogether(keys).then(
    (stored) => {
      // What changed while the answer was on its way is newer than the answer.
      records = { ...stored, ...records };
      read = true;
      paint(records);
    },
    () => announce(UNEXPECTED_ERROR, 'bad'),
  );
}

const wanted = new Set<StorageKey>();
let reading: Promise<Stored<StorageKey>> | null = null;

/** The views of a page install in one turn; their first reads go out as one. */
function readTogether<K extends StorageKey>(keys: readonly K[]): Promise<Stored<K>> {
  for (const key of keys) wanted.add(key);
  reading ??= Promise.resolve().then(() => {
    const all = [...wanted];
    wanted.clear();
    reading = null;
    return storageGet(localArea(), all);
  });
  return reading as Promise<Stored<K>>;
}
