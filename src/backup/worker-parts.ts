import { itemMapPart } from '../item-codes/backup-part';
import { companyKeyPart } from '../localfirst/company-key/backup-part';
import { localQueuePart } from '../localfirst/queue/backup-part';
import type { BackupPart } from '../shared/backup-part';
import { submissionsPart } from '../submissions/backup-part';

/**
 * Parts that the worker has to put back, since it changes their records in its own turn. What was entered
 * comes before the queue: a restore that is cut off in between leaves nothing to be entered twice.
 */
export const WORKER_PARTS: readonly BackupPart[] = [
  submissionsPart,
  companyKeyPart,
  localQueuePart,
  itemMapPart,
];
