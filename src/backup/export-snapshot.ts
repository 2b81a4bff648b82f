import { collectLocalBackupPayload } from './collect';
import { lockingCredentials } from './credentials';
import { encryptSnapshot } from './envelope/encrypt';
import type { VaultSnapshot } from './envelope/snapshot';

/** A snapshot for a file; neither timeline nor server gets it. */
export async function exportSnapshot(): Promise<VaultSnapshot> {
  const { includeCredentials, ...credentials } = await lockingCredentials();
  const payload = await collectLocalBackupPayload({ includeCredentials });
  return encryptSnapshot(payload, { ...credentials, reason: 'تصدير ملف .qvnbackup', category: 'manual' });
}
