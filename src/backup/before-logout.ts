import { quietly } from '../shared/quietly';
import { send } from '../shared/send';
import { autoBackup, type BackupOptions } from './back-up';
import { hasOwnData } from './has-own-data';

export type LogoutBackup =
  | { ok: true; syncedCloud: true; empty?: true; snapshotId?: string }
  | { ok: false; syncedCloud: false; localSaved: boolean; error: string };

/** A last snapshot that has to reach the account server: the owner may come back on another computer. */
export async function backupBeforeLogout(options: BackupOptions = {}): Promise<LogoutBackup> {
  if (!(await hasOwnData())) return { ok: true, empty: true, syncedCloud: true };
  const made = await autoBackup('نسخة احتياطية تلقائية قبل تسجيل الخروج', 'pre_logout', {
    ...options,
    force: true,
    skipCloud: false,
  });
  const isNew = made.ok && !made.skipped;
  if (isNew && made.syncedCloud) return { ok: true, syncedCloud: true, snapshotId: made.envelope.snapshotId };
  const error = isNew ? made.cloudError : made.ok ? '' : made.error;
  const event = {
    event_type: 'backup_pre_logout_failed',
    error_code: error || 'UPLOAD_FAILED',
    counts: isNew ? numbersOf(made.envelope.counts) : {},
  };
  quietly(() => send('diag-log', { event }));
  return { ok: false, syncedCloud: false, localSaved: made.ok, error: error || 'CLOUD_UPLOAD_REQUIRED' };
}

function numbersOf(counts: object): Record<string, number> {
  const figures = Object.entries(counts).filter(([, count]) => typeof count !== 'string');
  return Object.fromEntries(figures.map(([name, count]) => [name, Number(count)]));
}
