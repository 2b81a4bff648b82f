import type { DocumentLine } from '../documents/tax-document';

/**
 * The owner's corrections of a queued invoice, with all of its lines in their order. The worker
 * leaves the stored taxes of a line as they are unless the tax chosen for it changed, and likewise the
 * withholding of all lines unless the rate changed.
 */
export interface InvoicePatch {
  doc_kind: string;
  /** "B" a business, "P" a person, "F" a foreign party. */
  buyer_type: string;
  buyer_id: string;
  buyer_name: string;
  /** Its two letters, of a foreign buyer. */
  buyer_country?: string;
  /** Of a credit or debit note: its invoices, by the portal's ids or by their numbers. */
  references?: string[];
  /** Percent; 0 for none. */
  wht_rate: number;
  lines: PatchLine[];
}

export interface PatchLine {
  description: string;
  itemCode: string;
  quantity: number;
  /** In pounds. */
  unitPrice: number;
  taxType: string;
  subType: string;
  taxRate: number;
  /** As the line has them: the owner does not change these. */
  unitType?: string;
  discount?: DocumentLine['discount'];
}
