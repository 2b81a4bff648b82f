/** One of the extension's indexed databases. A store without parameters takes its keys beside its values. */
export interface Database {
  name: string;
  version: number;
  stores: Record<string, IDBObjectStoreParameters>;
  /** Brings what an earlier version stored into the present form; the task is part of the upgrade. */
  upgrade?(stores: Stores, earlier: IDBDatabase): void;
}

export type Stores = (name: string) => IDBObjectStore;

/**
 * Runs one transaction over all stores of the database; resolves the task's result once everything
 * is on the disk. The task may wait for requests of the transaction (`requested`), but for nothing
 * else: the browser ends a transaction that has no request under way. A task that fails undoes all.
 */
export async function inDatabase<T>(
  database: Database,
  mode: 'readonly' | 'readwrite',
  task: (stores: Stores) => T | Promise<T>,
): Promise<T> {
  const open = await opened(database);
  try {
    const names = Object.keys(database.stores);
    const transaction = open.transaction(names, mode, { durability: 'strict' });
    const written = completed(transaction);
    // A failure of the task is told below; the aborted transaction's own would only hide it.
    written.catch(() => undefined);
    try {
      const result = await task((name) => transaction.objectStore(name));
      await written;
      return result;
    } catch (failure) {
      if (!transaction.error) abort(transaction);
      throw failure;
    }
  } finally {
    open.close();
  }
}

export function requested<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

function opened({ name, version, stores, upgrade }: Database): Promise<IDBDatabase> {
  if (!globalThis.indexedDB) throw new Error('INDEXEDDB_UNAVAILABLE');
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = ({ oldVersion }) => {
    for (const [store, parameters] of Object.entries(stores))
      if (!request.result.objectStoreNames.contains(store))
        request.result.createObjectStore(store, parameters);
    if (oldVersion > 0) upgrade?.((store) => request.transaction!.objectStore(store), request.result);
  };
  return requested(request).catch((cause) => {
    throw new Error('INDEXEDDB_OPEN_FAILED', { cause });
  });
}

function completed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('IDB_ABORTED'));
  });
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // it had ended already
  }
}
