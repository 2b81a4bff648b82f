import { platform, type StorageArea } from './platform';

/**
 * Every stored record by its key. Each area adds its own beside the record's key:
 * `declare module '../shared/storage' { interface StoredRecords { quorvalen_x: X } }`.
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

/** What could not be stored is not lost yet: whoever asked for it still has it. */
export class NotStored extends Error {}

/** Resolves once written; rejects with the browser's own text when the write failed. */
export async function storageSet(area: StorageArea, records: Partial<StoredRecords>): Promise<void> {
  try {
    await area.set(records);
  } catch (failure) {
    throw new NotStored((failure instanceof Error && failure.message) || 'STORAGE_SET_FAILED');
  }
}

/** Never rejects: a record that could not be removed is met again by whoever reads it. */
export async function storageRemove(area: StorageArea, keys: readonly StorageKey[]): Promise<void> {
  try {
    await area.remove([...keys]);
  } catch {
    // As said above.
  }
}

/** One record of the local area; undefined when it is not stored. */
export async function storedRecord<K extends StorageKey>(key: K): Promise<StoredRecords[K] | undefined> {
  return (await storageGet(localArea(), [key]))[key];
}

/** Every key of the local area, without reading what stands under it where the browser can tell. */
export async function storedKeys(): Promise<string[]> {
  const area = localArea();
  return area.getKeys ? area.getKeys() : Object.keys(await area.get(null));
}

export function localArea(): StorageArea {
  return platform.storage.local;
}

/** Lives in memory until the browser closes; null where the platform has none. */
export function sessionArea(): StorageArea | null {
  return platform.storage.session ?? null;
}

/**
 * Read-modify-write of a record that pages and worker both write: the browser's locks hold everywhere in
 * the extension. `change` gives the new record, or undefined to leave the stored one as it is. Within it,
 * the same record must not be changed again: that would wait for itself. Rejects when the write failed.
 */
export function changeRecord<K extends StorageKey>(
  key: K,
  change: Change<StoredRecords[K]>,
): Promise<StoredRecords[K] | undefined> {
  return changeAt(key, change);
}

export type Change<R> = (stored: R | undefined) => R | undefined | Promise<R | undefined>;

/** The same for a record whose key is put together elsewhere. */
export async function changeAt<R>(key: string, change: Change<R>): Promise<R | undefined> {
  const records = await changeLocked<Record<string, R>>([key], async ({ [key]: stored }) => {
    const changed = await change(stored);
    return changed === undefined ? {} : { [key]: changed };
  });
  return records[key];
}

/**
 * The same for records that belong together: nobody else changes one of them meanwhile, and one write
 * stores all that `change` gives. What it leaves out stays as it is. Resolves the records as they then are.
 */
export function changeRecords<K extends StorageKey | CompanyKey>(
  keys: readonly K[],
  change: (stored: RecordsAt<K>) => RecordsAt<K> | Promise<RecordsAt<K>>,
): Promise<RecordsAt<K>> {
  return changeLocked(keys, change);
}

type RecordsAt<K> = {
  [P in K & string]?: P extends StorageKey
    ? StoredRecords[P]
    : { [C in CompanyPrefix]: P extends CompanyKey<C> ? CompanyRecords[C] : never }[CompanyPrefix];
};

function changeLocked<R extends object>(
  keys: readonly string[],
  change: (stored: Partial<R>) => Partial<R> | Promise<Partial<R>>,
): Promise<Partial<R>> {
  // Everybody takes the locks in the same order, so that no two wait for each other.
  const ordered = [...new Set(keys)].sort((a, b) => (a < b ? -1 : 1));
  const lockFrom = (index: number): Promise<Partial<R>> =>
    index < ordered.length
      ? navigator.locks.request(`quorvalen-record:${ordered[index]}`, () => lockFrom(index + 1))
      : changeNow();
  const changeNow = async () => {
    const records: Record<string, unknown> = await localArea().get(ordered);
    const stored = records as Partial<R>;
    const changed = await change(stored);
    if (Object.keys(changed).length > 0) await storageSet(localArea(), changed);
    return { ...stored, ...changed };
  };
  return lockFrom(0);
}

/**
 * Records that each company has one of, by what their keys begin with; the company's tax number follows.
 * Areas add theirs as they do to `StoredRecords`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface CompanyRecords {}

export type CompanyPrefix = keyof CompanyRecords & string;

/** The key of one company's record, as `companyRecord` names it. */
export type CompanyKey<P extends CompanyPrefix = CompanyPrefix> = `${P}${string}`;

/** One company's record of a kind. */
export function companyRecord<P extends CompanyPrefix>(prefix: P, taxNumber: string) {
  type R = CompanyRecords[P];
  const key: CompanyKey<P> = `${prefix}${taxNumber}`;
  return {
    /** Also for `changeRecords`. */
    key,
    read: async () => ((await localArea().get(key)) as Record<string, R | undefined>)[key],
    /** As `changeRecord`. */
    change: (change: Change<R>) => changeAt(key, change),
  };
}
