import { changeOwnRecord, ownRecord } from '../../company/own-records';
import { extVersion } from '../../shared/ext-version';
import { endBlock, getRun } from '../../submissions/run-record';
import { loadSubmitted } from '../../submissions/submitted';
import type { InvoiceQueue } from '../invoice-queue';
import { queueItems } from '../items-store';
import { KEY_Q_RETRIED, type QueueItem } from '../records';
import { withMarks } from './newest-marks';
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
  // Before the call: an attempt that ends the worker has used up this version's one try.
  await changeOwnRecord(KEY_Q_RETRIED, (marks) => withMarks(marks, ids, running), queue.company);
  const decided = await queue.decide('approve', ids);
  if (!decided.ok) {
    await giveBackTry(queue, ids, running);
    return 0;
  }
  if (decided.done > 0) await leaveRefusedSigningData();
  return decided.done;
}

/** What an older version was stopped by is for this one to try. */
async function leaveRefusedSigningData(): Promise<void> {
  const { phase, code } = await getRun();
  if (phase === 'blocked' && code === 'VERIFY_FAILED') await endBlock();
}

/** The call itself failed, so that nothing was decided about what still stands as it did. */
async function giveBackTry(
  { company }: InvoiceQueue,
  ids: readonly string[],
  running: string,
): Promise<void> {
  const items = await queueItems();
  const undecided = ids.filter((id) => ['failed', 'invalid'].includes(items.get(id)?.status ?? ''));
  const isKept = ([id, version]: [string, string]) => version !== running || !undecided.includes(id);
  const change = (marks = {}) => Object.fromEntries(Object.entries<string>(marks).filter(isKept));
  await changeOwnRecord(KEY_Q_RETRIED, change, company);
}
