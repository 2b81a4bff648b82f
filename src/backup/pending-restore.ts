import { KEY_Q_OUTDATED } from '../queue/records';
import { deviceKeys } from '../shared/device-keys';
import { localArea, storageSet } from '../shared/storage';
import { readSnapshot } from './envelope/decrypt';
import type { VaultSnapshot } from './envelope/snapshot';
import { isBackupAwaited, noteRestored } from './locked-backup';
import { knownWith, noteTaken, ownOrigins } from './origins';
import { partOf } from './parts';
import type { BackupPayload } from './payload';
import { applyRestoredPayload, type PutBack } from './put-back';
import type { Origin } from './unlock';

/** A restore that has begun to write: the snapshot, still encrypted, with the key of its data. */
interface PendingRestore {
  envelope: VaultSnapshot;
  dataKey: CryptoKey;
  replaceMode: boolean;
  /** This device had nothing of the owner's. */
  isFirst?: boolean;
  origin: Origin;
  /** It was not cut off: this device didn't take all of it. */
  hasFailed?: true;
}

const ID = 'restore';
const pending = deviceKeys<PendingRestore>('quorvalen_vault_restore', 'pending');

/**
 * Puts a snapshot back. Page, worker or browser may end in between: the next start goes on. A failure is told to
 * whoever asked, who decides anew; what nobody asked for, and so nobody would ask for again, gets another try at
 * the next start, too (`triesAgain`).
 */
export async function putBackForSure(
  restore: PendingRestore,
  payload: BackupPayload,
  { triesAgain = false } = {},
): Promise<PutBack> {
  await pending.put(ID, restore);
  const { envelope, replaceMode, isFirst = false, origin } = restore;
  const made = { ...payload, snapshotId: envelope.snapshotId };
  const came = isFirst ? 'first' : replaceMode ? 'instead' : 'beside';
  const isBeginning = isFirst || (await isBackupAwaited(envelope.snapshotId));
  // Before its invoices are here: the next list of snapshots tells whether another device has more.
  if (isBeginning) await storageSet(localArea(), { [KEY_Q_OUTDATED]: 'asking' });
  const known = came === 'beside' ? knownWith(await ownOrigins(), made) : undefined;
  const putBack = await applyRestoredPayload(payload, { replaceMode, known }).catch(async (failure) => {
    const noted = triesAgain ? pending.put(ID, { ...restore, hasFailed: true }) : pending.del(ID);
    await noted.catch(() => undefined);
    throw failure;
  });
  await noteTaken(made, await hashesOf(payload), came, isBeginning);
  await pending.del(ID);
  await noteRestored(envelope.snapshotId, origin === 'server');
  return putBack;
}

async function hashesOf({ storage }: BackupPayload): Promise<string[]> {
  const hashes = Object.entries(storage).map(
    ([key, record]) => partOf(key)?.hashes?.({ [key]: record }) ?? [],
  );
  return (await Promise.all(hashes)).flat();
}

/**
 * Finishes a restore that was cut off, and at a page's start one that failed, too; the snapshot that it came from,
 * or null when there was none.
 */
export async function finishRestore({ atStart = false } = {}): Promise<VaultSnapshot | null> {
  const restore = await pending.get(ID);
  if (!restore || (restore.hasFailed && !atStart)) return null;
  const { payload } = await readSnapshot(restore.envelope, restore.dataKey);
  await putBackForSure(restore, payload, { triesAgain: !atStart });
  return restore.envelope;
}
