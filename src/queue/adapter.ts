import type { DocumentSpec } from '../documents/document-from-spec';
import type { TaxDocument } from '../documents/tax-document';
import type { Failure } from '../shared/messages';
import type { SubmittedRecord } from '../submissions/records';

/**
 * Stands between the runner and a queue that is kept on this device. Without one, the runner and the
 * queue client work on the account server's queue. Every operation that changes an item also rewrites
 * the stored table that the pages show.
 */
export interface QueueAdapter {
  kind: 'local';
  /** Installed for the account by itself, so that a change of account may replace it. */
  __auto?: boolean;
  company_id?: string;
  /** Copies of the queue's records as last stored. */
  items(): AdapterItem[];
  /** Reads the stored queue again. */
  reload(): Promise<AdapterItem[]>;
  /** Takes a new invoice in; what it needs is for its source to give. */
  put(raw: unknown): Promise<PutReply>;
  approve(id: string): Promise<DecisionReply>;
  reject(id: string): Promise<DecisionReply>;
  /** As `approve` or `reject` for each in turn, stored together. */
  decideAll(decision: 'approve' | 'reject', ids: readonly string[]): Promise<DecisionReply[]>;
  /** At most ten claims; a refusal may come with those made before it. The context is not read. */
  claimBatch(context: unknown, submitted: SubmittedMap): Promise<AdapterClaim[] | ClaimFailure>;
  /** Records that the claimed document is about to be submitted. */
  posting(entry: ItemRef): Promise<{ ok: true } | Failure>;
  reportSubmitted(
    record: SubmittedRecord,
    internalId: string,
    submitted: SubmittedMap,
  ): Promise<boolean | PortalDuplicate>;
  reportRejected(entry: ItemRef, claimToken: string, text: string): Promise<boolean>;
  reportCancelled(entry: ItemRef, reason: string): Promise<boolean>;
  /** The portal took an e-receipt; receipts are not claimed, so nothing else is asked. */
  reportResult(result: { id: string; status: 'submitted'; uuid: string }): Promise<boolean>;
  setPortalStatus(
    entry: ItemRef,
    verdict: 'valid' | 'invalid',
    payload: { uuid?: string; errors?: string },
  ): Promise<DecisionReply>;
  /** Settles a posting whose answer was lost: the portal lists it (with its uuid), or doesn't (with a reason). */
  resolve(entry: ItemRef, found: boolean, uuidOrReason: string): Promise<DecisionReply>;
  /** Back to approved, as a new attempt. */
  reapprove(entry: ItemRef): Promise<(DecisionReply & { attempt?: number }) | Failure>;
  /** Postings without an outcome for half an hour and longer. */
  unresolved(nowSeconds?: number): unknown[];
  /** Replaces one record after a check of it, with nothing in between. */
  updateItem<Answer extends { ok: true; item: AdapterItem } | Failure>(
    id: string,
    change: (item: AdapterItem) => Answer,
  ): Promise<Answer | Failure>;
}

export type SubmittedMap = Record<string, SubmittedRecord>;

/** An item or a claim by its id; most operations also take an invoice number. */
export type ItemRef = string | { id: string };

/** One invoice of the device's own queue, as far as the runner reads it. */
export interface AdapterItem {
  id: string;
  status: string;
  internal_id: string;
  doc_kind: 'invoice' | 'receipt';
  /** Connectors hand over what stands on the invoice; the tax document is built of it before it is entered. */
  document: Partial<TaxDocument> | DocumentSpec | null;
  problems: readonly string[];
  pending_item_code?: string;
  claim_token?: string;
  uuid?: string;
  seq?: number;
}

export interface AdapterClaim {
  id: string;
  internal_id: string;
  document: AdapterItem['document'];
  claim_token: string;
  status: string;
}

export interface ClaimFailure extends Failure {
  claimed?: AdapterClaim[];
  skipped?: { id: string; error: string }[];
}

export type PutReply =
  | {
      ok: true;
      id: string;
      problems: readonly string[];
      /** The queue holds this invoice, or another with its number, and changed nothing. */
      duplicate?: true;
      /** Whether that one came with the same content. */
      same_content?: boolean;
      status?: string;
    }
  | Failure;

export type DecisionReply = { ok: true; id: string; status: string } | Failure;

/** The portal holds the document twice. */
export interface PortalDuplicate extends Failure {
  error: 'PORTAL_DUPLICATE';
  duplicate?: { existing_uuid: string; duplicate_uuid: string };
}

let installed: QueueAdapter | null = null;

export function runnerSetQueueAdapter(adapter: QueueAdapter | null): void {
  installed = adapter;
}

/** Null: the queue is the account server's. */
export function runnerGetQueueAdapter(): QueueAdapter | null {
  return installed;
}
