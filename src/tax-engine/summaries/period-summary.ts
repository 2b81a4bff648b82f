/*
 * Puts together the figures of one period from documents, expenses, payroll and assets. The years
 * found in the documents help to resolve the range, and the range then selects the documents. Each
 * selected document goes into the totals and, if the chart shows its month, into that month's
 * bucket too. Costs that arise by the month are counted only up to the present month while the
 * period is running, and the profit is the margin less these costs.
 */
import { assetPurchases, sumOfPurchases } from '../asset-purchases';
import { r2 } from '../cents';
import { depreciationOver, type FixedAsset } from '../depreciation';
import type { ExpenseRecord } from '../expenses/expense-definition';
import { type ExpenseOccurrence, expandExpensesForRange } from '../expenses/expense-occurrences';
import type { LedgerDocument } from '../ledger-document';
import { type PayrollSummary, wagesOver } from '../payroll';
import { enumerateMonths, isMonthKey, shiftYmFrom, timeOr } from '../periods';
import { recordsOf } from '../reading';
import { applyDocToBucket, emptyPeriodBucket, type PeriodBucket } from './period-bucket';
import { type AccountingPeriod, type PeriodRange, resolvePeriodRange } from './period-range';
import { computeReconciliation, type ReconciliationReport } from './reconciliation';
import { yearsOf } from './yearly-summary';

export interface PeriodSummary {
  range: PeriodRange;
  /** Newest first. */
  availableYears: string[];
  /**
   * Of every status, so cancelled and refused ones are among them.
   */
  docs: LedgerDocument[];
  /**
   * Over the whole period, including months still to come; `expensesSoFar` stops at the present
   * one.
   */
  expenses: ExpenseOccurrence[];
  totals: PeriodBucket;
  manualExpensesTotal: number;
  /** Fixed assets among the purchases of `totals`: the profit counts their depreciation instead. */
  purchasedAssets: number;
  /** Whether the present month is one of the period's: what follows counts no cost of a later one. */
  isRunning: boolean;
  expensesSoFar: number;
  proratedDepreciation: number;
  estimatedProfit: number;
  /** For the chart: the last twelve months at most. */
  months: PeriodBucket[];
  reconciliation: ReconciliationReport;
}

const CHART_MONTHS = 12;

export function computePeriodSummary(
  docs: readonly LedgerDocument[],
  expenseDefinitions: readonly ExpenseRecord[],
  payroll?: Partial<PayrollSummary> | null,
  period?: AccountingPeriod,
  options: { now?: Date; nowMs?: number; assets?: readonly FixedAsset[] } = {},
): PeriodSummary {
  // Decides the months; the hours left for cancelling are reckoned from `options.nowMs` instead.
  const now = timeOr(options.now);
  const all = recordsOf(docs);
  const availableYears = yearsOf(all);
  const range = resolvePeriodRange(period, now, availableYears);
  const { fromYm, toYm, year, isAll } = range;
  // All years let undated documents through. Otherwise the key must also be a real month, since a
  // malformed text could sort between the two ends.
  const inPeriod = all.filter(
    ({ monthKey }) => isAll || (monthKey >= fromYm && monthKey <= toYm && isMonthKey(monthKey)),
  );

  const totals = emptyPeriodBucket(range.preset, range.label);
  // All years chart the latest year only. A longer custom range keeps its last twelve months, and
  // the map keeps their order.
  const listed = isAll ? enumerateMonths(`${year}-01`, `${year}-12`) : enumerateMonths(fromYm, toYm);
  const months = new Map(
    listed
      .slice(-CHART_MONTHS)
      .map(({ key, label, shortLabel }) => [key, { ...emptyPeriodBucket(key, label), shortLabel }]),
  );
  for (const doc of inPeriod) {
    applyDocToBucket(totals, doc);
    // Documents outside the charted months count in the totals alone, so the months needn't add up
    // to them.
    const month = months.get(doc.monthKey);
    if (month) applyDocToBucket(month, doc);
  }

  const expenses = expandExpensesForRange(expenseDefinitions, fromYm, toYm, { now });
  const presentMonth = shiftYmFrom(now, 0);
  const isRunning = fromYm <= presentMonth && presentMonth <= toYm;
  // A period wholly past or wholly ahead counts all its months. In January 2025, a range from
  // January to February stops at 2025-01.
  const lastMonth = isRunning ? presentMonth : toYm;
  const expensesSoFar = sumOf(expenses.filter(({ monthKey }) => monthKey <= lastMonth));
  const wages = wagesOver(payroll, fromYm, lastMonth);
  const proratedDepreciation = depreciationOver(options.assets ?? [], fromYm, lastMonth);
  const purchasedAssets = sumOfPurchases(assetPurchases(options.assets ?? [], inPeriod));
  // `grossMargin` won't do here: it still has the assets' price in it, which would be counted
  // again as depreciation. Sales of 900 and purchases of 357 without assets leave 543; less
  // expenses of 20.2, wages of 220 and depreciation of 20, the profit is 282.8.
  const margin = totals.salesNetTotal - Math.max(totals.purchNetTotal - purchasedAssets, 0);
  return {
    range,
    availableYears,
    docs: inPeriod,
    expenses,
    totals,
    manualExpensesTotal: sumOf(expenses),
    purchasedAssets,
    isRunning,
    expensesSoFar,
    proratedDepreciation,
    estimatedProfit: r2(
      margin - expensesSoFar - wages.gross - wages.employerInsurance - proratedDepreciation,
    ),
    months: [...months.values()],
    reconciliation: computeReconciliation(inPeriod, options.nowMs),
  };
}

/**
 * Rounds after each addition, so that fractions of a cent don't pile up; 0 for an empty list.
 */
function sumOf(expenses: readonly ExpenseOccurrence[]): number {
  return expenses.reduce((total, { amount }) => r2(total + amount), 0);
}
