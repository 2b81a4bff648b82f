import type { DocumentLine } from '../documents/tax-document';

/** What the owner asks of the queue that this device keeps. */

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

declare module '../shared/messages' {
  interface Messages {
    'local-invoice-edit': { request: { id: string; patch: InvoicePatch }; reply: { ok: true } };
    /** "hold" without a code keeps back every invoice that has a line without an item code. */
    'local-item-code-op': {
      request:
        | { op: 'hold'; code: string }
        /** The code is on the portal already: invoices of that product take it. */
        | {
            op: 'approve';
            external_code: string;
            egs_code: string;
            tax_type: string;
            tax_subtype: string;
            doc_kind: string;
          };
      reply: { ok: true };
    };
  }
}
