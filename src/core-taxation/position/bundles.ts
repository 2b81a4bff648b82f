/*
 * Turns the portal's raw rows of returns and requests into one flat, sorted list of SapBundle
 * records. For each row the period is parsed first, then the form is classified with its help, and
 * the status is judged separately; bundleFrom merges the three with the row's own texts and dates.
 * The sorting is part of the contract, because later code such as listTargetFiledBundlesForArchive
 * keeps the first filed bundle it meets for a period.
 */
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { compareText, trimmed } from '../../tax-engine/reading';
import { classifyBundleStatus, type SapBundleStatus } from './bundle-status';
import { classifySapForm, type SapFormClass } from './form-class';
import { type Granularity, parseSapPeriod } from './periods';
import { parseSapDate, parseSapRawMs } from './values';

/** One return or request on the portal. */
export interface SapBundle
  extends Pick<
    SapFormClass,
    'category' | 'subKind' | 'quorvaKeyPrefix' | 'cadence' | 'isTaxReturn' | 'shortLabelAr'
  > {
  bundleId: string;
  formTypeId: string;
  formName: string;
  formProcess: string;
  formProcessDesc: string;
  revenueType: string;
  revenueTypeDesc: string;
  periodId: string;
  /**
   * Empty where no period could be told; such a bundle is sorted by its effectiveDate instead and
   * gets no filingKey.
   */
  periodKey: string;
  periodLabelAr: string;
  periodGranularity: Granularity;
  periodStart: string | null;
  periodEnd: string | null;
  year: string;
  statusId: string;
  statusText: string;
  statusState: SapBundleStatus['state'];
  statusTone: SapBundleStatus['tone'];
  statusLabelAr: string;
  isFiled: boolean;
  isOpen: boolean;
  receiptDate: string;
  /**
   * Taken from the receipt, else the timestamp, else the key date, so it can be set while
   * receiptDate is empty. It orders bundles of the same period more finely than a day would.
   */
  receiptMs: number;
  keyDate: string;
  timestampDate: string;
  effectiveDate: string;
  /** The key of the return in the company's filings; empty for what is none. */
  filingKey: string;
  contractAccount: string;
  contractObject: string;
}

/**
 * The cut comes before the sorting, so it keeps the first rows as the portal sent them, not the
 * newest.
 */
const MOST_BUNDLES = 1500;

/** Newest period first and, within one, the latest receipt: the first filed one of a period is its last amendment. */
export function bundlesFrom(rows: unknown): SapBundle[] {
  // The steps after receiptMs only settle ties, down to the bundleId, so that equal receipts don't
  // leave the order to chance.
  return listOf(rows)
    .slice(0, MOST_BUNDLES)
    .map((row) => bundleFrom(fieldsOf(row)))
    .sort(
      (a, b) =>
        compareText(b.periodKey || b.effectiveDate, a.periodKey || a.effectiveDate) ||
        b.receiptMs - a.receiptMs ||
        compareText(b.effectiveDate, a.effectiveDate) ||
        compareText(b.bundleId, a.bundleId),
    );
}

function bundleFrom(row: Fields): SapBundle {
  // Must come before the form, since classifySapForm takes the parsed period as well as the row.
  const period = parseSapPeriod(row.PeriodID, row.Period);
  const form = classifySapForm(row, period);
  const status = classifyBundleStatus(row);
  // The cast only tells the compiler that three values give three; a date that can't be read
  // becomes an empty text.
  const [receiptDate, keyDate, timestampDate] = [row.ReceiptDate, row.KeyDate, row.Timestamp].map(
    (value) => parseSapDate(value) ?? '',
  ) as [string, string, string];
  // The best date at hand, with the receipt first. It also gives the year when the period has
  // none: 2025-03-04 gives 2025.
  const effectiveDate = receiptDate || keyDate || timestampDate;
  // These are needed more than once: the prefix and the canonical period make up the filingKey, as
  // in vat10:2024-05, but only for a tax return.
  const { category, quorvaKeyPrefix, isTaxReturn } = form;
  return {
    bundleId: trimmed(row.FormBundleID),
    formTypeId: form.code,
    formName: form.labelAr,
    shortLabelAr: form.shortLabelAr,
    category,
    subKind: form.subKind,
    quorvaKeyPrefix,
    cadence: form.cadence,
    isTaxReturn,
    formProcess: trimmed(row.FormProcess),
    formProcessDesc: trimmed(row.FormProcessDescription),
    revenueType: trimmed(row.RevenueType),
    revenueTypeDesc: trimmed(row.RevenueTypeDescription),
    periodId: period.rawPeriodId,
    periodKey: period.canonicalKey,
    periodLabelAr: period.labelAr,
    periodGranularity: period.granularity,
    periodStart: period.startDate,
    periodEnd: period.endDate,
    year: period.year || effectiveDate.slice(0, 4),
    statusId: trimmed(row.StatusID),
    statusText: trimmed(row.StatusText),
    statusState: status.state,
    statusTone: status.tone,
    statusLabelAr: status.labelAr,
    isFiled: status.isFiled,
    isOpen: status.isOpen,
    receiptDate,
    receiptMs: parseSapRawMs(row.ReceiptDate) || parseSapRawMs(row.Timestamp) || parseSapRawMs(row.KeyDate),
    keyDate,
    timestampDate,
    effectiveDate,
    filingKey: isTaxReturn && period.canonicalKey ? `${quorvaKeyPrefix}:${period.canonicalKey}` : '',
    contractAccount: trimmed(row.ContractAccount),
    contractObject: trimmed(row.ContractObject),
  };
}
