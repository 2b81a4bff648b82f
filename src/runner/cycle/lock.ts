import { randomHex } from '../../shared/bytes';
import { isRecent } from '../../shared/recent';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { KEY_RUN_LOCK, RUN_LOCK_TTL_MS } from '../../submissions/records';

/** Names this start of the worker. */
const runInstance = randomHex(8);

/** False while a run of another start of the worker may still be under way. */
export async function acquireLock(): Promise<boolean> {
  const lock = await storedRecord(KEY_RUN_LOCK);
  const isFree = !lock || lock.owner === runInstance || !isRecent(lock.at, RUN_LOCK_TTL_MS);
  if (isFree) await touchLock();
  return isFree;
}

export function touchLock(): Promise<void> {
  return storageSet(localArea(), { [KEY_RUN_LOCK]: { owner: runInstance, at: Date.now() } });
}

export function releaseLock(): Promise<void> {
  return storageRemove(localArea(), [KEY_RUN_LOCK]);
}
