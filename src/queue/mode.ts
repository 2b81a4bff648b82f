import { localArea, storageSet, storedRecord } from '../shared/storage';
import { KEY_MODE, type QueueMode } from './records';

export async function getMode(): Promise<QueueMode> {
  return modeOf(await storedRecord(KEY_MODE));
}

export async function setMode(chosen: unknown): Promise<QueueMode> {
  const mode = modeOf(chosen);
  await storageSet(localArea(), { [KEY_MODE]: mode });
  return mode;
}

/** Whatever is no clear choice of the automatic mode leaves the approval with the owner. */
function modeOf(value: unknown): QueueMode {
  return value === 'auto' ? 'auto' : 'review';
}
