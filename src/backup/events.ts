import type { CloudSnapshot } from './messages';
import type { PutBack } from './put-back';

/** What the page hears of the backup without having asked. The thread that works for it fills these. */
export interface BackupEvents {
  /** The server has a snapshot of the timeline by now. */
  snapshotSent(): unknown;
  cloudListed(snapshots: readonly CloudSnapshot[]): unknown;
  /** The account's data has come back by itself. */
  restoredByItself(result: PutBack): unknown;
}

export const backupEvents: BackupEvents = {
  snapshotSent: () => undefined,
  cloudListed: () => undefined,
  restoredByItself: () => undefined,
};
