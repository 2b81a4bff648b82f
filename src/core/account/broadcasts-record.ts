import type { Fields } from '../../shared/records';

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
