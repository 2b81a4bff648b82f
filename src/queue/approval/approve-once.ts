import type { Change } from '../../shared/storage';
import type { InvoiceQueue } from '../invoice-queue';
import { queueItems } from '../items-store';
import type { QueueItem } from '../records';
import { withMarks } from './newest-marks';

interface Tries<Mark> {
  /** Changes the marks of what was tried, by item id. */
  change(change: Change<Record<string, Mark>>): Promise<unknown>;
  mark: Mark;
  /** Whether an invoice still stands as it did before the try. */
  isUndecided(item: QueueItem): boolean;
}

/** Approves invoices without the owner, and marks them so that none is tried again. Gives how many. */
export async function approveOnce<Mark>(
  queue: InvoiceQueue,
  ids: readonly string[],
  { change, mark, isUndecided }: Tries<Mark>,
): Promise<number> {
  // Before the call: an attempt that ends the worker counts.
  await change((marks) => withMarks(marks, ids, mark));
  const decided = await queue.decide('approve', ids);
  if (!decided.ok) {
    // The call itself failed: that was no try for those about which nothing was decided.
    const undecided = [...(await queueItems()).values()].filter(isUndecided);
    const untried = new Set(undecided.map(({ id }) => id).filter((id) => ids.includes(id)));
    await change((marks = {}) =>
      Object.fromEntries(Object.entries(marks).filter(([id]) => !untried.has(id))),
    );
  }
  return decided.done ?? 0;
}
