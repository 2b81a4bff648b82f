import { fieldsOf } from '../../shared/records';
import { utcDate } from '../periods';
import { trimmed } from '../reading';

export type FilingForm = 'vat10' | 'wht41' | 'annual';

/** The key of a return, for example "vat10:2025-03", "wht41:2025-Q1" or "annual:2025". */
export type FilingId = `${string}:${string}`;

/** Whether a return was filed. The reader of the core-taxation portal keeps further fields in it. */
export interface FilingRecord {
  filed: boolean;
  receiptNo: string;
  filedAt: string;
  /** `sap` on a return found filed on the portal, `sap_tracker` on an open one that it lists. */
  source?: string;
  sapVatDue?: number;
  sapCreditCarry?: number;
  sapTaxDue?: number;
}

export type FilingsMap = Record<FilingId, FilingRecord>;

export function filingId(form: FilingForm, periodKey: string): FilingId {
  return `${form}:${periodKey}`;
}

/** What the owner's mark stores in place of the whole earlier record. */
export function filedToday(receiptNo = ''): FilingRecord {
  return { filed: true, receiptNo: trimmed(receiptNo), filedAt: utcDate() };
}

export function notFiled(): FilingRecord {
  return { filed: false, receiptNo: '', filedAt: '' };
}

/** The record of a return, or an empty one. */
export function filingOf(filings: FilingsMap | undefined, id: FilingId): Partial<FilingRecord> {
  return fieldsOf(fieldsOf(filings)[id]);
}
