import { changeOwnRecord, ownRecord } from '../../company/own-records';
import type { InvoiceQueue } from '../invoice-queue';
import { queueItems } from '../items-store';
import { KEY_CONNECTOR_RULES, KEY_Q_AUTO } from '../records';
import { approveOnce } from './approve-once';
import type { SignerGate } from './signer-gate';
import { autoApprovable, isNew } from './sources';

/**
 * Approves new invoices whose source allows it, each once and never again: the server lets a failed one
 * be approved anew, which would go round in circles. Gives how many.
 */
export async function qAutoApprove(queue: InvoiceQueue, gate: SignerGate): Promise<number> {
  const marks = await ownRecord(KEY_Q_AUTO, queue.company);
  const rules = await ownRecord(KEY_CONNECTOR_RULES, queue.company);
  const tried = new Map(Object.entries(marks ?? {}));
  const ids = [...(await queueItems()).values()]
    .filter((item) => isNew(item) && !tried.has(item.id) && autoApprovable(item, rules))
    .map(({ id }) => id);
  if (ids.length === 0 || (await gate.holds())) return 0;
  return approveOnce(queue, ids, {
    change: (change) => changeOwnRecord(KEY_Q_AUTO, change, queue.company),
    mark: Date.now(),
    isUndecided: isNew,
  });
}
