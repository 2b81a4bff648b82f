import { KEY_TOKEN } from '../core/account/account-record';
import { chain } from '../shared/chain';
import { textOf } from '../shared/records';
import { localArea, type StoredRecords, storageGet, storageSet, storedRecord } from '../shared/storage';
import { KEY_Q_ITEMS, Q_ITEM_KEYS, type QueueItem, tableOf } from './records';

/** The stored queue table, as whoever changes it in the worker reaches it. */

const KEEP_ITEMS = 600;

/** Also for what must not come between a change of the table and a new account. */
export const inQueueTurn = chain();

/** By id. Ids come from outside, and a plain object would seem to hold some that it doesn't. */
export type ItemTable = Map<string, QueueItem>;

export async function queueItems(): Promise<ItemTable> {
  return new Map(Object.entries(await storedTable()));
}

export async function storedTable(): Promise<Record<string, QueueItem>> {
  return tableOf(await storageGet(localArea(), Q_ITEM_KEYS));
}

/** Empty once another account is linked, whose invoices may have the same numbers. */
export async function tableOfAccount(token: string): Promise<ItemTable> {
  const stored = await storageGet(localArea(), [KEY_TOKEN, ...Q_ITEM_KEYS]);
  return new Map(stored[KEY_TOKEN] === token ? Object.entries(tableOf(stored)) : []);
}

/**
 * Changes the table of the account server's queue, which fits into one record. The change gets it as it
 * stands, and nobody else writes it meanwhile. It gives the records to write in the same step, or false
 * when there is nothing to write.
 */
export function changeItems(
  change: (items: ItemTable) => Partial<StoredRecords> | false | Promise<Partial<StoredRecords> | false>,
): Promise<void> {
  return inQueueTurn(async () => {
    const items = new Map(Object.entries((await storedRecord(KEY_Q_ITEMS)) ?? {}));
    const beside = await change(items);
    if (beside) await storageSet(localArea(), { ...beside, [KEY_Q_ITEMS]: Object.fromEntries(items) });
  });
}

/** The server refuses so what it has gone on with, or no longer knows. */
const GONE_ON: readonly unknown[] = ['INVALID_ITEM_STATE', 'ITEM_NOT_FOUND'];

/** Nothing but such a refusal tells what became of an invoice that the server's table no longer lists. */
export function dropGone(items: ItemTable, refusals: readonly { id?: unknown; error?: unknown }[]): boolean {
  const gone = refusals.filter(({ id, error }) => GONE_ON.includes(error) && items.get(textOf(id))?.unlisted);
  for (const { id } of gone) items.delete(textOf(id));
  return gone.length > 0;
}

/** Nothing more is to be done about these. */
const THROUGH: readonly (string | undefined)[] = ['valid', 'cancelled', 'rejected'];

/** Drops the oldest of a table that has grown too long. */
export function pruneItems(items: ItemTable): void {
  const newestFirst = [...items.values()].sort((a, b) => (b.seq ?? 0) - (a.seq ?? 0));
  const through = newestFirst.slice(KEEP_ITEMS).filter(({ status }) => THROUGH.includes(status));
  for (const { id } of through) items.delete(id);
}
