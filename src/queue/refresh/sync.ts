import { KEY_TOKEN } from '../../core/account/account-record';
import { accountApplied } from '../../core/account/runtime';
import { listOf } from '../../shared/records';
import { localArea, storageGet, storageSet, storedRecord } from '../../shared/storage';
import { failureText } from '../../shared/text';
import { runnerGetQueueAdapter } from '../adapter';
import { runAutomaticSteps } from '../approval/automatic-steps';
import { changeItems, type ItemTable, inQueueTurn, pruneItems, queueItems } from '../items-store';
import type { SyncReply } from '../messages';
import { getMode } from '../mode';
import { KEY_Q_CURSOR, KEY_Q_NOTIFIED, KEY_Q_SYNC, type QueueItem } from '../records';
import { compactItem } from '../server/compact-item';
import { erpCall } from '../server/erp-call';
import { readFeed } from './feed';
import { raiseInvoiceNotifications } from './new-invoice-notices';

const KEEP_NOTIFIED = 3000;

let running: Promise<SyncReply> | null = null;

/** The one refresh of the queue; whoever asks during it gets its answer. Never rejects. */
export function qSync(): Promise<SyncReply> {
  running ??= refresh()
    .catch(
      (failure): SyncReply => ({
        ok: false,
        error: 'INTERNAL',
        detail: failureText(failure),
      }),
    )
    .finally(() => {
      running = null;
    });
  return running;
}

async function refresh(): Promise<SyncReply> {
  await accountApplied();
  const stored = await storageGet(localArea(), [KEY_TOKEN, KEY_Q_CURSOR]);
  const token = stored[KEY_TOKEN];
  if (!token) return { ok: false, error: 'NOT_LINKED' };
  const adapter = runnerGetQueueAdapter();
  if (adapter) {
    const { length } = await adapter.reload();
    await runAutomaticSteps(await getMode(), false);
    return { ok: true, local: true, total: length };
  }

  const feed = await readFeed(stored[KEY_Q_CURSOR] ?? '');
  if (!feed.ok) return feed;
  const before = await queueItems();
  const table = await erpCall('GET');
  const listed = table.ok ? listOf(table.body.items).map(compactItem) : [];
  const mode = await getMode();

  const announced = await takeIn(feed.items, listed, before, token);
  // Another account was linked meanwhile.
  if (!announced) return refresh();
  await raiseInvoiceNotifications(announced, mode);
  // Last: an earlier end of the worker has the same invoices read again, and none is announced twice.
  await inQueueTurn(async () => {
    if (await isLinked(token))
      await storageSet(localArea(), {
        [KEY_Q_CURSOR]: feed.cursor,
        [KEY_Q_SYNC]: { at: Date.now(), ok: table.ok, new_count: announced.length },
      });
  });
  const automatic = await runAutomaticSteps(mode, table.ok);
  return { ok: true, new_count: announced.length, list_ok: table.ok, ...automatic };
}

/**
 * Puts what the server sent into the table, and gives the invoices that no notice has told of. They
 * count as told before the first notice is raised. Null when the table is another account's by now.
 */
async function takeIn(
  fresh: readonly QueueItem[],
  listed: readonly QueueItem[],
  before: ItemTable,
  token: string,
): Promise<QueueItem[] | null> {
  const notified = (await storedRecord(KEY_Q_NOTIFIED)) ?? [];
  const unknown = new Map(fresh.map((item) => [item.id, item]));
  for (const id of ['', ...notified]) unknown.delete(id);

  let isOurs = false;
  await changeItems(async (items) => {
    isOurs = await isLinked(token);
    if (!isOurs) return false;
    for (const item of listed) {
      // The owner or the run may have moved it on while the server's answer was on its way.
      const now = items.get(item.id);
      const then = before.get(item.id);
      const isMoved = now?.status !== then?.status || now?.legacy !== then?.legacy;
      if (item.id && !isMoved) items.set(item.id, item);
    }
    for (const item of fresh) if (item.id && !items.has(item.id)) items.set(item.id, item);
    pruneItems(items);
    return { [KEY_Q_NOTIFIED]: [...notified, ...unknown.keys()].slice(-KEEP_NOTIFIED) };
  });
  return isOurs ? [...unknown.values()] : null;
}

async function isLinked(token: string): Promise<boolean> {
  return (await storedRecord(KEY_TOKEN)) === token;
}
