import { ownPageMessages } from '../core/message-table';
import type { Incoming } from '../shared/messages';
import { fieldsOf, listOf } from '../shared/records';
import { callVaultBackupCloud } from './relay';
import { WORKER_PARTS } from './worker-parts';

export const backupMessages = ownPageMessages({
  'vault-backup-cloud': callVaultBackupCloud,
  'vault-put-back': putBack,
});

/** The records are all of one part. */
export async function putBack({ records, replace, known }: Incoming<'vault-put-back'>) {
  const given = fieldsOf(records);
  const [key = ''] = Object.keys(given);
  await Object.values(WORKER_PARTS)
    .find((part) => part.covers(key))
    ?.putBack(given, replace === true, new Set(listOf(known) as string[]));
  return { ok: true as const };
}
