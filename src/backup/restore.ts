import { KEY_DEVICE_ID } from '../core/account/device-id';
import { storedRecord } from '../shared/storage';
import { autoBackup, type BackupOptions, OF_RESTORE } from './back-up';
import { deviceOf } from './envelope/counts';
import { readSnapshot } from './envelope/decrypt';
import type { Credentials } from './envelope/keys';
import type { VaultSnapshot } from './envelope/snapshot';
import { formatArTime } from './format-time';
import { hasOwnData } from './has-own-data';
import { isBackupAwaited } from './locked-backup';
import { offerBackupBeside, offerEarlierBackup } from './offer-earlier-backup';
import { finishRestore, putBackForSure } from './pending-restore';
import type { PutBack } from './put-back';
import { inRestoreTurn } from './restore-turn';
import { localSnapshot } from './timeline';
import { type Origin, settleCard, unlockWithAnyKey } from './unlock';

export interface RestoreResult extends PutBack {
  /** Of the snapshots made before and after; empty where there is none. */
  preBackupId: string;
  postBackupId: string;
  /** There was something here, and it stayed. */
  isBeside: boolean;
}

export interface RestoreOptions extends BackupOptions, Credentials {
  origin?: Origin;
  /** Whether the snapshot takes the place of what is here, or comes beside it. */
  replaceMode?: boolean;
}

/**
 * Brings the owner's data back to a snapshot. The snapshot of the present state, made before anything is
 * written, is the way back.
 */
export async function restoreWithSafetyBackups(
  envelope: VaultSnapshot,
  { replaceMode: asked, origin = 'file', recoveryKey, ...options }: RestoreOptions = {},
): Promise<RestoreResult> {
  const replaceMode = asked ?? (await takesPlace(envelope.snapshotId, deviceOf(envelope)));
  return inRestoreTurn(async () => {
    const unlocked = await unlockWithAnyKey(envelope, { ...options, recoveryKey });
    const { dataKey } = unlocked;
    const { payload } = await readSnapshot(envelope, dataKey);
    const newCard = await settleCard(unlocked, envelope, origin);
    const target = targetOf(envelope);
    const before = await autoBackup(
      `نسخة احتياطية قبل الاسترجاع (قبل الرجوع إلى: ${target})`,
      'pre_restore',
      options,
    );
    if (!before.ok && (await hasOwnData())) throw new Error(before.error);
    const putBack = await putBackForSure({ envelope, dataKey, replaceMode, origin }, payload);
    const preBackupId = idOf(before);
    // Before this device has snapshots of its own there.
    if (origin === 'server' && !preBackupId) await offerBackupBeside(envelope).catch(() => undefined);
    const after = await confirm(envelope, options);
    const isBeside = !replaceMode && preBackupId !== '';
    return { ...putBack, newCard, preBackupId, postBackupId: idOf(after), isBeside };
  });
}

/**
 * Only a state of this device takes the place of what is here: another one's copy of the books may be an old one. Of a
 * snapshot that doesn't tell its device the waiting backup decides: an owner who has gone on without that gets whatever
 * he brings back beside it. So this is to be asked before he waits for anything, as another page may bring the same back
 * meanwhile.
 */
export async function takesPlace(id: string, device?: string): Promise<boolean> {
  // Who has never backed up from here hasn't been told yet that another computer's waits.
  await offerEarlierBackup().catch(() => undefined);
  if (await localSnapshot(id)) return true;
  return device ? device === (await storedRecord(KEY_DEVICE_ID)) : !(await isBackupAwaited());
}

/** To be called at each start of a page. */
export async function resumeRestore(): Promise<void> {
  await inRestoreTurn(async () => {
    const envelope = await finishRestore({ atStart: true });
    if (envelope) await confirm(envelope);
  });
}

function confirm(envelope: VaultSnapshot, options?: BackupOptions) {
  return autoBackup(
    `نسخة احتياطية بعد الاسترجاع ✓ (استعيدت من: ${targetOf(envelope)})`,
    'post_restore',
    options,
  );
}

/** A snapshot of an earlier restore names its own target, which would grow with each one. */
function targetOf({ reason, category, counts, createdAt }: VaultSnapshot): string {
  const name = reason || counts.reason || formatArTime(createdAt);
  return OF_RESTORE.includes(category) ? name.replace(/ \(.*$/, '') : name;
}

function idOf(made: Awaited<ReturnType<typeof autoBackup>>): string {
  return made.ok && !made.skipped ? made.envelope.snapshotId : '';
}
