import { changeOwnRecord, ownRecord } from '../../company/own-records';
import { extVersion } from '../../shared/ext-version';
import { endBlock, getRun } from '../../submissions/run-record';
import { loadSubmitted } from '../../submissions/submitted';
import type { InvoiceQueue } from '../invoice-queue';
import { queueItems } from '../items-store';
import { KEY_Q_RETRIED, type QueueItem } from '../records';
import { approveOnce } from './approve-once';
import { autoRetryWanted } from './retry-rules';
import type { SignerGate } from './signer-gate';

/**
 * Approves invoices again that an older version failed to enter and this one may get through, once a
 * version. Gives how many.
 */
export async function qAutoRetry(queue: InvoiceQueue, gate: SignerGate): Promise<number> {
  const running = extVersion();
  if (!running) return 0;
  const retriedBy = new Map(Object.entries((await ownRecord(KEY_Q_RETRIED, queue.company)) ?? {}));
  const submitted = await loadSubmitted();
  // Another company's invoice, or a receipt, may have the same number.
  const recordOf = ({ id, internal_id }: QueueItem) =>
    submitted.find(
      ({ internalId, record }) =>
        internalId === internal_id && !record.doc_kind && (record.item_id ?? id) === id,
    )?.record;
  const ids = [...(await queueItems()).values()]
    .filter((item) => autoRetryWanted(item, running, recordOf(item), retriedBy.get(item.id)))
    .map(({ id }) => id);
  if (ids.length === 0 || (await gate.holds())) return 0;
  const retried = await approveOnce(queue, ids, {
    change: (change) => changeOwnRecord(KEY_Q_RETRIED, change, queue.company),
    mark: running,
    isUndecided: ({ status }) => status === 'failed' || status === 'invalid',
  });
  if (retried > 0) await leaveRefusedSigningData();
  return retried;
}

/** What an older version was stopped by is for this one to try. */
async function leaveRefusedSigningData(): Promise<void> {
  const { phase, code } = await getRun();
  if (phase === 'blocked' && code === 'VERIFY_FAILED') await endBlock();
}
