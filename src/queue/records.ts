import type { TaxDocument } from '../documents/tax-document';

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
export interface QueueItem {
  id: string;
  /** Rises with every new invoice. */
  seq?: number;
  /** The invoice number. */
  internal_id?: string;
  status?: QueueStatus;
  /** Came over the account server's older path: the owner approves it again. */
  legacy?: boolean;
  /** Upper-case codes. */
  problems?: readonly string[];
  buyer_name?: string;
  buyer_masked?: string;
  country?: string;
  currency?: string;
  /** An empty text while it is not known. */
  total?: number | '';
  issued_at?: string;
  /** The portal's id of the document. */
  eta_uuid?: string;
  uuid?: string;
  eta_status?: string;
  error_text?: string;
  doc_kind?: 'invoice' | 'receipt' | '';
  /** Codes of the owner's own system that have no item code yet. */
  unmapped_codes?: readonly (string | UnmappedCode)[];
  detail?: QueueDetail | null;
  /** Only items of the device's own queue carry it; its amounts are in pounds. */
  document?: Partial<TaxDocument> | null;
  /** Stand in where the document has none of its own. */
  lines?: readonly unknown[];
}

export interface UnmappedCode {
  external_code?: string;
  code?: string;
  description?: string;
}

export interface QueueDetail {
  lines?: readonly QueueDetailLine[];
  net?: number | null;
  vat?: number | null;
  total?: number | null;
  gross?: number | null;
  fee?: number | null;
  payment_id?: string;
  paid_at?: string;
  document_number?: string;
}

export interface QueueDetailLine {
  description?: string;
  item_code?: string;
  quantity?: number | null;
  unit_price?: number | null;
  net?: number | null;
  vat_rate?: number | null;
  vat?: number | null;
  total?: number | null;
}

/** Why the account server did not hand out an approved invoice. */
export interface SkipEntry {
  code: string;
  at: number;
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

/** Whether new invoices wait for the owner's approval. */
export type QueueMode = 'auto' | 'review';

export const KEY_Q_ITEMS = 'quorvalen_q_items';
export const KEY_Q_SKIPPED = 'quorvalen_q_skipped';
export const KEY_Q_SYNC = 'quorvalen_q_sync';
export const KEY_Q_APPROVE_WAIT = 'quorvalen_q_approve_wait';
export const KEY_MODE = 'quorvalen_mode';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_Q_ITEMS]: Record<string, QueueItem>;
    [KEY_Q_SKIPPED]: Record<string, SkipEntry>;
    [KEY_Q_SYNC]: QueueSync;
    [KEY_Q_APPROVE_WAIT]: ApproveWait;
    [KEY_MODE]: QueueMode;
  }
}
