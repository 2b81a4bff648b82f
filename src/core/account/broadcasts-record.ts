import { type Fields, isFields, textOf } from '../../shared/records';

/** A message of the system's maker to its users; fields beyond these two stand as the server sent them. */
export type Broadcast = Fields & { id: string; title_ar: string };

export interface BroadcastsRecord {
  items: Broadcast[];
  fetched_at: number;
}

export const KEY_BROADCASTS = 'quorvalen_broadcasts';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_BROADCASTS]: BroadcastsRecord;
  }
}

export function isBroadcast(item: unknown): item is Broadcast {
  return isFields(item) && typeof item.id === 'string' && typeof item.title_ar === 'string';
}

/** When the message has had its time; not-a-number when it names no time. Without a zone it means UTC. */
export function broadcastEnd({ ends_at }: Fields): number {
  const text = textOf(ends_at).trim();
  if (!/^\d{4}-\d\d-\d\d/.test(text)) return Number.NaN;
  const isZoneless = /[T ]\d\d:\d\d[\d:.]*$/i.test(text);
  return Date.parse(isZoneless ? `${text}Z` : text);
}
