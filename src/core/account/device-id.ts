import { randomHex } from '../../shared/bytes';
import { chain } from '../../shared/chain';
import { localArea, storageSet, storedRecord } from '../../shared/storage';

const KEY_DEVICE_ID = 'quorvalen_device_id';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_DEVICE_ID]: string;
  }
}

const inTurn = chain();
let known: string | null = null;

/** This installation's id, made once; rejects only when a new one cannot be stored. */
export async function getDeviceId(): Promise<string> {
  known ??= await inTurn(storedOrNew);
  return known;
}

async function storedOrNew(): Promise<string> {
  const stored = await storedRecord(KEY_DEVICE_ID);
  if (typeof stored === 'string' && /^[0-9a-f]{32}$/.test(stored)) return stored;
  const created = randomHex(16);
  await storageSet(localArea(), { [KEY_DEVICE_ID]: created });
  return created;
}
