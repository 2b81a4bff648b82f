/*
 * Fills the boxes of the form from a year that has been computed already; the one figure worked
 * out here is box 122. The profit method decides which block carries figures: boxes 304 to 308 for
 * the gross margin, 509 to 516 for professions, and neither for the books.
 */
import { r2 } from '../cents';
import type { AnnualFinancials, Form101Boxes } from './annual-figures';

/** A year's revenue is declared as that of one working day. */
export function form101Boxes(
  year: Omit<AnnualFinancials, 'form101Boxes'>,
  deductedExpenses: number,
): Form101Boxes {
  const { profitMethod, netSales, netProfit, salesWhtCredit } = year;
  const margin = (figure: number) => (profitMethod === 'gross_margin_307' ? figure : 0);
  const profession = (figure: number) => (profitMethod === 'prof_10pct_510' ? figure : 0);
  // Tax withheld beyond the tax due does not make box 122 negative: 1,000 of tax against 1,200
  // withheld gives 0, while boxes 113 and 115 still show both figures.
  const tax = year.normalRegime.tax;
  return {
    profitMethod,
    box304_dailyRevenue: margin(netSales),
    box305_workDays: margin(1),
    box306_annualRevenue: margin(netSales),
    box307_grossProfitPct: margin(year.grossProfitRatePct),
    box308_grossProfit: margin(year.deemedGrossProfit),
    box313_generalExp: profitMethod === 'gross_margin_307' ? deductedExpenses : year.manualExpensesTotal,
    box320_netCommercial: profitMethod === 'prof_10pct_510' ? 0 : netProfit,
    box509_profRevenue: profession(netSales),
    box510_profDeemed10Pct: profession(year.deemedExpenses),
    box516_netProf: profession(netProfit),
    box102_or_103_netActivity: netProfit,
    box105_totalNetIncome: year.taxableProfit,
    box110_taxDue: tax,
    box113_netTaxDue: tax,
    box115_whtCredit: salesWhtCredit,
    box122_netPayable: Math.max(r2(tax - salesWhtCredit), 0),
    boxA079_solidarity25pm: year.solidarityContribution,
  };
}
