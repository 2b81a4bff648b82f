import { textHashOf } from '../../shared/content-hash';
import type { Failure } from '../../shared/messages';
import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { LocalQueueItem } from './records';

const LONGEST_KEY = 120;

/** The key under which an item is queued: the same for the same given key, and never long. */
export async function normalizeItemKey(rawKey: unknown): Promise<string> {
  const key = asText(rawKey).trim();
  return key.length <= LONGEST_KEY ? key : `h:${await textHashOf(key)}`;
}

/** A sale's id at its source, and that of an invoice that it became under a number of its own. */
export function idAnew(id: string, internal_id: string): string {
  return `${id}${ANEW}${encodeURIComponent(internal_id)}`;
}

export function idAtSource(id: string): string {
  return id.split(ANEW)[0]!;
}

const ANEW = '#';

/** Over one connection: its system numbers each of its invoices once. */
export function cameTogether(one: Came, other: Came): boolean {
  const start = one.id.slice(0, one.id.lastIndexOf(':') + 1);
  return start.startsWith(`${one.source}:`) && (other.source_id ?? other.id).startsWith(start);
}

type Came = Pick<LocalQueueItem, 'id' | 'source' | 'source_id'>;

/** What was queued once may come again, but not with another content under the same key. */
export function checkReplayContent(
  existing: unknown,
  newContentHash: unknown,
): { ok: true } | (Failure & { status: 409 }) {
  const held = fieldsOf(existing).content_hash;
  if (!held || !newContentHash || held === newContentHash) return { ok: true };
  return { ok: false, status: 409, error: 'CONTENT_MISMATCH' };
}
