import { KEY_Q_ITEMS } from '../../queue/records';
import { chain } from '../../shared/chain';
import { fieldsOf } from '../../shared/records';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { belongsTo, type Company, nameFor } from '../company';
import { KEY_LOCAL_QUEUE, type LocalQueueItem, storedItem } from './records';
import { toUiQueueItem } from './row';
import { leaveQueue, loadSettled, type SettledInvoice } from './settled';

/** Everything that reads the stored queue to change it, one after another, whichever adapter it is. */
export const queueTurn = chain();

export interface StoredItems {
  /** The company's invoices by their id, oldest first. */
  items: Map<string, LocalQueueItem>;
  /** Those that have left the queue. */
  settled: readonly SettledInvoice[];
  /** Those of other companies as they are stored; they stay untouched. */
  others: Readonly<Record<string, LocalQueueItem>>;
}

export async function loadItems(company: Company): Promise<StoredItems> {
  const stored = Object.entries((await storedRecord(KEY_LOCAL_QUEUE)) ?? {});
  const isOwn = ([, item]: [string, unknown]) => belongsTo(fieldsOf(item), company);
  const own = stored.filter(isOwn).flatMap(([, item]) => storedItem(item) ?? []);
  // The browser gives keys that look like numbers before all others.
  const inOrder = own.toSorted((a, b) => (a.seq ?? Number.MAX_VALUE) - (b.seq ?? Number.MAX_VALUE));
  return {
    items: new Map(inOrder.map((item) => [item.id, item])),
    settled: await loadSettled(company),
    others: Object.fromEntries(stored.filter((entry) => !isOwn(entry))),
  };
}

/** Writes the queue and, with it, the table that the pages show. */
export async function saveItems(queue: StoredItems, company: Company): Promise<void> {
  const { items, others } = queue;
  const left = leaveQueue(items, queue.settled, company);
  const records = { ...others };
  const rows: Record<string, ReturnType<typeof toUiQueueItem>> = {};
  let last = 0;
  for (const item of items.values()) {
    item.seq ??= last + 1;
    last = Math.max(last, item.seq);
    item.company_id = company.id;
    records[nameFor(others, item.id, company)] = item;
    rows[item.id] = toUiQueueItem(item);
  }
  await storageSet(localArea(), { ...left.records, [KEY_LOCAL_QUEUE]: records, [KEY_Q_ITEMS]: rows });
  queue.settled = left.settled;
}
