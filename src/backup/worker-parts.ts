import { withConnectedKeys } from '../connect/connections/backup-part';
import { itemMapPart } from '../item-codes/backup-part';
import { companyKeyPart } from '../localfirst/company-key/backup-part';
import { localQueuePart } from '../localfirst/queue/backup-part';
import { submissionsPart } from '../submissions/backup-part';

/** Parts that the worker has to put back, since it changes their records in its own turn. */
export const WORKER_PARTS = {
  submissions: submissionsPart,
  companyKey: withConnectedKeys(companyKeyPart),
  localQueue: localQueuePart,
  itemMap: itemMapPart,
} as const;
