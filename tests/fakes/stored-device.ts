/*
 * Rebuilds a browser profile from its JSON form: the storage areas first, then each IndexedDB
 * database store by store. Stored values pass through a recursive step that turns marker objects
 * back into binary data, maps and crypto keys.
 */
import { IDBFactory } from 'fake-indexeddb';
import { vi } from 'vitest';
import { inDatabase, requested } from '../../src/shared/database';
import type { Fields } from '../../src/shared/records';
import { loseLocks } from './locks';
import type { FakePlatform } from './platform';

/** All that a browser profile keeps for the extension, as JSON. */
export interface StoredDevice {
  local: Fields;
  sync: Fields;
  databases: Record<string, { version: number; stores: Record<string, StoredRecords> }>;
}

interface StoredRecords {
  /** Null where the keys stand beside the values. */
  keyPath: string | null;
  /**
   * The key is handed to `put` only for stores without a key path; IndexedDB refuses an explicit
   * key where the value carries its own.
   */
  records: [IDBValidKey, unknown][];
}

/** Puts a device into the browser in memory; what JSON doesn't know stands there as `$key`, `$bytes` or `$map`. */
export async function layOut({ local, sync, databases }: StoredDevice, { storage }: FakePlatform) {
  loseLocks();
  vi.stubGlobal('indexedDB', new IDBFactory());
  // Cloned, so that later changes in storage don't reach the caller's device. Writing to the
  // records directly emits no change event.
  Object.assign(storage.local.records, structuredClone(local));
  Object.assign(storage.sync.records, structuredClone(sync));
  for (const [name, { version, stores }] of Object.entries(databases)) {
    // Everything is revived before the transaction opens: IndexedDB commits a transaction that has
    // no request pending, and waiting for a key import inside it would let that happen.
    const revived = await Promise.all(
      Object.entries(stores).map(async ([store, { records }]) => ({
        store,
        keys: records.map(([key]) => key),
        values: await Promise.all(records.map(([, value]) => revive(value))),
      })),
    );
    const parameters = Object.entries(stores).map(([store, { keyPath }]) => [store, { keyPath }]);
    await inDatabase({ name, version, stores: Object.fromEntries(parameters) }, 'readwrite', async (open) => {
      for (const { store, keys, values } of revived)
        for (const [index, value] of values.entries())
          await requested(open(store).put(value, stores[store]!.keyPath ? undefined : keys[index]));
    });
  }
}

async function revive(value: unknown): Promise<unknown> {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return Promise.all(value.map(revive));
  const { $bytes, $map, $key } = value as { $bytes?: string; $map?: [unknown, unknown][]; $key?: StoredKey };
  if ($bytes !== undefined) return new Uint8Array(Buffer.from($bytes, 'base64'));
  // The entries are revived first, since a map's keys and values may hold markers themselves.
  if ($map) return new Map((await revive($map)) as [unknown, unknown][]);
  // Nobody can read its bytes, as on the device.
  if ($key) return crypto.subtle.importKey('jwk', $key.jwk, $key.algorithm, false, $key.usages);
  const entries = Object.entries(value).map(async ([name, member]) => [name, await revive(member)]);
  return Object.fromEntries(await Promise.all(entries));
}

interface StoredKey {
  jwk: JsonWebKey;
  algorithm: EcKeyImportParams;
  usages: KeyUsage[];
}
