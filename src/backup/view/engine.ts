import { joinCalls, type Remote } from '../../shared/calls';
import { platform } from '../../shared/platform';
import type { BackupEngine } from '../engine';
import type { BackupEvents } from '../events';
import type { PageSide } from '../thread/page-side';

/** Starts the backup's thread, which works for as long as this page is open. */
export function startEngine(events: BackupEvents): Remote<BackupEngine> {
  const side: PageSide = {
    storageKeys: async () => {
      const { local } = platform.storage;
      // Browsers before version 130 don't list the keys alone.
      return local.getKeys ? local.getKeys() : Object.keys(await local.get(null));
    },
    storageGet: (area, keys) => platform.storage[area].get(keys),
    storageSet: (area, records) => platform.storage[area].set(records),
    storageRemove: (area, keys) => platform.storage[area].remove(keys),
    sendMessage: (message) => platform.runtime.sendMessage(message),
    ...events,
  };
  return joinCalls<BackupEngine>(new Worker('backup-thread.js'), side);
}
