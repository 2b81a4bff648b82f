import { changeRecord, NotStored, storedRecord } from '../shared/storage';
import { pushSnapshot } from './cloud';
import { collectLocalBackupPayload, payloadHash, readParts } from './collect';
import { type CredentialOptions, lockingCredentials } from './credentials';
import { DEFAULT_KDF_ITERATIONS, encryptSnapshot } from './envelope/encrypt';
import { isPassphrase } from './envelope/keys';
import type { Category, VaultSnapshot } from './envelope/snapshot';
import { backupEvents } from './events';
import { failureCode } from './failure-code';
import { hasOwnData } from './has-own-data';
import { offerEarlierBackup } from './offer-earlier-backup';
import { noteSentAlone } from './origins';
import { finishRestore } from './pending-restore';
import { KEY_AUTO_BACKUP, KEY_AUTO_BACKUP_META } from './records';
import { restAfter } from './rest';
import { inRestoreTurn, isRestoring } from './restore-turn';
import { localSnapshot, type SnapshotHead, saveLocalSnapshot, snapshotHeads } from './timeline';

/** A key of 130 random bits needs no more, and snapshots in the background are made quickly. */
const AUTO_KDF_ITERATIONS = 120_000;

export const OF_RESTORE: readonly Category[] = ['pre_restore', 'post_restore'];

/** The newest snapshot where there was no room for it here: while nothing changes it isn't sent anew. */
let onServerAlone: SnapshotHead | undefined;

export interface BackupOptions extends CredentialOptions {
  /** Also while another one is made, while automatic backups are off, and when nothing has changed. */
  force?: boolean;
  /** Keeps the snapshot on this device. */
  skipCloud?: boolean;
  iterations?: number;
}

export type BackupResult =
  | { ok: true; skipped: true; reason: 'BUSY' | 'DISABLED' | 'EMPTY_FRESH_INSTALL' }
  | { ok: true; skipped: true; reason: 'UNCHANGED'; syncedCloud: boolean; snapshotId: string }
  | { ok: true; skipped: false; syncedCloud: boolean; cloudError: string; envelope: SnapshotHead }
  | { ok: false; error: string };

/** Makes one snapshot of the owner's data, keeps it here, and sends it to the account server. Never rejects. */
export async function autoBackup(
  reason = '',
  category: Category = 'action',
  options: BackupOptions = {},
): Promise<BackupResult> {
  const made = await inBackupTurn(reason, category, options).catch(
    (failure): BackupResult => ({ ok: false, error: failureCode(failure) }),
  );
  // What this device alone could not take may be on the server.
  const tells = made.ok ? !made.skipped || made.reason === 'UNCHANGED' : !options.skipCloud;
  if (tells) backupEvents.saved(made.ok);
  return made;
}

function inBackupTurn(reason: string, category: Category, options: BackupOptions): Promise<BackupResult> {
  const isOfRestore = OF_RESTORE.includes(category);
  const isForced = options.force === true || isOfRestore || category === 'manual';
  // Every open page backs up by itself; of those that come together one does it.
  return navigator.locks.request(
    'quorvalen-backup',
    { ifAvailable: true, mode: isForced ? 'shared' : 'exclusive' },
    async (lock): Promise<BackupResult> => {
      if (isOfRestore) return makeSnapshot(reason, category, options);
      if (!isForced) {
        if (!lock || (await isRestoring())) return { ok: true, skipped: true, reason: 'BUSY' };
        if ((await storedRecord(KEY_AUTO_BACKUP)) === false)
          return { ok: true, skipped: true, reason: 'DISABLED' };
      }
      // Half of what a restore writes would stand on the server as the newest state. Its page may have been closed;
      // what doesn't work now is told at a page's next start.
      await inRestoreTurn(finishRestore).catch(() => null);
      return makeSnapshot(reason, category, options, !isForced);
    },
  );
}

async function makeSnapshot(
  reason: string,
  category: Category,
  options: BackupOptions,
  onlyNews = false,
): Promise<BackupResult> {
  const { includeCredentials, ...credentials } = await lockingCredentials(options);
  const stored = await readParts();
  const hash = await payloadHash(stored, includeCredentials);
  const newest = onServerAlone ?? (await snapshotHeads())[0];
  if (onlyNews && newest?.payloadHash === hash) return unchanged(newest, options);
  // On the server it would stand before the snapshots that are worth something.
  if (!newest && !(await hasOwnData())) return { ok: true, skipped: true, reason: 'EMPTY_FRESH_INSTALL' };

  const envelope = await encryptSnapshot(await collectLocalBackupPayload({ includeCredentials, stored }), {
    ...credentials,
    iterations:
      options.iterations ||
      (isPassphrase(credentials.passphrase) ? DEFAULT_KDF_ITERATIONS : AUTO_KDF_ITERATIONS),
    reason: reason || 'نسخة احتياطية تلقائية',
    category,
    payloadHash: hash,
  });
  const isHere = await saveLocalSnapshot(envelope);
  if (isHere) await noteLast(envelope);
  else await noteSentAlone(envelope.snapshotId).catch(() => undefined);
  const cloudError = options.skipCloud ? '' : await pushed(envelope);
  if (!isHere && !envelope.syncedCloud) throw new NotStored('The snapshot exists nowhere.');
  const { ciphertext: _, ...head } = envelope;
  onServerAlone = isHere ? undefined : head;
  return { ok: true, skipped: false, syncedCloud: envelope.syncedCloud, cloudError, envelope: head };
}

async function noteLast({ reason, category }: VaultSnapshot): Promise<void> {
  const now = Date.now();
  const noted = changeRecord(KEY_AUTO_BACKUP_META, (meta) => ({
    ...meta,
    lastBackupAt: now,
    lastReason: reason,
    ...(category === 'hourly' && { lastHourlyAt: now }),
    ...(category === 'daily' && { lastDailyAt: now }),
  }));
  // The snapshot is kept, whether or not there is room for the note.
  await noted.catch(() => undefined);
}

/** A snapshot that didn't reach the server is sent again, as long as it is still the newest state. */
async function unchanged(newest: SnapshotHead, { skipCloud }: BackupOptions): Promise<BackupResult> {
  const { snapshotId, syncedCloud } = newest;
  const envelope = syncedCloud || skipCloud ? undefined : await localSnapshot(snapshotId);
  if (!envelope || (await pushed(envelope)))
    return { ok: true, skipped: true, reason: 'UNCHANGED', syncedCloud, snapshotId };
  const { ciphertext: _, ...head } = envelope;
  return { ok: true, skipped: false, syncedCloud: true, cloudError: '', envelope: head };
}

/** Sends it and notes that the server has it; an empty text, else why not. */
async function pushed(envelope: VaultSnapshot): Promise<string> {
  if (!OF_RESTORE.includes(envelope.category)) await offerEarlierBackup().catch(() => undefined);
  const { length } = envelope.ciphertext;
  const startedAt = Date.now();
  await restAfter(length, startedAt);
  const error = await pushSnapshot(envelope);
  await restAfter(error === null ? length : 0, startedAt);
  if (error !== null) return error;
  envelope.syncedCloud = true;
  await saveLocalSnapshot(envelope);
  backupEvents.snapshotsMarked([envelope.snapshotId]);
  return '';
}
