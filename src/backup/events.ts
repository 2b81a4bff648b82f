import type { CloudSnapshot } from './messages';
import type { PutBack } from './put-back';

export interface RestoredByItself extends PutBack {
  isAll: boolean;
}

/** What every open page hears of the backup without having asked. The page's thread fills these. */
export interface BackupEvents {
  /** Whether the server has these snapshots of the timeline has changed. */
  snapshotsMarked(ids: readonly string[]): unknown;
  cloudListed(snapshots: readonly CloudSnapshot[]): unknown;
  /** The account's data has come back by itself: all of it, unless other devices have saved more. */
  restoredByItself(result: RestoredByItself): unknown;
  /** Whether the newest state of the owner's data could be kept anywhere. */
  saved(isKept: boolean): unknown;
}

export const backupEvents: BackupEvents = {
  snapshotsMarked: () => undefined,
  cloudListed: () => undefined,
  restoredByItself: () => undefined,
  saved: () => undefined,
};
