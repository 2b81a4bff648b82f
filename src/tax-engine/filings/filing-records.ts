import { fieldsOf } from '../../shared/records';
import { monthsOfQuarter, quarterOfDate, utcDate } from '../periods';
import { trimmed } from '../reading';

export type FilingForm = 'vat10' | 'wht41' | 'annual';

/** The key of a return, for example "vat10:2025-03", "wht41:2025-Q1" or "annual:2025". */
export type FilingId = `${string}:${string}`;

/** Whether a return was filed. */
export interface FilingRecord extends PortalFiling {
  filed: boolean;
  receiptNo: string;
  filedAt: string;
}

/** What the core-taxation portal says of the return. */
interface PortalFiling {
  /** `sap` on a return found filed on the portal, `sap_tracker` on an open one that it lists. */
  source?: string;
  closed?: boolean;
  syncedAt?: number;
  /** The owner marked it filed, and the portal shows it open. */
  sapMissingReturn?: boolean;
  sapDueDate?: string;
  sapState?: string;
  sapUrgency?: string;
  sapBundleId?: string;
  sapFormType?: string;
  sapFormName?: string;
  sapStatusId?: string;
  sapStatusText?: string;
  sapPeriodId?: string;
  /** Figures of the VAT return. */
  sapSales?: number;
  sapOutputVat?: number;
  sapInputVat?: number;
  sapPriorCredit?: number;
  sapVatDue?: number;
  sapCreditCarry?: number;
  /** Figures of the annual return. */
  sapRevenue?: number;
  sapProfitMethod?: string;
  sapProfitRatePct?: number;
  sapNetProfit?: number;
  sapSolidarity?: number;
  /** The tax of any return but VAT's, and the figures of those without fields of their own. */
  sapTaxDue?: number;
  sapTaxBase?: number;
  sapItemCount?: number;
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

/** The record that tells whether a return was filed: VAT's may have been in the rhythm that the company had then. */
export function filingStateOf(filings: FilingsMap | undefined, id: FilingId): Partial<FilingRecord> {
  const own = filingOf(filings, id);
  const [form, period = ''] = id.split(':');
  if (own.filed || form !== 'vat10') return own;
  const others = period.includes('Q') ? monthsOfQuarter(period) : [quarterOfDate(period)];
  const records = others.map((key) => filingOf(filings, filingId(form, key)));
  return records.every(({ filed }) => filed === true) ? records.at(-1)! : own;
}
