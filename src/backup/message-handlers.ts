import { ownPageMessages } from '../core/message-table';
import type { KnownEntries } from '../shared/known-entries';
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
  const hashesIn = (side: keyof KnownEntries) => new Set(listOf(fieldsOf(known)[side]) as string[]);
  await Object.values(WORKER_PARTS)
    .find((part) => part.covers(key))
    ?.putBack(given, replace === true, { here: hashesIn('here'), there: hashesIn('there') });
  return { ok: true as const };
}
