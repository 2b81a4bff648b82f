import { localArea, storageSet, storedRecord } from '../../shared/storage';

/** Where a point-of-sale device stands: each of its receipts names the one before it. */
export interface DeviceChain {
  nextNumber: number;
  /** Empty before the first. */
  previousUUID: string;
}

/** By company and device serial. */
export const KEY_POS_CHAINS = 'quorvalen_pos_chains';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_POS_CHAINS]: Record<string, DeviceChain & { updatedAt: number }>;
  }
}

export async function deviceChain(key: string): Promise<DeviceChain> {
  const stored = new Map(Object.entries((await storedRecord(KEY_POS_CHAINS)) ?? {})).get(key);
  return { nextNumber: stored?.nextNumber || 1, previousUUID: stored?.previousUUID ?? '' };
}

export async function storeChain(key: string, { nextNumber, previousUUID }: DeviceChain): Promise<void> {
  const chains = (await storedRecord(KEY_POS_CHAINS)) ?? {};
  const chain = { nextNumber, previousUUID, updatedAt: Date.now() };
  await storageSet(localArea(), { [KEY_POS_CHAINS]: { ...chains, [key]: chain } });
}
