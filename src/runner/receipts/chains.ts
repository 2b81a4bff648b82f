import { changeRecord, storedRecord } from '../../shared/storage';
import { KEY_SUBMITTED_HISTORY, loadSubmitted } from '../../submissions/submitted';

/** Where a point-of-sale device stands: each of its receipts names the one before it. */
export interface DeviceChain {
  nextNumber: number;
  /** Empty before the first. */
  previousUUID: string;
}

/** The upload that left last, and where the device stands if the portal took it. */
export interface SentUpload extends DeviceChain {
  /** Older versions didn't keep it. */
  content?: string;
}

export interface KnownChain extends DeviceChain {
  sent?: SentUpload;
}

export type StoredChain = KnownChain & { updatedAt: number };

/** By company and device serial. */
export const KEY_POS_CHAINS = 'quorvalen_pos_chains';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_POS_CHAINS]: Record<string, StoredChain>;
  }
}

export async function deviceChain(key: string): Promise<KnownChain> {
  const { nextNumber, previousUUID = '', sent }: Partial<StoredChain> = (await chains()).get(key) ?? {};
  return { nextNumber: nextNumber || 1, previousUUID, sent };
}

/**
 * Remembers where a batch leads, before it leaves. The device still stands where it did: the time stays, or after a
 * refusal an old chain would count as later than the one that a backup brings.
 */
export async function prepareChain(key: string, sent: SentUpload): Promise<void> {
  const start: StoredChain = { nextNumber: 1, previousUUID: '', updatedAt: 0 };
  await changeRecord(KEY_POS_CHAINS, (stored) => ({
    ...stored,
    [key]: { ...start, ...stored?.[key], sent },
  }));
}

/** What the upload was that carried these receipts, while its outcome isn't known. */
export async function sentContent(uuids: readonly string[]): Promise<string | undefined> {
  return (await openUpload(uuids))?.[1].sent?.content;
}

/** The portal took these receipts of the upload that carried them: their device stands behind the last one. */
export async function advanceChain(uuids: readonly string[]): Promise<void> {
  const [key, { sent }] = (await openUpload(uuids)) ?? ['', {} as Partial<StoredChain>];
  if (!sent) return;
  const { nextNumber, previousUUID, content = '' } = sent;
  const inOrder = uuids.toSorted((a, b) => content.indexOf(a) - content.indexOf(b));
  const last = uuids.includes(previousUUID) ? previousUUID : inOrder.at(-1)!;
  await store(key, { nextNumber, previousUUID: last });
}

async function openUpload(uuids: readonly string[]): Promise<[key: string, StoredChain] | undefined> {
  const header = (uuid: string) => `"uuid":"${uuid}"`;
  const carriesOne = ({ previousUUID, content = header(previousUUID) }: SentUpload) =>
    uuids.some((uuid) => content.includes(header(uuid)));
  return [...(await chains())].find(([, { sent }]) => sent && carriesOne(sent));
}

/** The portal has a receipt of the device that its chain doesn't know of: the next one names it. */
export async function continueBehind(key: string, previousUUID: string): Promise<void> {
  const { nextNumber, sent } = await deviceChain(key);
  await store(key, { nextNumber: sent?.nextNumber ?? nextNumber, previousUUID });
}

/**
 * Lets a device go on behind its last receipt that the portal hasn't found invalid. False where that is the one
 * which its chain names already.
 */
export async function leaveInvalid(key: string): Promise<boolean> {
  const records = (await loadSubmitted()).map(({ record }) => record);
  const sent = new Map(
    [...((await storedRecord(KEY_SUBMITTED_HISTORY)) ?? []), ...records].map((one) => [one.uuid, one]),
  );
  const { nextNumber, previousUUID } = await deviceChain(key);
  let last = previousUUID;
  for (let one = sent.get(last); one?.final === 'invalid' && one.previous !== undefined; one = sent.get(last))
    last = one.previous;
  if (last === previousUUID) return false;
  await store(key, { nextNumber, previousUUID: last });
  return true;
}

async function chains(): Promise<Map<string, StoredChain>> {
  return new Map(Object.entries((await storedRecord(KEY_POS_CHAINS)) ?? {}));
}

async function store(key: string, chain: KnownChain): Promise<void> {
  await changeRecord(KEY_POS_CHAINS, (stored) => ({ ...stored, [key]: { ...chain, updatedAt: Date.now() } }));
}
