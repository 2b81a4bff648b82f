/*
 * Assembles four sheets from figures that are already worked out: the return, the trial balance,
 * the tax depreciation, and the customers with the suppliers. buildAnnualPackageWorkbook writes
 * each title row and puts the data rows under it, most of them from the helpers below. Apart from
 * rounding and one sum for payroll, nothing is calculated here. Titles and cells are matched only
 * by position, so a column that is added or moved in one place has to change in the other too.
 */
import type { AnnualFinancials } from '../../tax-engine/annual/annual-figures';
import type { PartyBalance, PartyStatements } from '../../tax-engine/books/party-statements';
import type { TrialBalance } from '../../tax-engine/books/trial-balance';
import { r2 } from '../../tax-engine/cents';
import type { DepreciationSchedule } from '../../tax-engine/depreciation';
import { buildCustomWorkbook } from '../workbook/custom-workbook';

type Rows = (string | number)[][];

/**
 * A year's return with the books behind it. What is not given leaves its sheet with headers alone. `remarks` are further
 * lines under the return's figures.
 */
export function buildAnnualPackageWorkbook(
  financials?: AnnualFinancials | null,
  trialBalance?: TrialBalance | null,
  depreciation?: DepreciationSchedule | null,
  parties?: PartyStatements | null,
  remarks: Rows = [],
): Uint8Array<ArrayBuffer> {
  // The four inputs are independent of each other. Remarks are added even without financials, and
  // then stand directly under the titles. No sheet declares numeric columns, because the year
  // shares its column with the amounts and would otherwise be shown with decimals.
  return buildCustomWorkbook([
    {
      name: 'الإقرار-وقائمة-الدخل',
      rows: [['البند', 'القيمة (ج.م)', 'ملاحظات'], ...(financials ? returnRows(financials) : []), ...remarks],
    },
    {
      name: 'ميزان-المراجعة',
      rows: [
        ['كود الحساب', 'اسم الحساب', 'النوع', 'مدين (ج.م)', 'دائن (ج.م)', 'الرصيد'],
        ...(trialBalance ? balanceRows(trialBalance) : []),
      ],
    },
    {
      name: 'الإهلاك-الضريبي',
      rows: [
        [
          ...['اسم الأصل', 'الفئة الضريبية', 'تاريخ الشراء', 'التكلفة', 'المعدل %'],
          ...['إهلاك معجل 30%', 'إهلاك السنة', 'القيمة الدفترية آخر السنة'],
        ],
        ...(depreciation?.rows ?? []).map((row) => [
          ...[row.name, row.categoryLabel, row.purchaseDate],
          ...[row.cost, row.ratePct, row.acceleratedAmount, row.yearDepreciation, row.endingBookValue].map(
            r2,
          ),
        ]),
      ],
    },
    {
      name: 'العملاء-والموردين',
      rows: [
        [
          ...['النوع', 'الرقم الضريبي', 'الاسم', 'عدد المستندات'],
          ...['إجمالي الفواتير', 'المسدد / المحصّل', 'الرصيد المفتوح'],
        ],
        ...(parties?.customers ?? []).map((party) => partyRow('عميل', party)),
        ...(parties?.suppliers ?? []).map((party) => partyRow('مورد', party)),
      ],
    },
  ]);
}

/**
 * Gives sixteen rows of label, value and note. Payroll and employer insurance are added before
 * rounding, so 100.004 and 50.004 show as 150.01, where rounding each first would give 150.
 */
function returnRows(year: AnnualFinancials): Rows {
  const { normalRegime, law6Regime } = year;
  // Without eligibility the row of this regime still appears, with 0 as its tax. This note is what
  // tells such a 0 from a tax that really came to nothing.
  const law6Note = law6Regime.eligible ? `نسبة ${law6Regime.ratePercent}%` : 'غير مؤهل (>20 مليون)';
  // Absent or zero purchased assets leave the note empty.
  const assetsNote = year.purchasedAssets ? `بدون أصول ثابتة قيمتها ${r2(year.purchasedAssets)}` : '';
  return [
    ['السنة المالية', year.year, normalRegime.form],
    ['إجمالي المبيعات', r2(year.grossSales), ''],
    ['مردودات / إشعارات دائنة مبيعات', r2(year.salesReturns), ''],
    ['صافي المبيعات', r2(year.netSales), ''],
    ['المشتريات (بوابة + يدوي + استيراد)', r2(year.portalPurchases), assetsNote],
    ['الإيجارات والمصروفات الدورية', r2(year.manualExpensesTotal), ''],
    ['المرتبات وحصة الشركة في التأمينات', r2(year.payrollGross + year.employerInsurance), ''],
    ['الإهلاك الضريبي للأصول (مادة 25/27)', r2(year.taxDepreciationTotal), ''],
    ['إجمالي التكاليف والمصروفات', r2(year.totalCosts), ''],
    ['صافي الربح المحاسبي', r2(year.netProfit), ''],
    ['خسائر مرحّلة مخصومة (مادة 29)', r2(year.carryForwardLossUsed), ''],
    ['الوعاء الضريبي الخاضع', r2(year.taxableProfit), ''],
    ['الضريبة المستحقة — النظام العادي', r2(normalRegime.tax), normalRegime.form],
    ['الضريبة — قانون 6 لسنة 2025 المبسط', law6Regime.eligible ? r2(law6Regime.tax) : 0, law6Note],
    ['رصيد الخصم تحت حساب الضريبة (T4 مبيعات)', r2(year.salesWhtCredit), 'يُخصم من الضريبة المستحقة'],
    ['صافي الضريبة النهائية للسداد', r2(year.netTaxAfterWhtCredit), ''],
  ];
}

/**
 * The closing row takes its totals from the trial balance instead of adding up the rounded rows
 * above it. Its third cell, under the account type, carries the verdict on whether the books
 * balance, and its last cell is a fixed 0.
 */
function balanceRows({ accounts, totalDebit, totalCredit, balanced }: TrialBalance): Rows {
  return [
    ...accounts.map(({ code, name, typeLabel, debit, credit, balance }) => [
      ...[code, name, typeLabel],
      ...[debit, credit, balance].map(r2),
    ]),
    ['', 'الإجمالي', balanced ? 'متوازن ✓' : 'غير متوازن', r2(totalDebit), r2(totalCredit), 0],
  ];
}

/**
 * Customers and suppliers share one sheet, so the first cell names the side. The count of
 * documents is passed on unrounded, unlike the three amounts.
 */
function partyRow(side: string, party: PartyBalance): (string | number)[] {
  const { rin, name, count, totalBilled, totalPaid, balance } = party;
  return [side, rin, name, count, ...[totalBilled, totalPaid, balance].map(r2)];
}
