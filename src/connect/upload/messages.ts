import type { RowFault } from '../../queue/problem-texts';
import type { Fields } from '../../shared/records';

/** What the owner is shown of a file before its invoices are taken in. */
export interface UploadPreview {
  ok: true;
  upload_id: string;
  file_name: string;
  /** The sheets that were read; empty for a text. */
  sheet: string;
  /** Sheets that have other columns, returns or purchases. */
  left_out: string[];
  row_count: number;
  column_count: number;
  columns: { index: number; header: string; sample: string[] }[];
  /** `row` is the number that the spreadsheet shows. */
  sample_rows: { row: number; cells: string[] }[];
  /** The fields that the mapping offers. The owner may say of some that the file has none. */
  fields: Readonly<Record<string, { required: boolean; may_lack?: boolean }>>;
  /** Amounts are taken as the headers of their columns say: of a line, with tax, in percent. */
  by_header: true;
  /** By the owner's settings; nobody is asked for the VAT then. */
  untaxed: boolean;
  mapping: UploadMapping;
  mapping_source: 'auto' | 'saved';
}

/** In place of a header, for a field that the owner knows to be missing; no header is blank. */
export const NOT_IN_FILE = ' ';

export interface UploadMapping {
  /** From a field to the header of its column. */
  fields: Partial<Record<string, string>>;
  /** Lines without a VAT rate have 14 percent. */
  vat_default: boolean;
  /** They have none: the owner's settings say so. */
  untaxed?: boolean;
  /** Whether the prices hold their tax, where neither their header nor the file's totals tell. */
  price_tax?: 'with' | 'without';
}

export interface UploadReport {
  ok: true;
  summary: {
    invoices: number;
    rows: number;
    ready: number;
    needs_item_map: number;
    /** Left out until its owner has mended the file. */
    blocked: number;
    /** Left out, since the file says that they were cancelled. */
    called_off: number;
  };
  invoices: UploadedInvoice[];
}

export interface UploadedInvoice {
  number: string;
  rows: number[];
  sheet?: string;
  /** "2026-12-05"; empty for one that can't be read. */
  day: string;
  /** Its digits; a person's own number, too. */
  buyer_tax_id: string;
  /** Pounds. */
  total: number;
  status: 'ready' | 'needs_item_map' | 'blocked' | 'called_off' | 'already_exists' | 'changed';
  row_problems: RowProblem[];
  problems: readonly string[];
}

export interface RowProblem {
  row: number;
  /** Where rows of several were read. */
  sheet?: string;
  code: RowFault;
  /** The header of the column that holds the fault. */
  column?: string;
  /** The cell's own text, where its words are the fault. */
  text?: string;
  /** Pounds that the file gives where its rows come to others. */
  in_file?: number;
  read?: number;
}

declare module '../../shared/messages' {
  interface Messages {
    'local-upload-preview': { request: { params: Fields }; reply: { ok: true; body: UploadPreview } };
    'local-upload-commit': { request: { params: Fields }; reply: { ok: true; body: UploadReport } };
  }
}
