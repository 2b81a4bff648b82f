import type { DocumentLine } from '../documents/tax-document';
import type { KeptTotal } from '../documents/total-problem';

/**
 * The owner's corrections of a queued invoice, with all of the lines that he left in it. The worker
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
  /** In one line; left out where he changed nothing of it. */
  buyer_address?: string;
  /** Of a credit or debit note: its invoices, by the portal's ids or by their numbers. */
  references?: string[];
  /** Percent; 0 for none. */
  wht_rate: number;
  lines: PatchLine[];
  /** Both totals, as the owner saw them when he said that his holds; null when he says so no more. */
  kept_total: KeptTotal | null;
}

export interface PatchLine {
  /** Its place among the invoice's lines before the correction. */
  line: number;
  description: string;
  itemCode: string;
  quantity: number;
  /** In pounds. */
  unitPrice: number;
  taxType: string;
  subType: string;
  taxRate: number;
  /** Percent of table tax, which a line may carry beside that tax; 0 for none. */
  tableRate: number;
  discount?: DocumentLine['discount'];
  /** As the line has it: the owner does not change this. */
  unitType?: string;
}
