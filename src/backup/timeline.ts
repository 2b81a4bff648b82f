import { inDatabase, requested } from '../shared/database';
import { compareText } from '../tax-engine/reading';
import { VAULT_DATABASE } from './database';
import type { VaultSnapshot } from './envelope/snapshot';
import { backupEvents } from './events';

export const LOCAL_KEEP_MAX = 25;

/** A snapshot as lists show it: its data may have several megabytes. */
export type SnapshotHead = Omit<VaultSnapshot, 'ciphertext'>;

/** By id, those that were read before: of a snapshot only the mark changes that the server has it. */
const heads = new Map<string, SnapshotHead>();

/** The newest first; none while the database fails. */
export async function snapshotHeads(): Promise<SnapshotHead[]> {
  try {
    const ids = await inDatabase(VAULT_DATABASE, 'readonly', (stores) =>
      requested(stores('snapshots').getAllKeys()),
    );
    for (const id of heads.keys()) if (!ids.includes(id)) heads.delete(id);
    for (const id of ids as string[]) {
      const snapshot = heads.has(id) ? null : await storedSnapshot(id);
      if (snapshot) heads.set(id, headOf(snapshot));
    }
    return [...heads.values()].sort(newestFirst);
  } catch {
    return [];
  }
}

export function localSnapshot(id: string): Promise<VaultSnapshot | undefined> {
  return storedSnapshot(id).catch(() => undefined);
}

/** Another page's thread has changed these. */
export function readAnew(ids: readonly string[]): void {
  for (const id of ids) heads.delete(id);
}

/**
 * Corrects which snapshots the account server has. What the one account's has the next one's has not; without
 * that, the newest would count as safe there, and never be sent.
 */
export async function markOnServer(
  marked: readonly SnapshotHead[],
  isThere: (id: string) => boolean,
): Promise<void> {
  const wrong = marked.filter(({ snapshotId, syncedCloud }) => syncedCloud !== isThere(snapshotId));
  for (const { snapshotId, syncedCloud } of wrong) {
    const snapshot = await localSnapshot(snapshotId);
    if (snapshot) await saveLocalSnapshot({ ...snapshot, syncedCloud: !syncedCloud });
  }
  if (wrong.length > 0) backupEvents.snapshotsMarked(wrong.map(({ snapshotId }) => snapshotId));
}

export async function listLocalSnapshots(): Promise<VaultSnapshot[]> {
  const all = await Promise.all((await snapshotHeads()).map(({ snapshotId }) => localSnapshot(snapshotId)));
  return all.filter((snapshot) => snapshot !== undefined);
}

/**
 * Keeps a snapshot, in place of an earlier state of it; the oldest leave. Never rejects, and resolves whether it is
 * kept.
 */
export async function saveLocalSnapshot(snapshot: VaultSnapshot): Promise<boolean> {
  try {
    await inDatabase(VAULT_DATABASE, 'readwrite', (stores) => requested(stores('snapshots').put(snapshot)));
  } catch {
    return false;
  }
  heads.set(snapshot.snapshotId, headOf(snapshot));
  await trim().catch(() => undefined);
  return true;
}

async function trim(): Promise<void> {
  const old = (await snapshotHeads()).slice(LOCAL_KEEP_MAX);
  if (old.length === 0) return;
  await inDatabase(VAULT_DATABASE, 'readwrite', (stores) => {
    for (const { snapshotId } of old) stores('snapshots').delete(snapshotId);
  });
}

function storedSnapshot(id: string): Promise<VaultSnapshot | undefined> {
  return inDatabase(VAULT_DATABASE, 'readonly', (stores) => requested(stores('snapshots').get(id)));
}

function headOf({ ciphertext: _, ...head }: VaultSnapshot): SnapshotHead {
  return head;
}

function newestFirst(a: SnapshotHead, b: SnapshotHead): number {
  return compareText(b.createdAt, a.createdAt);
}
