import { toBase64 } from '../../shared/bytes';
import type { Fields } from '../../shared/records';
import { utf8 } from '../crypto/ciphers';
import { QUEUE_AD } from '../crypto/labels';
import type { LocalQueue } from './local-queue';
import type { LocalQueueItem, LocalStatus } from './records';

const CONNECTORS = ['odoo', 'woo', 'feed'];
const OWN_SOURCES = ['excel', 'manual'];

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
  const isPulled = CONNECTORS.includes(item.source);
  const coll = isPulled ? 'decisions' : 'queue';
  const name = isPulled ? item.doc_key || item.internal_id : item.internal_id;
  const view = { ...syncView(item, name), ...(uuidHash && { uuid_h: uuidHash }) };
  await send(queue, coll, name, view, item.ver);
  item.ver += 1;
}

/** A pulled invoice is known to its source: only the owner's decision on it is worth keeping. */
function syncView(item: LocalQueueItem, name: string): Fields {
  const { status, attempt, source, content_hash, doc_kind, document, problems } = item;
  if (CONNECTORS.includes(source)) return { doc_key: name, content_hash, decision: status, attempt };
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
  baseVer: number,
): Promise<void> {
  const blob = await session.seal(utf8(JSON.stringify(view)), utf8(QUEUE_AD));
  const key_h = await session.keyH(coll, name);
  outbox.push({ scope: 'c', coll, key_h, blob: toBase64(blob), base_ver: baseVer, cdk_ver: epoch });
}
