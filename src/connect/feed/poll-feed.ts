import { checkReplayContent, normalizeItemKey } from '../../localfirst/queue/item-identity';
import { contentHashOf } from '../../shared/content-hash';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { httpsOnly } from '../pull/address';
import { askOutside, type Fetch } from '../pull/ask-outside';
import type { PulledItem } from '../pull/pulled-item';

interface PollOptions {
  /** Where the last answer ended; not sent without one. */
  since?: unknown;
  fetch?: Fetch;
  /** What is queued already, by key. */
  existingById?: { get(key: string): unknown } | Fields;
}

type Conflict = Failure & { id: string; status: 409 };

type FeedPoll =
  { ok: true; items: PulledItem[]; conflicts: Omit<Conflict, 'ok'>[]; cursor: string | null } | Failure;

/**
 * Reads what a small program of the owner serves as JSON. It mostly runs on this very computer, so it
 * may be asked without encryption there. Rejects when it can't be reached or doesn't answer in JSON.
 */
export async function pollFeed(
  { url, token }: { url?: unknown; token?: unknown },
  { since, fetch: fetchFn, existingById }: PollOptions = {},
): Promise<FeedPoll> {
  const address = httpsOnly(url, { allowLoopbackHttp: true });
  if (!address.ok) return address;
  const asked = new URL(address.url);
  if (since !== undefined && since !== null && since !== '') asked.searchParams.set('since', asText(since));
  const headers: HeadersInit = token ? { Authorization: `Bearer ${asText(token)}` } : {};
  const response = await askOutside(asked.href, { headers }, fetchFn);
  if (!response.ok) return { ok: false, error: `FEED_HTTP_${response.status}` };
  const body: unknown = await response.json();

  const items: PulledItem[] = [];
  const conflicts: Omit<Conflict, 'ok'>[] = [];
  for (const [place, entry] of listOf(isFields(body) ? body.items : body).entries()) {
    const item = await queuedItem(fieldsOf(entry), place);
    const replay = checkReplayContent(heldItem(existingById, item.id), item.content_hash);
    if (replay.ok) items.push(item);
    else conflicts.push({ id: item.id, status: replay.status, error: replay.error });
  }
  return { ok: true, items, conflicts, cursor: asText(fieldsOf(body).cursor) || null };
}

async function queuedItem(item: Fields, place: number): Promise<PulledItem> {
  const document = isFields(item.document) ? item.document : item;
  const number = asText(item.internal_id) || asText(document.internalID) || asText(document.internalId);
  const id = await normalizeItemKey(item.id || number || `feed-${place}`);
  return {
    id,
    internal_id: number || id,
    source: 'feed',
    status: 'review',
    doc_kind: item.doc_kind === 'receipt' ? 'receipt' : 'invoice',
    content_hash: asText(item.content_hash) || (await contentHashOf(document)),
    document,
  };
}

function heldItem(existing: PollOptions['existingById'], key: string): unknown {
  if (!existing) return undefined;
  if (typeof existing.get === 'function') return (existing as { get(key: string): unknown }).get(key);
  return Object.hasOwn(existing, key) ? (existing as Fields)[key] : undefined;
}
