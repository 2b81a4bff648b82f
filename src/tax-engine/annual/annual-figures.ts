import type { DepreciationSchedule, FixedAsset } from '../depreciation';
import type { EntityRegime } from './entity-regimes';
import type { MethodProfit, ProfitMethod } from './profit-method';
import type { Law6TaxResult } from './turnover-tax';

export interface AnnualOptions {
  year?: number | string;
  entityType?: string;
  profitMethod?: string;
  grossProfitRatePct?: number;
  deductGeneralExpensesIn307?: boolean;
  /** Losses of earlier years, in pounds. */
  carryForwardLoss?: number;
  /** Whether the company chose the turnover tax of Law 6/2025. */
  useLaw6?: boolean;
  assets?: readonly FixedAsset[];
}

export const EXPENSE_CATEGORIES = [
  'rent',
  'utilities',
  'services',
  'supplies',
  'depreciation',
  'other',
] as const;
type ExpenseCategory = (typeof EXPENSE_CATEGORIES)[number];

/** A year's income statement and income tax, in pounds. */
export interface AnnualFinancials extends MethodProfit {
  year: string;
  entityType: string;
  regime: EntityRegime;
  profitMethod: ProfitMethod;
  grossProfitRatePct: number;
  grossSales: number;
  salesReturns: number;
  netSales: number;
  /** Without the fixed assets among them. */
  portalPurchases: number;
  purchasedAssets: number;
  expensesByCategory: Record<ExpenseCategory, number>;
  manualExpensesTotal: number;
  taxDepreciationTotal: number;
  depreciationSchedule: DepreciationSchedule;
  payrollGross: number;
  employerInsurance: number;
  totalCosts: number;
  booksNetProfit: number;
  /** What the profit of the books would bear, whatever the method. */
  booksTax: number;
  carryForwardLossUsed: number;
  taxableProfit: number;
  /** What customers withheld from the year's sales. */
  salesWhtCredit: number;
  solidarityContribution: number;
  totalTaxAndSolidarity: number;
  /** Only of a company that files Form 101. */
  form101Boxes?: Form101Boxes;
  normalRegime: { form: string; tax: number };
  law6Regime: Law6TaxResult;
  netTaxAfterWhtCredit: number;
  recommended: 'law6' | 'normal';
  potentialSavings: number;
}

/** Return Form 101, box by box. */
export interface Form101Boxes {
  profitMethod: ProfitMethod;
  box304_dailyRevenue: number;
  box305_workDays: number;
  box306_annualRevenue: number;
  box307_grossProfitPct: number;
  box308_grossProfit: number;
  box313_generalExp: number;
  box320_netCommercial: number;
  box509_profRevenue: number;
  box510_profDeemed10Pct: number;
  box516_netProf: number;
  box102_or_103_netActivity: number;
  box105_totalNetIncome: number;
  box110_taxDue: number;
  box113_netTaxDue: number;
  box115_whtCredit: number;
  box122_netPayable: number;
  boxA079_solidarity25pm: number;
}
