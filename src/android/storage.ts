import { type Fields, fieldsOf } from '../shared/records';
import type { AndroidBridge } from './bridge';
import { createEvent } from './event';

type Changes = Record<string, chrome.storage.StorageChange>;
type Keys = string | readonly string[] | Fields | null;

/** The extension's storage, kept by the app. What the app couldn't read or write fails, so that nobody builds on it. */
export function phoneStorage(bridge: AndroidBridge) {
  const onChanged = createEvent<[changes: Changes, area: string]>();
  const tell = (changes: Changes, area: string) => {
    if (Object.keys(changes).length > 0) setTimeout(() => onChanged.emit(changes, area));
  };

  const areaOf = (name: string) => {
    const textAt = (keys?: Keys) =>
      bridge.storageGet(name, keys == null ? null : JSON.stringify(keys)) || '{}';
    const read = (keys?: Keys): Fields => fieldsOf(JSON.parse(textAt(keys)));

    /** The app tells of what it writes itself, and the pages paint from what they are told. */
    const change = (keys: readonly string[], after: Fields, write: () => void) => {
      const before = read(keys);
      write();
      const changed = keys.filter((key) => JSON.stringify(before[key]) !== JSON.stringify(after[key]));
      tell(Object.fromEntries(changed.map((key) => [key, changeOf(before[key], after[key])])), name);
    };

    return {
      get: async (keys?: Keys) => read(keys),
      getKeys: async () => Object.keys(read()),
      async set(items: Fields) {
        const json = JSON.stringify(items);
        // A copy: whoever gave it may change his own.
        const stored = fieldsOf(JSON.parse(json));
        change(Object.keys(stored), stored, () => bridge.storageSet(name, json));
      },
      remove: async (keys: string | readonly string[]) =>
        change([keys].flat(), {}, () => bridge.storageRemove(name, JSON.stringify(keys))),
      clear: async () => change(Object.keys(read()), {}, () => bridge.storageClear(name)),
      getBytesInUse: async (keys?: Keys) => new TextEncoder().encode(textAt(keys)).length,
      setAccessLevel: async () => undefined,
    };
  };

  return {
    area: { local: areaOf('local'), sync: areaOf('sync'), session: areaOf('session') },
    onChanged,
    /** For the app, after a write of its own. */
    changedByApp(area: unknown, changes: unknown) {
      tell(fieldsOf(changes) as Changes, typeof area === 'string' && area ? area : 'local');
    },
  };
}

function changeOf(oldValue: unknown, newValue: unknown): chrome.storage.StorageChange {
  return { ...(oldValue !== undefined && { oldValue }), ...(newValue !== undefined && { newValue }) };
}
