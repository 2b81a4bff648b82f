import { joinCalls, type Remote } from '../../shared/calls';
import { platform } from '../../shared/platform';
import { storedKeys } from '../../shared/storage';
import { readRecords } from '../../shared/view/read-records';
import type { BackupEngine } from '../engine';
import type { BackupEvents } from '../events';
import type { PageSide } from '../thread/page-side';

/** Starts the backup's thread, which works for as long as this page is open. */
export function startEngine(events: BackupEvents): Remote<BackupEngine> {
  const side: PageSide = {
    storageKeys: storedKeys,
    storageGet: (area, keys) =>
      Array.isArray(keys) ? readRecords(area, keys) : platform.storage[area].get(keys),
    storageSet: (area, records) => platform.storage[area].set(records),
    storageRemove: (area, keys) => platform.storage[area].remove(keys),
    sendMessage: (message) => platform.runtime.sendMessage(message),
    ...events,
  };
  return joinCalls<BackupEngine>(new Worker('backup-thread.js'), side);
}
