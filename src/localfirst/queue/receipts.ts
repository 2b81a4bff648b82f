import type { Refusal, VerdictReport } from '../../queue/invoice-queue';
import { textOf } from '../../shared/records';
import { announceFences, claimFences, giveBackFences } from './fences';
import { type LocalQueue, NO_SERVER } from './local-queue';
import type { LocalQueueItem } from './records';
import { reportReceipt, setPortalStatus } from './reports';
import { settledAmong } from './settled';

/**
 * E-receipts keep their status until the portal has them: the run's own record says what is on its way. Their
 * fences keep another device from sending them, too. They come by the hundred, so several are asked about at once.
 */
const AT_ONCE = 10;

/** Why some of them can't be claimed, by id. A claim is stored before it is announced, so none is ever lost. */
export async function claimReceipts(
  queue: LocalQueue,
  ids: readonly string[],
): Promise<Map<string, Refusal>> {
  const refused = new Map<string, Refusal>();
  await each(queue, ids, async (item) => {
    if (isOffline(refused)) return void refused.set(item.id, { error: NO_SERVER[0]! });
    const { refusal, isContested } = await claimFences(queue, item);
    if (refusal) return void refused.set(item.id, refusal);
    item.claimed_at = Date.now();
    if (isContested) refused.set(item.id, { error: 'LEASED', isOtherKind: true });
  });
  return refused;
}

/** From here on no other device sends them, however long the outcome takes. */
export async function announceReceipts(
  queue: LocalQueue,
  ids: readonly string[],
): Promise<Map<string, Refusal>> {
  const refused = new Map<string, Refusal>();
  await each(queue, ids, async (item) => {
    const { ok, error } = await announceFences(queue, item);
    if (!ok) refused.set(item.id, { error: textOf(error) || 'POSTING_FAILED' });
  });
  return refused;
}

/** The portal took none of them. A fence of which that can't be said now stays this device's. */
export function takeBackReceipts(queue: LocalQueue, ids: readonly string[]): Promise<void> {
  return each(queue, ids, async (item) => {
    // Another device may send it from here on, and an approval must not open the fence for a second time.
    if ((await giveBackFences(queue, item)).ok) delete item.claimed_at;
  });
}

/** The portal took them. Whatever the account server makes of it, they are through here. */
export async function reportReceipts(
  queue: LocalQueue,
  receipts: readonly { id: string; uuid: string }[],
): Promise<void> {
  const uuids = new Map(receipts.map(({ id, uuid }) => [id, uuid]));
  await each(queue, [...uuids.keys()], (item) => reportReceipt(queue, item, uuids.get(item.id)!));
}

/** One that left the queue once it was sent comes back when the portal finds it invalid. */
export async function judgeReceipts(
  queue: LocalQueue,
  verdicts: readonly VerdictReport[],
): Promise<Set<string>> {
  const named = (id: string) => ({ id, internal_id: '', doc_kind: 'receipt' as const });
  const settled = await settledAmong(
    verdicts.map(({ id }) => named(id)),
    queue.company,
  );
  const known = new Set<string>();
  for (const { id, status, uuid, errors } of verdicts) {
    const held = queue.items.get(id);
    const item = held ?? settled(named(id));
    // The verdict on an older attempt, or on another account's receipt.
    if (!item || (item.uuid && item.uuid !== uuid)) continue;
    known.add(id);
    if (!held && status === 'valid') continue;
    queue.items.set(id, item);
    await setPortalStatus(queue, id, status, { uuid, errors });
  }
  return known;
}

const isOffline = (refused: ReadonlyMap<string, Refusal>) =>
  [...refused.values()].some(({ error }) => NO_SERVER.includes(error));

async function each(
  { items }: LocalQueue,
  ids: readonly string[],
  change: (item: LocalQueueItem) => Promise<unknown>,
): Promise<void> {
  const known = ids.flatMap((id) => items.get(id) ?? []);
  for (let start = 0; start < known.length; start += AT_ONCE)
    await Promise.all(known.slice(start, start + AT_ONCE).map(change));
}
