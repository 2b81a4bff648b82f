import { changeOwnRecord, ownRecord } from '../../company/own-records';
import type { InvoiceQueue } from '../invoice-queue';
import { queueItems } from '../items-store';
import { KEY_CONNECTOR_RULES, KEY_Q_AUTO } from '../records';
import { withMarks } from './newest-marks';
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
  // Before the call: the worker may end in it.
  await changeOwnRecord(KEY_Q_AUTO, (stored) => withMarks(stored, ids, Date.now()), queue.company);
  const decided = await queue.decide('approve', ids);
  // The call itself failed: nobody has decided about what is still new.
  if (!decided.ok) await giveBack(queue, ids);
  return decided.done ?? 0;
}

async function giveBack({ company }: InvoiceQueue, ids: readonly string[]): Promise<void> {
  const items = await queueItems();
  const undecided = new Set(ids.filter((id) => [items.get(id)].some((item) => item && isNew(item))));
  const isKept = ([id]: [string, number]) => !undecided.has(id);
  await changeOwnRecord(
    KEY_Q_AUTO,
    (marks = {}) => Object.fromEntries(Object.entries(marks).filter(isKept)),
    company,
  );
}
