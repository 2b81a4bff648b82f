import type { DocumentSpec } from '../../documents/document-from-spec';
import { type Problem, problemsGiven } from '../../documents/problem-codes';
import type { TaxDocument } from '../../documents/tax-document';
import { type KeptTotal, type SourceTotal, sourceTotalOf } from '../../documents/total-problem';
import { type FurtherPart, partKeys } from '../../queue/parts';
import type { Part } from '../../queue/problems';
import type { Referring } from '../../queue/referred';
import { type Fields, fieldsOf, isFields, listOf, textOf } from '../../shared/records';

/** The invoices that this device keeps itself. */

export type LocalStatus =
  /** Waits for the owner. */
  | 'review'
  /** May be entered. */
  | 'approved'
  /** Claimed: being signed and entered. */
  | 'signing'
  /** On its way to the portal; never sent again without knowing what became of it. */
  | 'posting'
  | 'submitted'
  | 'valid'
  | 'invalid'
  /** Refused by the portal or the run, or given up by the owner: `wasRefused` tells which. */
  | 'rejected'
  | 'cancelled'
  /** The portal holds it twice. */
  | 'duplicate'
  /** Whether it reached the portal is open. */
  | 'attention';

/** Approved, and the portal doesn't have it yet. */
export const UNDER_WAY: readonly LocalStatus[] = ['approved', 'signing', 'posting'];

/** By which the account server lets one device at a time enter a sale. */
export interface Fence {
  /** The sale's own number, where it is none of another form. */
  internal_id?: string;
  doc_kind: 'invoice' | 'receipt';
  /** By which the server tells one entry of the sale from the next. */
  attempt: number;
  claim_token: string;
}

export interface LocalQueueItem extends Referring, Fence {
  id: string;
  status: LocalStatus;
  /** The invoice number. */
  internal_id: string;
  /** Whose invoice it is; an older record may lack it. */
  company_id?: string;
  /**
   * The tax number of the books that it comes from, where the account's own invoices go out under another: companies
   * number alike, and have item codes of their own.
   */
  client?: string;
  /** Written in a company's books, whose number its document then names; an older record doesn't tell. */
  from_books?: boolean;
  /** "odoo", "woo", "feed", "excel" or "manual". */
  source: string;
  /** A key that the source gives the invoice. */
  doc_key: string;
  /** Of the content as the source delivered it: what the owner changed since does not count. */
  content_hash: string;
  /** Of the part of it that an approval is for, where its source may write the rest anew with each answer. */
  sale_hash?: string;
  /** As its source gave it where its figures can't be read; else the whole tax document. */
  document: Partial<TaxDocument> | DocumentSpec | null;
  /** The kind that its source gives it, once the owner has edited it. */
  given_kind?: 'invoice' | 'receipt';
  /** Of the kind that it was before: a device that doesn't know of the change goes by that one. */
  other_fence?: Fence;
  /** Of its number in Western digits, where it is written in others. */
  western_fences?: Fence[];
  /** Any of them keeps the invoice from being approved; warnings don't. */
  problems: readonly Problem[];
  warnings: readonly string[];
  /** The owner's code whose item code the tax authority has yet to approve. */
  pending_item_code: string;
  /** As its source last gave it while it still waited; an older record lacks it. */
  source_total?: SourceTotal;
  /** Holds for these two totals, and for no later ones. */
  kept_total?: KeptTotal | undefined;
  /** What its source says since it left, where that is something else; the owner may have seen it. */
  source_change?: SourceNews & {
    isSeen?: true;
    /** It is as before again, but its owner has given a credit note for an earlier change. */
    isAfterCredit?: true;
  };
  /** As its source has it since, where that is other content. */
  source_document?: LocalQueueItem['document'];
  /** A credit note that the queue itself holds for that. */
  exceeds_invoices?: true;
  /** By which its system gives it now: it was written anew there under its number, or is the owner's copy. */
  source_id?: string;
  /** Of a note: by which its system gives the invoice that it refers to. */
  original_id?: string;
  /** Of a note: what its owner has written himself, and nothing replaces. */
  corrected?: readonly Part[];
  /** Cancelled on the portal, and come anew under another number, or copied: the id of that invoice. */
  followed_by?: string;
  /** Nothing of it counts on the portal, its source still wants it, and no other invoice stands for it. */
  awaits_copy?: true;
  /** Another invoice had its number: the one under which its owner copied it. */
  copied_as?: string;
  /** Its source was read since it was cancelled on the portal: it may have been corrected before that was known here. */
  read_since?: true;
  /** Of numbers under which it was refused, and which its system has taken from it since. */
  left_fences?: readonly NumberedFence[];
  /** That its system has given it before or since: another device may have entered it under one of them. */
  former_numbers?: readonly string[];
  /** Rises with every change that the company's other devices are to know. */
  ver: number;
  /** Milliseconds since the epoch. */
  claimed_at?: number;
  /** When another device was last found to hold the invoice; milliseconds since the epoch. */
  refused_at?: number;
  /** The same for the first time in a row. */
  refused_since?: number;
  /** Another device has had it under way, too, and may have entered it as the other kind of document. */
  was_contested?: true;
  /** When a claim found that out; milliseconds since the epoch. */
  contested_at?: number;
  /** ISO 8601. */
  lease_expires_at?: string;
  uuid: string;
  /** 32 numbers. */
  uuid_h: readonly number[] | null;
  /** Seconds since the epoch, as the account server counts them; 0 for none. */
  posting_at: number;
  error_text?: string;
  problem?: string;
  duplicate?: { existing_uuid: string; duplicate_uuid: string };
  cancel_reason?: string;
  /**
   * Approved, and changed or withdrawn by its system before it was entered, or rejected, and uploaded anew since with
   * other content: from then on only the owner approves it.
   */
  recalled?: true;
  /** Waited for its owner in a backup that came back beside newer work: only he approves it. */
  is_restored?: true;
  /** Rises with every new invoice. */
  seq?: number;
}

/** What a source says of an invoice that it gave before. */
export interface SourceNews extends SourceTotal {
  /** There, after it was entered here. */
  isCancelled?: true;
  content?: SourceContent;
}

/** What stands at the source in the place of a cancelled invoice. */
export interface SourceContent {
  /** By which the source delivers it. */
  id: string;
  hash: string;
  document: LocalQueueItem['document'];
}

export type NumberedFence = Pick<LocalQueueItem, 'internal_id' | 'doc_kind' | 'attempt'>;

/** A refusal always says why; the owner, who gives an invoice up, gives no reason. */
export function wasRefused({ status, error_text }: LocalQueueItem): boolean {
  return status === 'rejected' && Boolean(error_text);
}

/** The owner's own copy of a sale whose invoice was cancelled on the portal; its source goes on to tell of that. */
export function isCopy({ source, source_id }: Pick<LocalQueueItem, 'source' | 'source_id'>): boolean {
  return source === 'manual' && source_id !== undefined;
}

/** For the owner: it is new, or the portal or the run refused it, which its system may mend. */
export function isWaiting(item: LocalQueueItem): boolean {
  return item.status === 'review' || item.status === 'invalid' || wasRefused(item);
}

/** By the item's id; where two companies use one id, the later record has its company behind it. */
export const KEY_LOCAL_QUEUE = 'quorvalen_local_queue';
export const LOCAL_QUEUE_KEYS = partKeys(KEY_LOCAL_QUEUE);

type LocalQueueRecord = Record<string, LocalQueueItem>;

declare module '../../shared/storage' {
  interface StoredRecords extends Record<FurtherPart<typeof KEY_LOCAL_QUEUE>, LocalQueueRecord> {
    [KEY_LOCAL_QUEUE]: LocalQueueRecord;
  }
}

/** A stored record with every field that the queue relies on; null for what is none. */
export function storedItem(stored: unknown): LocalQueueItem | null {
  const item = fieldsOf(stored);
  if (!textOf(item.id) || !textOf(item.internal_id)) return null;
  const read: LocalQueueItem = {
    ...item,
    ...freshItem(item),
    status: (textOf(item.status) || 'review') as LocalStatus,
    attempt: Number(item.attempt) || 1,
    ver: Number(item.ver) || 0,
    claim_token: textOf(item.claim_token),
    uuid: textOf(item.uuid),
    uuid_h: copy32(item.uuid_h),
    posting_at: Number(item.posting_at) || 0,
  };
  const { doc_kind, given_kind = doc_kind, other_fence, attempt, claim_token } = read;
  if (given_kind === doc_kind || other_fence) return read;
  // An older version had the claim alone, and not whose it was.
  return { ...read, other_fence: { doc_kind: given_kind, attempt, claim_token } };
}

/** An invoice as its source gives it, before anything happened to it. */
export function freshItem(raw: Fields): LocalQueueItem {
  // Older records name so what was given back as an amount.
  const refund = { total: raw.refunded, currency: 'EGP' };
  const source_total = sourceTotalOf(raw.source_total) ?? sourceTotalOf(refund);
  return {
    id: textOf(raw.id),
    status: 'review',
    internal_id: textOf(raw.internal_id),
    source: textOf(raw.source),
    doc_key: textOf(raw.doc_key),
    content_hash: textOf(raw.content_hash),
    document: isFields(raw.document) ? raw.document : null,
    doc_kind: raw.doc_kind === 'receipt' ? 'receipt' : 'invoice',
    problems: problemsGiven(raw.problems),
    warnings: codesOf(raw.warnings),
    pending_item_code: textOf(raw.pending_item_code),
    ...(source_total && { source_total }),
    ...(textOf(raw.sale_hash) && { sale_hash: textOf(raw.sale_hash) }),
    ...(textOf(raw.original_id) && { original_id: textOf(raw.original_id) }),
    ...(textOf(raw.client) && { client: textOf(raw.client) }),
    ...(typeof raw.from_books === 'boolean' && { from_books: raw.from_books }),
    attempt: 1,
    ver: 0,
    claim_token: '',
    uuid: '',
    uuid_h: null,
    posting_at: 0,
  };
}

function codesOf(value: unknown): string[] {
  return listOf(value).map(textOf).filter(Boolean);
}

/** 32 bytes from a hash as a list of numbers or as hexadecimal digits; null for anything else. */
function copy32(value: unknown): number[] | null {
  if (typeof value === 'string')
    return /^[0-9a-f]{64}$/i.test(value)
      ? (value.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16))
      : null;
  const bytes = value instanceof Uint8Array ? [...value] : listOf(value);
  const isHash =
    bytes.length === 32 &&
    bytes.every((byte) => Number.isInteger(byte) && Number(byte) >= 0 && Number(byte) <= 255);
  return isHash ? bytes.map(Number) : null;
}
