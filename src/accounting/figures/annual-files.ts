import { buildAnnualPackageWorkbook } from '../../exports/reports/annual-package';
import { buildCsvFromRows } from '../../shared/csv';
import { r2 } from '../../tax-engine/cents';
import type { OpenBooks } from '../thread/open-books';
import { annualReturn } from './annual-return';
import type { BookFile } from './book-file';
import { gapRows } from './gap-rows';
import { openTaxOf } from './open-tax';

const monthsOf = (year: string) => ({ fromYm: `${year}-01`, toYm: `${year}-12` });

/** What the accountant needs for the return: its figures and the books behind them. */
export function annualPackage(books: OpenBooks, year: string): BookFile {
  const months = monthsOf(year);
  const financials = books.annual(year);
  return {
    name: `quorvalen-annual-tax-package-${year}.xlsx`,
    content: buildAnnualPackageWorkbook(
      financials,
      books.trialBalance(months),
      financials.depreciationSchedule,
      books.statements(months),
      gapRows(books, openTaxOf(books.docsOf(year)), months),
    ),
  };
}

export function annualSummaryFile(books: OpenBooks, year: string): BookFile {
  const figures = annualReturn(books, year);
  const { law6Regime } = figures;
  const rows = [
    ['البند', 'القيمة'],
    ['طريقة المحاسبة', figures.profitMethodLabelAr],
    ['صافي المبيعات', figures.netSales],
    ['المشتريات', figures.portalPurchases],
    ['الإيجارات والمصروفات', figures.manualExpensesTotal],
    ['الإهلاك الضريبي', figures.taxDepreciationTotal],
    ['المرتبات والتأمينات', figures.payrollTotal],
    ['صافي الربح', figures.netProfit],
    ['الوعاء الضريبي', figures.taxableProfit],
    ['ضريبة النظام العادي', figures.normalRegime.tax],
    // No more than the tax comes to, whatever was withheld.
    ['المخصوم منها تحت حساب الضريبة (T4)', r2(figures.normalRegime.tax - figures.netTaxAfterWhtCredit)],
    ['صافي المستحق بعد T4', figures.netTaxAfterWhtCredit],
    ['المساهمة التكافلية 2.5‰', figures.solidarityContribution],
    ['الإجمالي (صافي المستحق + المساهمة)', figures.totalTaxAndSolidarity],
    ['ضريبة قانون 6/2025', law6Regime.eligible ? law6Regime.tax : 'غير مؤهل'],
    ...gapRows(books, figures.openTax, monthsOf(year)),
  ];
  return { name: `quorvalen-annual-${year}.csv`, content: buildCsvFromRows(rows) };
}

export function yearMonthsFile(books: OpenBooks, year: string): BookFile {
  const headers = [
    ...['الشهر', 'صافي المبيعات', 'صافي المشتريات', 'دائن مبيعات'],
    ...['ق.م.ض مخرجات', 'ق.م.ض مدخلات', 'صافي ق.م.ض', 'المستندات'],
  ];
  const rows = books
    .yearly(year)
    .months.map((month) => [
      ...[month.label, month.salesNetTotal, month.purchNetTotal, month.salesCreditNet],
      ...[month.outputVat, month.inputVat, month.netVat, month.totalDocs],
    ]);
  return { name: `quorvalen-months-${year}.csv`, content: buildCsvFromRows([headers, ...rows]) };
}
