import { belongsTo, type Company, nameFor } from '../../company/company';
import { PART_SIZE } from '../../queue/parts';
import { KEY_TABLE_PAINTER, Q_ITEM_KEYS } from '../../queue/records';
import { chain } from '../../shared/chain';
import { extVersion } from '../../shared/ext-version';
import { pause } from '../../shared/pause';
import { fieldsOf } from '../../shared/records';
import { localArea, storageGet, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { nameSellers } from './name-sellers';
import { LOCAL_QUEUE_KEYS, type LocalQueueItem, storedItem } from './records';
import { toUiQueueItem } from './row';
import { leavingItems, settledRecords } from './settled';

/** Everything that reads the stored queue to change it, one after another, whichever adapter it is. */
export const queueTurn = chain();

/** Between two of the records, so that open pages answer their owner while they take them in. */
const BREATH_MS = 50;

type Records = Readonly<Record<string, LocalQueueItem>>;

export interface StoredItems {
  /** The company's invoices by their id, oldest first. */
  items: Map<string, LocalQueueItem>;
  /**
   * By id, what is on the disk, and in which of the queue's records. An invoice never moves to another
   * one: each record is written by itself, and an end between two of them loses and doubles nothing.
   */
  written: Map<string, { part: number; text: string }>;
  /** Those of other companies, record by record; they stay untouched. */
  others: readonly Records[];
  /** Which of this worker's writes it was read after, or made itself. */
  write: number;
}

let lastWrite = 0;
export const UNREAD = -1;

/** Reads the queue anew where another adapter has written it since: its steps must not be undone. */
export async function refreshItems(queue: StoredItems, company: Company): Promise<void> {
  if (queue.write !== lastWrite) Object.assign(queue, await loadItems(company));
}

export async function loadItems(company: Company): Promise<StoredItems> {
  const write = lastWrite;
  const stored = await storageGet(localArea(), LOCAL_QUEUE_KEYS);
  const isOwn = ([, item]: [string, unknown]) => belongsTo(fieldsOf(item), company);
  const parts = LOCAL_QUEUE_KEYS.map((key) => Object.entries(stored[key] ?? {}));
  const own = parts.flatMap((entries, part) =>
    entries.filter(isOwn).flatMap(([, record]) => {
      const item = storedItem(record);
      return item ? [{ item, part }] : [];
    }),
  );
  // The browser gives keys that look like numbers before all others.
  own.sort((a, b) => (a.item.seq ?? Number.MAX_VALUE) - (b.item.seq ?? Number.MAX_VALUE));
  const written = new Map(own.map(({ item, part }) => [item.id, { part, text: JSON.stringify(item) }]));
  const items = new Map(own.map(({ item }) => [item.id, item]));
  await nameSellers(items.values(), company);
  return {
    items,
    written,
    others: parts.map((entries) => Object.fromEntries(entries.filter((entry) => !isOwn(entry)))),
    write,
  };
}

/** Writes what changed, each record in one step with the table that the pages show, if it is this queue's. */
export async function saveItems(queue: StoredItems, company: Company, isShown = true): Promise<void> {
  const { items, written } = queue;
  prepare(queue, company);
  const leaving = leavingItems(items.values());
  const changed = new Set<number>();
  for (const [id, { part }] of written) {
    if (items.has(id)) continue;
    written.delete(id);
    changed.add(part);
  }
  for (const item of items.values()) {
    const { part, text } = written.get(item.id)!;
    if (leaving.has(item) || text !== JSON.stringify(item)) changed.add(part);
  }
  if (changed.size > 0) queue.write = ++lastWrite;
  for (const part of changed) {
    if (changed.size > 1) await pause(BREATH_MS);
    await writePart(queue, part, { leaving, company, isShown });
  }
}

/** Numbers new invoices and gives each the first record with room. */
function prepare({ items, written, others }: StoredItems, company: Company): void {
  const sizes = others.map((records) => Object.keys(records).length);
  for (const { part } of written.values()) sizes[part]! += 1;
  let last = 0;
  for (const item of items.values()) {
    item.company_id = company.id;
    item.seq ??= last + 1;
    last = Math.max(last, item.seq);
    if (written.has(item.id)) continue;
    const free = sizes.findIndex((size) => size < PART_SIZE);
    const part = free < 0 ? sizes.length - 1 : free;
    sizes[part]! += 1;
    written.set(item.id, { part, text: '' });
  }
}

async function writePart(
  { items, written, others }: StoredItems,
  part: number,
  { leaving, company, isShown }: { leaving: ReadonlySet<LocalQueueItem>; company: Company; isShown: boolean },
): Promise<void> {
  const own = itemsIn(part, { items, written });
  const staying = own.filter((item) => !leaving.has(item));
  const left = own.filter((item) => leaving.has(item));
  const named = staying.map((item) => [nameFor(others[part]!, item.id, company), item]);
  await storageSet(localArea(), {
    ...settledRecords(left, company),
    [LOCAL_QUEUE_KEYS[part]!]: { ...others[part], ...Object.fromEntries(named) },
    ...(isShown && { [Q_ITEM_KEYS[part]!]: rowsOf(staying) }),
  });
  for (const item of staying) written.set(item.id, { part, text: JSON.stringify(item) });
  for (const { id } of left) {
    items.delete(id);
    written.delete(id);
  }
}

function itemsIn(part: number, { items, written }: Pick<StoredItems, 'items' | 'written'>) {
  return [...items.values()].filter(({ id }) => written.get(id)?.part === part);
}

/** Writes the whole table where another account, or another version of this program, painted the present one. */
export async function repaintTable(queue: StoredItems, company: Company): Promise<void> {
  const painter = `${company.id} ${extVersion()}`;
  if ((await storedRecord(KEY_TABLE_PAINTER)) === painter) return;
  const used = new Set(Array.from(queue.written.values(), ({ part }) => part));
  // An end after this leaves a table that nobody has painted.
  const unused = Q_ITEM_KEYS.filter((_, part) => !used.has(part));
  await storageRemove(localArea(), [KEY_TABLE_PAINTER, ...unused]);
  for (const part of used)
    await storageSet(localArea(), { [Q_ITEM_KEYS[part]!]: rowsOf(itemsIn(part, queue)) });
  await storageSet(localArea(), { [KEY_TABLE_PAINTER]: painter });
}

/** The account server's queue must not show the invoices that this device kept. False where it showed none. */
export async function clearTable(): Promise<boolean> {
  if (!(await storedRecord(KEY_TABLE_PAINTER))) return false;
  await storageRemove(localArea(), [KEY_TABLE_PAINTER, ...Q_ITEM_KEYS]);
  return true;
}

function rowsOf(items: readonly LocalQueueItem[]) {
  return Object.fromEntries(items.map((item) => [item.id, toUiQueueItem(item)]));
}
