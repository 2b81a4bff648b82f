import { autoBackup, type BackupOptions } from './back-up';
import { saveAutoVaultKey } from './vault-key';

/**
 * Gives the owner another key, and saves his data with it at once: on a new computer it would open nothing of
 * what the server has so far.
 */
export async function changeVaultKey(key: string, options?: BackupOptions): Promise<void> {
  await saveAutoVaultKey(key);
  await autoBackup('نسخة بمفتاح الطوارئ الجديد', 'action', { ...options, recoveryKey: key, force: true });
}
