import { platform, type StorageArea } from './platform';

/**
 * Every stored record by its key. Each area adds its own in the file that writes the record:
 * `declare module './storage' { interface StoredRecords { quorvalen_x: X } }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface StoredRecords {}

export type StorageKey = keyof StoredRecords & string;
export type Stored<K extends StorageKey> = { [P in K]?: StoredRecords[P] };

/** Resolves a record that holds only the keys that are stored. */
export async function storageGet<K extends StorageKey>(
  area: StorageArea,
  keys: readonly K[],
): Promise<Stored<K>> {
  return (await area.get([...keys])) as Stored<K>;
}

/** Resolves once written; rejects with the browser's own text when the write failed. */
export async function storageSet(area: StorageArea, records: Partial<StoredRecords>): Promise<void> {
  try {
    await area.set(records);
  } catch (failure) {
    throw new Error((failure instanceof Error && failure.message) || 'STORAGE_SET_FAILED');
  }
}

/** Never rejects: a record that could not be removed is met again by whoever reads it. */
export async function storageRemove(area: StorageArea, keys: readonly StorageKey[]): Promise<void> {
  try {
    await area.remove([...keys]);
  } catch {
    // told above
  }
}

/** One record of the local area; undefined when it is not stored. */
export async function storedRecord<K extends StorageKey>(key: K): Promise<StoredRecords[K] | undefined> {
  return (await storageGet(localArea(), [key]))[key];
}

export function localArea(): StorageArea {
  return platform.storage.local;
}

/** Lives in memory until the browser closes; null where the platform has none. */
export function sessionArea(): StorageArea | null {
  return platform.storage.session ?? null;
}
