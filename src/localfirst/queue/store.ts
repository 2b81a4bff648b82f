import { KEY_Q_ITEMS } from '../../queue/records';
import { chain } from '../../shared/chain';
import { fieldsOf } from '../../shared/records';
import { localArea, storageGet, storageSet } from '../../shared/storage';
import { belongsTo, type Company, nameFor } from '../company';
import { KEY_LOCAL_QUEUE, type LocalQueueItem, storedItem } from './records';
import { toUiQueueItem } from './row';
import { leaveQueue, loadSettled, type SettledInvoice } from './settled';

/** Everything that reads the stored queue to change it, one after another, whichever adapter it is. */
export const queueTurn = chain();

type Records = Readonly<Record<string, LocalQueueItem>>;

/**
 * Beside a long queue, which takes seconds to write, those of its invoices that changed since it was
 * written whole. Empty for a short one.
 */
const KEY_LOCAL_QUEUE_CHANGES = 'quorvalen_local_queue_changes';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_LOCAL_QUEUE_CHANGES]: Records;
  }
}

const LONG_QUEUE = 60;
const CHANGES_MAX = 100;

export interface StoredItems {
  /** The company's invoices by their id, oldest first. */
  items: Map<string, LocalQueueItem>;
  /** Those that have left the queue. */
  settled: readonly SettledInvoice[];
  /** Those of other companies as they are stored; they stay untouched. */
  others: Records;
  /** By id, what is on the disk. */
  written: Map<string, string>;
  changes: Records;
}

let lastWriter: StoredItems | null = null;

/** Reads the queue anew where another adapter has written it since: its steps must not be undone. */
export async function refreshItems(queue: StoredItems, company: Company): Promise<void> {
  if (lastWriter && lastWriter !== queue) Object.assign(queue, await loadItems(company));
}

export async function loadItems(company: Company): Promise<StoredItems> {
  const { [KEY_LOCAL_QUEUE]: whole, [KEY_LOCAL_QUEUE_CHANGES]: changes = {} } = await storageGet(
    localArea(),
    [KEY_LOCAL_QUEUE, KEY_LOCAL_QUEUE_CHANGES],
  );
  const stored = Object.entries({ ...whole, ...changes });
  const isOwn = ([, item]: [string, unknown]) => belongsTo(fieldsOf(item), company);
  const own = stored.filter(isOwn).flatMap(([, item]) => storedItem(item) ?? []);
  // The browser gives keys that look like numbers before all others.
  const inOrder = own.toSorted((a, b) => (a.seq ?? Number.MAX_VALUE) - (b.seq ?? Number.MAX_VALUE));
  return {
    items: new Map(inOrder.map((item) => [item.id, item])),
    settled: await loadSettled(company),
    others: Object.fromEntries(stored.filter((entry) => !isOwn(entry))),
    written: new Map(inOrder.map((item) => [item.id, JSON.stringify(item)])),
    changes,
  };
}

/**
 * Writes the queue, with the table that the pages show if it is this one's. Of a long queue only the
 * changes are written, unless it is wanted whole; true then.
 */
export async function saveItems(
  queue: StoredItems,
  company: Company,
  { isShown = true, isWanted = false } = {},
): Promise<boolean> {
  const { items, others, written } = queue;
  const left = leaveQueue(items, queue.settled, company);
  const records: Record<string, LocalQueueItem> = { ...others };
  const changed: Record<string, LocalQueueItem> = {};
  const texts = new Map<string, string>();
  let last = 0;
  for (const item of items.values()) {
    item.seq ??= last + 1;
    last = Math.max(last, item.seq);
    item.company_id = company.id;
    const name = nameFor(others, item.id, company);
    records[name] = item;
    texts.set(item.id, JSON.stringify(item));
    if (texts.get(item.id) !== written.get(item.id)) changed[name] = item;
  }
  const changes = { ...queue.changes, ...changed };
  const isLong = items.size > LONG_QUEUE && Object.keys(changes).length <= CHANGES_MAX;
  const isWhole = isWanted || !isLong || left.settled !== queue.settled;
  if (!isWhole) await storageSet(localArea(), { [KEY_LOCAL_QUEUE_CHANGES]: changes });
  else
    await storageSet(localArea(), {
      ...left.records,
      [KEY_LOCAL_QUEUE]: records,
      ...(Object.keys(changes).length > 0 && { [KEY_LOCAL_QUEUE_CHANGES]: {} }),
      ...(isShown && { [KEY_Q_ITEMS]: rowsOf(items.values()) }),
    });
  lastWriter = queue;
  Object.assign(queue, { settled: left.settled, written: texts, changes: isWhole ? {} : changes });
  return isWhole;
}

export function rowsOf(items: Iterable<LocalQueueItem>) {
  return Object.fromEntries(Array.from(items, (item) => [item.id, toUiQueueItem(item)]));
}
