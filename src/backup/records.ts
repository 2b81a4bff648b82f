/** When snapshots were made last; milliseconds since the epoch. */
export interface AutoBackupMeta {
  lastBackupAt?: number;
  lastReason?: string;
  lastHourlyAt?: number;
  lastDailyAt?: number;
  /** Ids of those whose backups on the server this device has looked for. */
  companies?: readonly string[];
  /** From when on and for how long changes wait after the last upload; see `rest.ts`. */
  rest?: { from: number; ms: number };
}

/** False once the owner has switched automatic backups off. */
export const KEY_AUTO_BACKUP = 'quorvalen_auto_backup_enabled';
export const KEY_AUTO_BACKUP_META = 'quorvalen_auto_backup_meta';
/** True once the owner has the recovery card of the present key. */
export const KEY_CARD_SAVED = 'quorvalen_card_saved';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_AUTO_BACKUP]: boolean;
    [KEY_AUTO_BACKUP_META]: AutoBackupMeta;
    [KEY_CARD_SAVED]: boolean;
  }
}
