import { autoBackup, type BackupOptions, type BackupResult } from './back-up';
import { saveAutoVaultKey } from './vault-key';

/**
 * Gives the owner another key, and saves his data with it at once: on a new computer it would open nothing of
 * what the server has so far. Rejects when the key can't be stored.
 */
export async function changeVaultKey(key: string, options?: BackupOptions): Promise<BackupResult> {
  await saveAutoVaultKey(key);
  return autoBackup('نسخة بمفتاح الطوارئ الجديد', 'action', { ...options, force: true });
}
