import { listOf } from '../shared/records';
import { invoiceQueue } from './chosen-queue';
import type { Decision } from './invoice-queue';
import { isAsSeen } from './item';
import { queueItems } from './items-store';
import type { DecideReply } from './messages';
import type { QueueItem } from './records';

/**
 * The owner's decision about invoices, in whichever queue they are. Others decide about those on the account
 * server, and their sources correct them: what is no longer as he saw it in the table is left out, and nothing is
 * decided while that can't be told.
 */
export async function qDecide(action: Decision, given: unknown): Promise<DecideReply> {
  const ids = listOf(given).filter((id): id is string => typeof id === 'string' && id !== '');
  if (ids.length === 0) return { ok: false, error: 'NO_IDS' };
  const queue = await invoiceQueue();
  if (queue.keptBy === 'device') return queue.decide(action, ids);

  const seen = await queueItems();
  const read = await queue.refresh();
  if (!read.ok || !('list_ok' in read && read.list_ok)) return { ok: false, error: 'TABLE_NOT_READ' };
  const now = await queueItems();
  const isChanged = (item: QueueItem) => ids.includes(item.id) && !isAsSeen(item, now.get(item.id));
  const changed = [...seen.values()].filter(isChanged).map(({ id }) => id);
  const results = changed.map((id) => ({ id, ok: false, error: 'INVALID_ITEM_STATE' }));
  if (changed.length === ids.length) return { ok: true, done: 0, results };
  const open = ids.filter((id) => !changed.includes(id));
  const decided = await queue.decide(action, open);
  return decided.ok ? { ...decided, results: [...results, ...decided.results] } : decided;
}
