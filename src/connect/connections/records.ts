import type { Fields } from '../../shared/records';

/** What this device can read itself: `connected-systems.ts` tells how. */
export type ConnectionKind = 'odoo' | 'woocommerce' | 'json_local';

/** A connected system of the owner's, as it is kept on this device; never with its credentials. */
export interface ConnectionRow {
  id: string;
  kind: ConnectionKind;
  /** Whose it is; one saved by an older version may lack it. */
  company_id?: string;
  /** One that still needs its last step is not read. */
  status: 'connected' | 'needs_setup';
  /** The settings by kind. */
  summary: Fields;
  url: string;
  /** Where the next pull starts: the newest change that was read, or the feed's own mark. */
  cursor: string | null;
  /** The shop's page at which a long pull stopped; 0 for none. */
  cursor_page?: number;
  /** The version of this program that last read it: a new one may read better what a problem holds. */
  read_by?: string;
  /** ISO 8601. */
  last_sync_at: string;
  invoices_received: number;
  /** Why the last poll failed; empty after a good one. */
  last_error?: string;
}

/** `last_error` where the browser's owner has not allowed it yet to reach the system. */
export const NO_HOST_ACCESS = 'NO_HOST_ACCESS';

/** One row for each kind and company. */
export const KEY_CONNECT_CONNS = 'quorvalen_connect_conns';

/** Which system each of a company's ids stands for, also once it is disconnected. */
export const KEY_CONNECT_SOURCES = 'quorvalen_connect_sources';

/** How many invoices came in on a day, by whichever road. */
export const KEY_CONNECT_RECEIVED = 'quorvalen_connect_received';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_CONNECT_CONNS]: ConnectionRow[];
    [KEY_CONNECT_SOURCES]: Record<string, string>;
    [KEY_CONNECT_RECEIVED]: { day: string; count: number; company_id: string };
  }
}
