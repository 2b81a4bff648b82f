/*
 * Works out a year's income statement and income tax from documents, expenses, payroll and
 * options. Trade, expenses, wages and depreciation first give the profit of the books; the allowed
 * profit method then turns it, or the net sales, into the profit that is taxed. Earlier losses
 * come off before the tax, and withheld tax after it. The turnover tax of Law 6 is worked out
 * beside the normal one, but replaces it only if chosen and eligible.
 */
import { assetPurchases, sumOfPurchases } from '../asset-purchases';
import { numeric, r2 } from '../cents';
import { computeDepreciationSchedule, type FixedAsset } from '../depreciation';
import { costOf, incomeOf } from '../document-amounts';
import type { ExpenseRecord } from '../expenses/expense-definition';
import { expandExpensesForRange } from '../expenses/expense-occurrences';
import { personalIncomeTax } from '../income-tax';
import type { LedgerDocument } from '../ledger-document';
import { type PayrollSummary, wagesOver } from '../payroll';
import { recordsOf, trimmed } from '../reading';
import { type AnnualFinancials, type AnnualOptions, EXPENSE_CATEGORIES } from './annual-figures';
import { type EntityRegime, resolveEntityRegime } from './entity-regimes';
import { form101Boxes } from './form101';
import { allowedMethod, grossProfitRate, profitBy } from './profit-method';
import { computeLaw6SmeTax } from './turnover-tax';

const COMPANY_RATE = 0.225;
const SOLIDARITY_RATE = 0.0025;

export function computeAnnualFinancials(
  docs: readonly LedgerDocument[],
  expenses: readonly ExpenseRecord[],
  payroll?: Partial<PayrollSummary> | null,
  options: AnnualOptions = {},
): AnnualFinancials {
  // A blank year means the current one by the local clock. It stays a string, since documents are
  // matched to it with `===`.
  const year = trimmed(options.year) || String(new Date().getFullYear());
  const regime = resolveEntityRegime(options.entityType);
  const trade = tradeOf(docs, year, options.assets ?? []);
  const { expensesByCategory, manualExpensesTotal } = expensesOf(expenses, year);
  const depreciationSchedule = computeDepreciationSchedule(options.assets ?? [], year);
  const taxDepreciationTotal = depreciationSchedule.totalYearDepreciation;
  const { gross: payrollGross, employerInsurance } = wagesOver(payroll, `${year}-01`, `${year}-12`);

  const { netSales, portalPurchases, salesWhtCredit } = trade;
  // Fixed assets are already out of `portalPurchases`, so that their cost enters through
  // depreciation and isn't counted twice.
  const totalCosts = r2(
    portalPurchases + manualExpensesTotal + taxDepreciationTotal + payrollGross + employerInsurance,
  );
  const booksNetProfit = r2(netSales - totalCosts);

  const profitMethod = allowedMethod(options.profitMethod, regime);
  const grossProfitRatePct = grossProfitRate(options.grossProfitRatePct, profitMethod);
  const deductedExpenses = options.deductGeneralExpensesIn307 ? manualExpensesTotal : 0;
  const method = profitBy(profitMethod, { netSales, booksNetProfit, grossProfitRatePct, deductedExpenses });

  // A negative loss counts as none; otherwise it would raise the taxable profit.
  const loss = Math.max(numeric(options.carryForwardLoss), 0);
  // Only the books method uses up losses, and no more than the profit: 150,000 of losses against a
  // profit of 100,000 uses 100,000.
  const carryForwardLossUsed =
    profitMethod === 'books' ? r2(Math.min(Math.max(method.netProfit, 0), loss)) : 0;
  const taxableProfit = Math.max(r2(method.netProfit - carryForwardLossUsed), 0);
  const tax = normalTax(taxableProfit, regime);

  const law6Regime = computeLaw6SmeTax(netSales);
  // Negative where Law 6 would cost more than the normal tax; the result then recommends the
  // normal one and shows savings of 0.
  const savings = law6Regime.eligible ? r2(tax - law6Regime.tax) : 0;
  // The recommendation alone changes nothing here: without `useLaw6` the normal tax is due, even
  // if it is higher.
  const baseTax = options.useLaw6 && law6Regime.eligible ? law6Regime.tax : tax;
  // Withheld tax can bring the tax down to 0 but not below, and it isn't set against the
  // solidarity contribution, which is added afterwards.
  const netTaxAfterWhtCredit = Math.max(r2(baseTax - salesWhtCredit), 0);
  const solidarityContribution = r2(netSales * SOLIDARITY_RATE);
  // `booksTax` takes the whole loss off the books' profit under any method, so it can differ from
  // the normal tax.
  const result: AnnualFinancials = {
    year,
    entityType: regime.key,
    regime,
    profitMethod,
    grossProfitRatePct,
    ...trade,
    expensesByCategory,
    manualExpensesTotal,
    taxDepreciationTotal,
    depreciationSchedule,
    payrollGross,
    employerInsurance,
    totalCosts,
    booksNetProfit,
    booksTax: normalTax(Math.max(r2(booksNetProfit - loss), 0), regime),
    ...method,
    carryForwardLossUsed,
    taxableProfit,
    solidarityContribution,
    totalTaxAndSolidarity: r2(netTaxAfterWhtCredit + solidarityContribution),
    normalRegime: { form: regime.form, tax },
    law6Regime,
    netTaxAfterWhtCredit,
    recommended: savings > 0 ? 'law6' : 'normal',
    potentialSavings: Math.max(savings, 0),
  };
  // The boxes are filled from the finished result, so this comes last. The deducted expenses go
  // along separately because the result has no field for them.
  if (regime.key === 'natural_101') result.form101Boxes = form101Boxes(result, deductedExpenses);
  return result;
}

/** The year's sales and purchases; the sums are rounded once. */
function tradeOf(docs: readonly LedgerDocument[], year: string, assets: readonly FixedAsset[]) {
  const ofYear = recordsOf(docs).filter((doc) => doc.status === 'valid' && doc.year === year);
  const sums = { sales: 0, returns: 0, purchases: 0, withheld: 0 };
  for (const doc of ofYear) {
    // A credit note takes back what an invoice added. Sales credits are summed apart as positive
    // returns, while purchases and withheld tax are netted at once.
    const sign = doc.kind === 'credit' ? -1 : 1;
    if (doc.direction !== 'sale') sums.purchases += sign * costOf(doc);
    else {
      sums.withheld += sign * numeric(doc.whtAmount);
      sums[sign > 0 ? 'sales' : 'returns'] += incomeOf(doc);
    }
  }
  const [grossSales, salesReturns] = [r2(sums.sales), r2(sums.returns)];
  // Looked up among this year's valid documents only, the same ones whose costs were just summed.
  const purchasedAssets = sumOfPurchases(assetPurchases(assets, ofYear));
  return {
    grossSales,
    salesReturns,
    netSales: Math.max(r2(grossSales - salesReturns), 0),
    portalPurchases: Math.max(r2(sums.purchases - purchasedAssets), 0),
    purchasedAssets,
    salesWhtCredit: Math.max(r2(sums.withheld), 0),
  };
}

function expensesOf(expenses: readonly ExpenseRecord[], year: string) {
  const expensesByCategory = { rent: 0, utilities: 0, services: 0, supplies: 0, depreciation: 0, other: 0 };
  for (const { category, amount } of expandExpensesForRange(expenses, `${year}-01`, `${year}-12`)) {
    // A category outside the list counts as `other`, so its amount still reaches the total.
    const key = EXPENSE_CATEGORIES.find((known) => known === category) ?? 'other';
    expensesByCategory[key] = r2(expensesByCategory[key] + amount);
  }
  const manualExpensesTotal = EXPENSE_CATEGORIES.reduce(
    (total, key) => r2(total + expensesByCategory[key]),
    0,
  );
  return { expensesByCategory, manualExpensesTotal };
}

/**
 * A person is taxed by `personalIncomeTax`, a company at a flat rate: 360,000 × 0.225 = 81,000.
 */
function normalTax(taxable: number, { personType }: EntityRegime): number {
  return personType === 'natural' ? personalIncomeTax(taxable) : r2(taxable * COMPANY_RATE);
}
