import type { Problem } from '../documents/problem-codes';
import type { TaxDocument } from '../documents/tax-document';
import type { KeptTotal, SourceTotal } from '../documents/total-problem';
import type { Stored } from '../shared/storage';
import { type FurtherPart, partKeys } from './parts';
import type { Referring } from './referred';

/** The invoice queue as it is stored for the pages, whichever queue its items come from. */

export type QueueStatus =
  | 'queued_review'
  | 'approved'
  | 'signing'
  | 'submitted'
  | 'valid'
  | 'invalid'
  | 'failed'
  | 'rejected'
  | 'cancelled'
  // Only items of the device's own queue.
  | 'posting'
  | 'duplicate'
  | 'attention';

/** Items stored by an older version may lack any field but the id. */
export interface QueueItem extends Referring {
  id: string;
  /** Rises with every new invoice. */
  seq?: number;
  /** Where the invoice comes from, as the queue names it. */
  source?: string;
  /** The invoice number. */
  internal_id?: string;
  status?: QueueStatus;
  /** Came over the account server's older path: the owner approves it again. */
  legacy?: boolean;
  /** Its system changed or withdrew it after its approval: only the owner approves it again. */
  recalled?: boolean;
  /** Came back with a backup while it waited for its owner: only he approves it. */
  restored?: boolean;
  /** The account server's table has no room for it any more: others may have decided about it since. */
  unlisted?: boolean;
  /** Upper-case codes. */
  problems?: readonly Problem[];
  buyer_name?: string;
  buyer_masked?: string;
  country?: string;
  currency?: string;
  /** What its source says that it comes to, and the other total that the owner keeps. */
  source_total?: SourceTotal | undefined;
  kept_total?: KeptTotal | undefined;
  /** An empty text while it is not known. */
  total?: number | '';
  issued_at?: string;
  /** Its own system has changed it since it left, which the owner hasn't seen yet. */
  source_change?: SourceChange;
  /** It was cancelled, or its owner gave all of it back, and its source still wants it: a copy may stand for it. */
  awaits_copy?: true | undefined;
  /** Another invoice had its number: the one under which its owner copied it. */
  copied_as?: string | undefined;
  /** The portal's id of the document. */
  eta_uuid?: string;
  uuid?: string;
  eta_long_id?: string;
  /** The portal's own word for the document's state. */
  eta_status?: string;
  error_code?: string;
  error_text?: string;
  /** The version of this extension that signed or refused the document. */
  error_client_version?: string;
  /** End of the lease of the present claim. */
  lease_expires_at?: string;
  channel?: string;
  doc_kind?: 'invoice' | 'receipt' | '';
  /** Codes of the owner's own system that have no item code yet. */
  unmapped_codes?: readonly (string | UnmappedCode)[];
  /** The tax number of the books that it comes from, where those aren't the account's own. */
  client?: string;
  detail?: QueueDetail | null;
  /** Only items of the device's own queue carry it; its amounts are in pounds. */
  document?: Partial<TaxDocument> | null;
  /** Stand in where the document has none of its own. */
  lines?: readonly unknown[];
}

export interface SourceChange {
  before: number;
  total: number;
  currency: string;
  isCancelled?: true;
  /** What stands there in the place of a cancelled invoice, where that isn't the same. */
  document?: QueueItem['document'];
}

export interface UnmappedCode {
  external_code?: string;
  code?: string;
  description?: string;
}

/** The figures between an invoice's net and its total. */
export interface QueueAmounts {
  net?: number | null;
  vat?: number | null;
  /** Only the device's own queue tells these apart, and only where there are any. */
  table_tax?: number;
  withheld?: number;
  /** Further fees, less discounts after tax. */
  other?: number;
  total?: number | null;
}

export interface QueueDetail extends QueueAmounts {
  lines?: readonly QueueDetailLine[];
  gross?: number | null;
  fee?: number | null;
  payment_id?: string;
  paid_at?: string;
  document_number?: string;
}

export interface QueueDetailLine extends QueueAmounts {
  description?: string;
  item_code?: string;
  quantity?: number | null;
  unit_price?: number | null;
  vat_rate?: number | null;
}

/** Why the account server did not hand out an approved invoice. */
export interface SkipEntry {
  code: string;
  at: number;
  /** An older record lacks it. */
  company_id?: string;
}

/** What the owner of a source of invoices set for it. */
export interface ConnectorRule {
  doc_kind?: 'invoice' | 'receipt' | 'auto';
  tax_type?: string;
  tax_subtype?: string;
  auto_approve?: boolean;
}

/** Once per invoice and version: the version, or how many attempts of it got no answer. */
export type ReasonMarker = string | { v: string; n: number };

/** The portal refuses what this version signs. */
export interface SignBroken {
  version: string;
  at: number;
  reason: string;
}

/** The last refresh; `ok` is false when the current table could not be read. */
export interface QueueSync {
  at: number;
  ok: boolean;
  new_count?: number;
}

/** Why automatic approval waits. */
export interface ApproveWait {
  code: string;
  text_ar: string;
  at: number;
}

/** Numbers of invoices that stayed in the queue that their account has left; none once the owner knows. */
export interface LeftBehind {
  company_id: string;
  /** In the account server's; else in this device's. */
  isOnServer?: true;
  numbers: readonly string[];
}

/** Whether new invoices wait for the owner's approval. */
export type QueueMode = 'auto' | 'review';

export const KEY_Q_ITEMS = 'quorvalen_q_items';
/** The table with what does not fit into its first record: only the device's own queue grows that long. */
export const Q_ITEM_KEYS = partKeys(KEY_Q_ITEMS);
/** Whose queue of this device the table shows, and which version wrote it; none for the account server's. */
export const KEY_TABLE_PAINTER = 'quorvalen_q_items_painter';
export const KEY_LEFT_BEHIND = 'quorvalen_left_behind';
/** By item id; where two companies use one id, the later entry has its company behind it. */
export const KEY_Q_SKIPPED = 'quorvalen_q_skipped';
export const KEY_Q_SYNC = 'quorvalen_q_sync';
export const KEY_Q_APPROVE_WAIT = 'quorvalen_q_approve_wait';
/**
 * A backup of another device is on offer here, which may have a later word on the invoices that a restore has brought;
 * "asking" until the list of backups has told, or can't be had.
 */
export const KEY_Q_OUTDATED = 'quorvalen_q_outdated';
export const KEY_MODE = 'quorvalen_mode';
/** The server's mark up to which new invoices have been read. */
export const KEY_Q_CURSOR = 'quorvalen_q_cursor';
/** Ids of the invoices that a notice has told of, oldest first. */
export const KEY_Q_NOTIFIED = 'quorvalen_q_notified';
/** Each company's own: by item id, when the item was approved by itself; it never is again. */
export const KEY_Q_AUTO = 'quorvalen_q_autoapproved';
/** Each company's own: by item id, the version that tried the item again by itself. */
export const KEY_Q_RETRIED = 'quorvalen_q_autoretried';
/** By item id, whether this version has read the portal's reasons. */
export const KEY_Q_REASONED = 'quorvalen_q_reasoned';
/** By item id and by invoice number: the next signature must be a new one. */
export const KEY_Q_RESIGN = 'quorvalen_q_resign';
export const KEY_SIGN_BROKEN = 'quorvalen_sign_broken';
/** By lower-cased source. */
export const KEY_CONNECTOR_RULES = 'quorvalen_connector_rules';

declare module '../shared/storage' {
  interface StoredRecords extends Record<FurtherPart<typeof KEY_Q_ITEMS>, Record<string, QueueItem>> {
    [KEY_Q_ITEMS]: Record<string, QueueItem>;
    [KEY_TABLE_PAINTER]: string;
    [KEY_LEFT_BEHIND]: LeftBehind;
    [KEY_Q_SKIPPED]: Record<string, SkipEntry>;
    [KEY_Q_SYNC]: QueueSync;
    [KEY_Q_APPROVE_WAIT]: ApproveWait;
    [KEY_Q_OUTDATED]: boolean | 'asking';
    [KEY_MODE]: QueueMode;
    [KEY_Q_CURSOR]: string;
    [KEY_Q_NOTIFIED]: readonly string[];
    [KEY_Q_AUTO]: Record<string, number>;
    [KEY_Q_RETRIED]: Record<string, string>;
    [KEY_Q_REASONED]: Record<string, ReasonMarker>;
    [KEY_Q_RESIGN]: Record<string, true>;
    [KEY_SIGN_BROKEN]: SignBroken;
    [KEY_CONNECTOR_RULES]: Record<string, ConnectorRule>;
  }
}

export function tableOf(records: Stored<(typeof Q_ITEM_KEYS)[number]>): Record<string, QueueItem> {
  return Object.fromEntries(Q_ITEM_KEYS.flatMap((key) => Object.entries(records[key] ?? {})));
}
