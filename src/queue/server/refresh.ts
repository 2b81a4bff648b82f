import { KEY_TOKEN } from '../../core/account/account-record';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { KEY_SUBMITTED } from '../../submissions/records';
import type { RefreshReply } from '../invoice-queue';
import { heldIfCorrected } from '../item';
import { changeItems, type ItemTable, inQueueTurn, pruneItems, queueItems } from '../items-store';
import { getMode } from '../mode';
import { KEY_Q_CURSOR, KEY_Q_NOTIFIED, KEY_Q_SYNC, type QueueItem } from '../records';
import { enteredItems } from '../status';
import { compactItem } from './compact-item';
import { type AskErp, erpCall } from './erp-call';
import { readFeed } from './feed';
import { raiseInvoiceNotifications } from './new-invoice-notices';

/** Another account was linked while its queue was read. */
export const OTHER_ACCOUNT = 'OTHER_ACCOUNT';

const KEEP_NOTIFIED = 3000;

let running: { token: string; done: Promise<RefreshReply> } | null = null;

/** Reads the account server's queue into the table; whoever asks meanwhile gets the same answer. */
export function refreshTable(token: string): Promise<RefreshReply> {
  if (running?.token === token) return running.done;
  const own = {
    token,
    done: refresh(token).finally(() => {
      if (running === own) running = null;
    }),
  };
  running = own;
  return own.done;
}

async function refresh(token: string): Promise<RefreshReply> {
  const ask: AskErp = (method, fields) => erpCall(method, fields, token);
  const feed = await readFeed(ask, (await storedRecord(KEY_Q_CURSOR)) ?? '');
  if (!feed.ok) return feed;
  const before = await queueItems();
  const table = await ask('GET');
  const listed = table.ok && Array.isArray(table.body.items) ? table.body.items.map(compactItem) : null;

  const announced = await takeIn(feed.items, listed, before, token);
  if (!announced) return { ok: false, error: OTHER_ACCOUNT };
  await raiseInvoiceNotifications(announced, await getMode());
  // Last: an earlier end of the worker has the same invoices read again, and none is announced twice.
  await inQueueTurn(async () => {
    if (await isLinked(token))
      await storageSet(localArea(), {
        [KEY_Q_CURSOR]: feed.cursor,
        [KEY_Q_SYNC]: { at: Date.now(), ok: listed !== null, new_count: announced.length },
      });
  });
  return { ok: true, new_count: announced.length, list_ok: listed !== null };
}

/**
 * Puts what the server sent into the table, and gives the invoices that no notice has told of. They
 * count as told before the first notice is raised. Null when the table is another account's by now.
 */
async function takeIn(
  fresh: readonly QueueItem[],
  listed: readonly QueueItem[] | null,
  before: ItemTable,
  token: string,
): Promise<QueueItem[] | null> {
  const notified = (await storedRecord(KEY_Q_NOTIFIED)) ?? [];
  const entered = enteredItems((await storedRecord(KEY_SUBMITTED)) ?? {});
  const unknown = new Map(fresh.map((item) => [item.id, item]));
  for (const id of ['', ...notified]) unknown.delete(id);

  let isOurs = false;
  await changeItems(async (items) => {
    isOurs = await isLinked(token);
    if (!isOurs) return false;
    const unlisted = new Map(listed && items);
    for (const item of listed ?? []) {
      unlisted.delete(item.id);
      // The owner or the run may have moved it on while the server's answer was on its way.
      const now = items.get(item.id);
      const then = before.get(item.id);
      const isMoved = now?.status !== then?.status || now?.legacy !== then?.legacy;
      if (item.id && !isMoved) items.set(item.id, heldIfCorrected(item, now));
    }
    // Whoever has submitted it hears what the portal finds.
    for (const item of unlisted.values())
      if (item.status === 'submitted' && !entered(item)) items.delete(item.id);
      else items.set(item.id, { ...item, unlisted: true });
    for (const item of fresh) if (item.id && !items.has(item.id)) items.set(item.id, item);
    pruneItems(items);
    return { [KEY_Q_NOTIFIED]: [...notified, ...unknown.keys()].slice(-KEEP_NOTIFIED) };
  });
  return isOurs ? [...unknown.values()] : null;
}

async function isLinked(token: string): Promise<boolean> {
  return (await storedRecord(KEY_TOKEN)) === token;
}
