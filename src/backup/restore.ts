import { type Alike, alikeInBooks, doubledSince } from '../accounting/entered-twice';
import { autoBackup, type BackupOptions, OF_RESTORE } from './back-up';
import { readSnapshot } from './envelope/decrypt';
import type { Credentials } from './envelope/keys';
import type { VaultSnapshot } from './envelope/snapshot';
import { formatArTime } from './format-time';
import { hasOwnData } from './has-own-data';
import { isBackupAwaited } from './locked-backup';
import { offerEarlierBackup } from './offer-earlier-backup';
import { isOwnState, ownOrigins } from './origins';
import type { BackupPayload } from './payload';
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
  /** What stands in the books once more since. */
  doubled: readonly Alike[];
}

const ALREADY_HERE: RestoreResult = {
  ok: true,
  restoredKeys: 0,
  credRestored: false,
  preBackupId: '',
  postBackupId: '',
  isBeside: false,
  doubled: [],
};

export interface RestoreOptions extends BackupOptions, Credentials {
  origin?: Origin;
  /** Whether the snapshot takes the place of what is here, or comes beside it. */
  replaceMode?: boolean;
}

/**
 * Brings the owner's data back to a snapshot, or another device's beside it. The snapshot of the present state, made
 * before anything is written, is the way back.
 */
export function restoreWithSafetyBackups(
  envelope: VaultSnapshot,
  options?: RestoreOptions,
): Promise<RestoreResult> {
  return restoreOnceHere(async () => envelope, options);
}

/** The same for a snapshot that is still to be fetched. */
export async function restoreOnceHere(
  fetched: () => Promise<VaultSnapshot>,
  { replaceMode: asked, origin = 'file', recoveryKey, ...options }: RestoreOptions = {},
): Promise<RestoreResult> {
  // Who has never backed up from here hasn't been told yet that another computer's waits.
  await offerEarlierBackup().catch(() => undefined);
  // Another page may bring the same back meanwhile.
  const isAwaited = await isBackupAwaited();
  const envelope = await fetched();
  return inRestoreTurn(async () => {
    const unlocked = await unlockWithAnyKey(envelope, { ...options, recoveryKey });
    const { dataKey } = unlocked;
    const { payload } = await readSnapshot(envelope, dataKey);
    const newCard = await settleCard(unlocked, envelope, origin);
    // A new device has taken it by itself meanwhile: taken once more, it would count as the owner's going back to it.
    if (origin === 'server' && (await localSnapshot(envelope.snapshotId)))
      return { ...ALREADY_HERE, newCard };
    const replaceMode = asked ?? (await takesPlace(envelope, payload, isAwaited));
    const target = targetOf(envelope);
    const before = await autoBackup(
      `نسخة احتياطية قبل الاسترجاع (قبل الرجوع إلى: ${target})`,
      'pre_restore',
      options,
    );
    if (!before.ok && (await hasOwnData())) throw new Error(before.error);
    const preBackupId = idOf(before);
    const isFirst = preBackupId === '';
    const alike = await alikeInBooks();
    const putBack = await putBackForSure({ envelope, dataKey, replaceMode, isFirst, origin }, payload);
    const after = await confirm(envelope, options);
    const isBeside = !replaceMode && !isFirst;
    const doubled = isBeside ? doubledSince(alike, await alikeInBooks()) : [];
    return { ...putBack, newCard, preBackupId, postBackupId: idOf(after), isBeside, doubled };
  });
}

/**
 * Only an earlier state of this device takes the place of what is here, as every one does that doesn't tell its device.
 * An owner whose backup still waits has gone on without it: whatever he brings back comes beside that.
 */
async function takesPlace({ snapshotId }: VaultSnapshot, { device }: BackupPayload, isAwaited: boolean) {
  if (await localSnapshot(snapshotId)) return true;
  return !isAwaited && (!device || isOwnState(await ownOrigins(), { snapshotId, device }));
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
