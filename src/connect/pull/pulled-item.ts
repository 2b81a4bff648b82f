import type { DocumentSpec } from '../../documents/document-from-spec';
import type { LineSpec } from '../../documents/line';
import type { ProblemCode } from '../../documents/problem-codes';
import type { Address } from '../../documents/tax-document';
import type { SourceTotal } from '../../documents/total-problem';
import type { PulledSource } from '../../queue/item';

/** One invoice as a connector hands it to the device's queue; it always waits for the owner's review. */
export interface PulledItem {
  id: string;
  /** The document's own number in the owner's system. */
  internal_id: string;
  source: PulledSource;
  status: 'review';
  doc_kind: 'invoice' | 'receipt';
  content_hash?: string;
  /** Of the part that an approval is for, where the system may write the rest anew with each answer. */
  sale_hash?: string;
  /** What the connector found while reading it; such an item can't be approved. */
  problems?: readonly ProblemCode[];
  /** Beside the document, whose content tells the queue whether an invoice has changed. */
  source_total?: SourceTotal;
  /** Its system may change it until it is entered: once it is approved, too, the owner then decides anew. */
  recallable?: true;
  /** What older versions gave this same content as its `content_hash`. */
  former_hashes?: readonly string[];
  /** Its system has cancelled it: who entered it is told, and nothing new comes of it. */
  cancelled?: true;
  /** The id of the invoice that a note refers to. */
  original_id?: string;
  /** An older version has read it already, and its system hasn't changed it since. */
  formerly_read?: true;
  document: PulledDocument | Record<string, unknown>;
  /**
   * Beside the document, whose content tells the queue whether an invoice has changed: one that the owner has
   * corrected must not be replaced for its buyer's street.
   */
  buyer_address?: Omit<Address, 'country'>;
}

/** A document before any arithmetic, with what the queue needs to find its item codes. */
export interface PulledDocument extends DocumentSpec {
  documentType: string;
  internalId: string;
  dateTimeIssued: string;
  lines: PulledLine[];
}

export interface PulledLine extends LineSpec {
  /** The owner's own product code, when the source names no code of the tax authority. */
  externalCode?: string;
  is_downpayment?: boolean;
  /** What its system calls the taxes that nobody could read. */
  unclear_taxes?: readonly string[];
}
