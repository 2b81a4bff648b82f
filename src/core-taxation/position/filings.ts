import { fieldsOf } from '../../shared/records';
import type { FilingId, FilingRecord, FilingsMap } from '../../tax-engine/filings/filing-records';
import type { SapBundle } from './bundles';
import { annualSummary, otherSummary, type SapFormSummary, vatSummary } from './form-summaries';
import type { SapPeriodRow } from './period-matrix';
import type { SapSnapshot } from './snapshot';

export interface ReconciliationCounts {
  /** Returns found filed that the books had open. */
  newlyClosedCount: number;
  closedTotal: number;
  openTotal: number;
  overdueTotal: number;
}

export interface SapFilingsReconciliation extends ReconciliationCounts {
  filings: FilingsMap;
}

type Source = Pick<SapSnapshot, 'bundles' | 'periodMatrix' | 'formSummaries' | 'syncedAt'>;

/** Closes in the books what the portal shows filed, and marks what it shows open. */
export function reconcileSapIntoFilings(
  { bundles, periodMatrix, formSummaries, syncedAt }: Source,
  existing: FilingsMap | undefined,
): SapFilingsReconciliation {
  const isGuess = ({ source, filed }: Partial<FilingRecord>) => source === 'sap_tracker' && !filed;
  const kept = Object.entries(fieldsOf(existing)).filter(([, record]) => !isGuess(fieldsOf(record)));
  const filings = Object.fromEntries(kept) as FilingsMap;
  const before = (key: string): Partial<FilingRecord> => fieldsOf(filings[key as FilingId]);

  const closed = new Set<string>();
  let newlyClosedCount = 0;
  for (const bundle of bundles) {
    const { filingKey, isFiled, isTaxReturn, bundleId } = bundle;
    if (!filingKey || !isFiled || !isTaxReturn || closed.has(filingKey)) continue;
    closed.add(filingKey);
    const record = before(filingKey);
    if (record.filed !== true) newlyClosedCount++;
    // Figures of another return of the period, such as the one that this one amends, are not this one's.
    const held = record.sapBundleId === bundleId ? record : {};
    filings[filingKey as FilingId] = {
      ...held,
      ...closedBy(bundle, record),
      syncedAt,
      ...figuresOf(formSummaries[bundleId]),
    };
  }

  const open = periodMatrix.filter(({ state }) => state !== 'filed');
  for (const row of open) {
    const record = before(row.filingKey);
    const isByHand = record.filed === true && record.source !== 'sap';
    filings[row.filingKey as FilingId] = isByHand
      ? { ...(record as FilingRecord), sapMissingReturn: true, sapDueDate: row.dueDate }
      : { ...trackedAs(row), syncedAt };
  }
  return {
    filings,
    newlyClosedCount,
    closedTotal: periodMatrix.length - open.length,
    openTotal: open.length,
    overdueTotal: open.filter(({ urgency }) => urgency === 'overdue').length,
  };
}

function closedBy(bundle: SapBundle, before: Partial<FilingRecord>): FilingRecord {
  return {
    filed: true,
    closed: true,
    source: 'sap',
    sapBundleId: bundle.bundleId,
    sapFormType: bundle.formTypeId,
    sapFormName: bundle.formName,
    sapStatusId: bundle.statusId,
    sapStatusText: bundle.statusLabelAr,
    sapPeriodId: bundle.periodId,
    receiptNo: bundle.bundleId || before.receiptNo || '',
    filedAt: bundle.receiptDate || bundle.effectiveDate || before.filedAt || '',
  };
}

/** Replaces the record whole: what a rejected return had left there would read as filed figures. */
function trackedAs(row: SapPeriodRow): FilingRecord {
  return {
    filed: false,
    closed: false,
    receiptNo: '',
    filedAt: '',
    source: 'sap_tracker',
    sapState: row.state,
    sapUrgency: row.urgency,
    sapBundleId: row.bundleId,
    sapFormType: row.formTypeId,
    sapFormName: row.formName,
    sapStatusText: row.statusText,
    sapDueDate: row.dueDate,
  };
}

/** Nothing for a return without figures: what is stored of it stays. */
function figuresOf(summary: SapFormSummary | undefined): Partial<FilingRecord> {
  const vat = vatSummary(summary);
  if (vat)
    return {
      sapSales: vat.salesTotal,
      sapOutputVat: vat.outputVat,
      sapInputVat: vat.inputVat,
      sapPriorCredit: vat.priorCredit,
      sapVatDue: vat.netPayable,
      sapCreditCarry: vat.creditCarryForward,
    };
  const annual = annualSummary(summary);
  if (annual)
    return {
      sapRevenue: annual.grossRevenue,
      sapProfitMethod: annual.profitMethod,
      sapProfitRatePct: annual.grossProfitRatePct,
      sapNetProfit: annual.netProfit,
      sapTaxDue: annual.netPayable,
      sapSolidarity: annual.solidarityContribution,
    };
  const other = otherSummary(summary);
  return other
    ? { sapTaxDue: other.netPayable, sapTaxBase: other.taxBase, sapItemCount: other.itemCount }
    : {};
}
