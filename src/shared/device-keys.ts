import { type Database, inDatabase, requested } from './database';

/**
 * A store of keys that cannot leave this device: the database holds the key objects themselves,
 * made not extractable, so nobody can read their bytes, this code included. Pages and the worker
 * share it.
 */
export interface DeviceKeys<Key> {
  get(id: string): Promise<Key | undefined>;
  put(id: string, key: Key): Promise<void>;
  /** The stored key, else the one that `make` gives; callers that come at once all get the same one. */
  ensure(id: string, make: () => Promise<Key>): Promise<Key>;
  del(id: string): Promise<void>;
}

/** The names of database and store stay as they are: another name would be an empty store. */
export function deviceKeys<Key>(name: string, store: string): DeviceKeys<Key> {
  const database: Database = { name, version: 1, stores: { [store]: {} } };
  const get = (id: string) =>
    inDatabase(database, 'readonly', (stores) => requested<Key | undefined>(stores(store).get(id)));
  return {
    get,
    async put(id, key) {
      await inDatabase(database, 'readwrite', (stores) => requested(stores(store).put(key, id)));
    },
    async ensure(id, make) {
      const stored = await get(id);
      if (stored) return stored;
      // Made before the transaction, which cannot wait for it; whoever comes first has its key stored.
      const fresh = await make();
      return inDatabase(database, 'readwrite', async (stores) => {
        const earlier = await requested<Key | undefined>(stores(store).get(id));
        if (!earlier) await requested(stores(store).add(fresh, id));
        return earlier ?? fresh;
      });
    },
    async del(id) {
      await inDatabase(database, 'readwrite', (stores) => requested(stores(store).delete(id)));
    },
  };
}
