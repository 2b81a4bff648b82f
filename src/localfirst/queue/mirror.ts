import { isPulled } from '../../queue/item';
import type { Fields } from '../../shared/records';
import { QUEUE_AD } from '../crypto/labels';
import { copyName, sealedCopy } from '../server-copies';
import type { LocalQueue } from './local-queue';
import type { LocalQueueItem, LocalStatus } from './records';

const OWN_SOURCES = ['excel', 'manual'];
const AT_ONCE = 200;

/** Gives an item its next status, and tells the company's other devices. */
export async function moveTo(
  queue: LocalQueue,
  item: LocalQueueItem,
  status: LocalStatus,
  fields: Partial<LocalQueueItem> = {},
) {
  Object.assign(item, { status, ...fields });
  await publish(queue, item);
  return { ok: true as const, id: item.id, status };
}

/** Encrypts an item's present state for the company's other devices. */
export async function publish(
  queue: LocalQueue,
  item: LocalQueueItem,
  uuidHash: readonly number[] | null = item.uuid_h,
): Promise<void> {
  item.ver += 1;
  await copy(queue, item, uuidHash);
}

/** Sends anew what the account server missed, of some invoices at a time; the next refresh goes on. */
export async function publishMissed(
  queue: LocalQueue,
  isHeld: (name: string, state: string) => boolean,
): Promise<void> {
  // An invoice and a receipt of one number have one entry.
  const items = new Map<string, LocalQueueItem>();
  for (const item of queue.items.values()) {
    const { coll, name } = entryOf(item);
    items.set(copyName(coll, name), item);
  }
  const missed = [...items].filter(([name, { ver }]) => !isHeld(name, String(ver)));
  for (const [, item] of missed.slice(0, AT_ONCE)) await copy(queue, item, item.uuid_h);
}

async function copy(queue: LocalQueue, item: LocalQueueItem, uuidHash: readonly number[] | null) {
  const { coll, name } = entryOf(item);
  const view = { ...syncView(item, name), ...(uuidHash && { uuid_h: uuidHash }) };
  await send(queue, coll, name, view, String(item.ver));
}

function entryOf(item: LocalQueueItem): { coll: string; name: string } {
  const { doc_key, internal_id } = item;
  return isPulled(item)
    ? { coll: 'decisions', name: doc_key || internal_id }
    : { coll: 'queue', name: internal_id };
}

/** A pulled invoice is known to its source: only the owner's decision on it is worth keeping. */
function syncView(item: LocalQueueItem, name: string): Fields {
  const { status, attempt, source, content_hash, doc_kind, document, problems } = item;
  if (isPulled(item)) return { doc_key: name, content_hash, decision: status, attempt };
  if (!OWN_SOURCES.includes(source)) return { status, attempt };
  return {
    status,
    attempt,
    source,
    doc_kind,
    ...(document && { document }),
    ...(problems.length > 0 && { problems }),
  };
}

export async function send(
  { session, epoch, outbox }: LocalQueue,
  coll: string,
  name: string,
  view: Fields,
  state: string,
): Promise<void> {
  outbox.push(await sealedCopy(session, epoch, { coll, name, state, ad: QUEUE_AD }, view));
}
