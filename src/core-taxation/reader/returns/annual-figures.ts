/*
 * Defines which fields of the annual summary count as its figures, and a blank set of them to
 * start from.
 */
import type { SapAnnualSummary } from '../../position/form-summaries';

/** What an annual return comes to. */
export type AnnualFigures = Pick<
  SapAnnualSummary,
  | 'profitMethod'
  | 'grossProfitRatePct'
  | 'workingDays'
  | 'grossRevenue'
  | 'purchasesReported'
  | 'generalExpenses'
  | 'netProfit'
  | 'taxDue'
  | 'smeTax'
  | 'priorCredit'
  | 'whtCredits'
  | 'advancePaid'
  | 'netPayable'
  | 'solidarityContribution'
>;

/**
 * figuresByFieldNames fills a figure only while it is 0, so 0 also stands for not found yet. Copy
 * this shared object before changing it.
 */
export const NO_FIGURES: AnnualFigures = {
  profitMethod: 'books',
  grossProfitRatePct: 0,
  workingDays: 0,
  grossRevenue: 0,
  purchasesReported: 0,
  generalExpenses: 0,
  netProfit: 0,
  taxDue: 0,
  smeTax: 0,
  priorCredit: 0,
  whtCredits: 0,
  advancePaid: 0,
  netPayable: 0,
  solidarityContribution: 0,
};
