import type { SapCells } from './columns';

export interface SapUploadRow extends SapCells {
  /** Names the row whatever the owner changes in it: side, document, and part of a split document. */
  rowId: string;
  uuid: string;
  direction: 'sale' | 'purchase';
  source: string;
  isMixedSplit: boolean;
  isCreditNote: boolean;
  isExport: boolean;
  largeDiscountNormalized: boolean;
  rawInvNum: string;
  /** The month in which the document was issued in Cairo. */
  cairoYm: string;
  rowErrors: string[];
  rowWarnings: string[];
}

/** A purchase that the sheet leaves out. */
export interface ExcludedPurchase {
  rowId: string;
  uuid: string;
  invNum: string;
  rawInvNum: string;
  custName: string;
  partyIdRaw: string;
  has14Nid: boolean;
  docDate: string;
  netAmount: number;
  taxVal: number;
  reason: string;
}

export interface SheetNote {
  msg: string;
  code?: string;
  rowId?: string;
  invNum?: string;
}

/** What the check before the upload found; the portal refuses a sheet with errors. */
export interface SheetNotes {
  errors: SheetNote[];
  warnings: SheetNote[];
  info: SheetNote[];
}
