/*
 * Checks the annual tax calculation from documents to final figures, with round amounts that can
 * be followed by hand. The cases cover a company by its books, a person on a deemed margin, a
 * profession, entities bound to their books, and losses above the profit. A table then tests the
 * turnover tax at the edges of its bands.
 */
import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { summarizePayroll } from '../payroll';
import type { AnnualOptions } from './annual-figures';
import { computeAnnualFinancials } from './annual-financials';
import { computeLaw6SmeTax } from './turnover-tax';

const EMPLOYEE = { id: '1', name: '', nationalId: '', insuranceNo: '', insured: false };
const sales = (netAmount: number) => [ledgerDocument({ netAmount })];
/**
 * No expenses and no payroll, so the profit of the books equals the sales unless assets are given.
 */
const year = (netAmount: number, options: AnnualOptions) =>
  computeAnnualFinancials(sales(netAmount), [], null, { year: 2025, ...options });

describe('the annual income tax', () => {
  it('of a company by its books', () => {
    // The first four make net sales of 1,050,000 − 50,000 and purchases of 300,000 − 20,000. The
    // last two must be left out: one is invalid, the other belongs to 2024.
    const docs = [
      ledgerDocument({ netAmount: 1_050_000, whtAmount: 12_000 }),
      ledgerDocument({ kind: 'credit', netAmount: 50_000, whtAmount: 500 }),
      ledgerDocument({ direction: 'purchase', netAmount: 300_000 }),
      ledgerDocument({ direction: 'purchase', kind: 'credit', netAmount: 20_000 }),
      ledgerDocument({ netAmount: 999, status: 'invalid' }),
      ledgerDocument({ netAmount: 999, dateIssued: '2024-12-31' }),
    ];
    const financials = computeAnnualFinancials(
      docs,
      [
        { category: 'rent', amount: 5000, startDate: '2025-01-01', frequency: 'monthly' },
        { category: 'gifts', amount: 18_000, startDate: '2025-01-01' },
      ],
      summarizePayroll([{ ...EMPLOYEE, grossMonthly: 16_000 }]),
      {
        year: '2025',
        carryForwardLoss: 40_000,
        assets: [{ id: 'a', name: '', category: 'computers', cost: 100_000, purchaseDate: '2025-01-01' }],
      },
    );
    // Costs are 280,000 of purchases, 60,000 of rent, 18,000 of gifts under `other`, 12 × 16,000 =
    // 192,000 of wages, and 50,000 more from the remaining inputs. The normal tax of 81,000 less
    // 11,500 withheld leaves 69,500, and 0.25 % of the sales adds 2,500.
    expect(financials).toMatchObject({
      entityType: 'corp_106',
      netSales: 1_000_000,
      portalPurchases: 280_000,
      expensesByCategory: { rent: 60_000, other: 18_000 },
      totalCosts: 600_000,
      booksNetProfit: 400_000,
      carryForwardLossUsed: 40_000,
      taxableProfit: 360_000,
      normalRegime: { tax: 81_000 },
      booksTax: 81_000,
      law6Regime: { eligible: true, ratePercent: 0.5, tax: 5000 },
      recommended: 'law6',
      potentialSavings: 76_000,
      salesWhtCredit: 11_500,
      netTaxAfterWhtCredit: 69_500,
      solidarityContribution: 2500,
      totalTaxAndSolidarity: 72_000,
    });
    // `toMatchObject` ignores extra fields, so the absence of the boxes needs its own check.
    expect(financials.form101Boxes).toBeUndefined();
  });

  it('of a person on a deemed gross margin, with the boxes of the return', () => {
    // No rate is given, so 25 % applies: 800,000 gives a profit of 200,000. The loss of 1,000
    // stays unused because the method isn't the books.
    const options = { entityType: 'sole', profitMethod: 'gross_margin_307', carryForwardLoss: 1000 };
    expect(year(800_000, options)).toMatchObject({
      grossProfitRatePct: 25,
      deemedExpenses: 600_000,
      netProfit: 200_000,
      carryForwardLossUsed: 0,
      normalRegime: { tax: 29_750 },
      form101Boxes: {
        box304_dailyRevenue: 800_000,
        box305_workDays: 1,
        box308_grossProfit: 200_000,
        box313_generalExp: 0,
        box320_netCommercial: 200_000,
        box509_profRevenue: 0,
        box122_netPayable: 29_750,
        boxA079_solidarity25pm: 2000,
      },
    });
  });

  it('of a profession on 90 % of its sales', () => {
    // A tenth of the sales, 50,000, is the deemed cost, and the profit goes into the professional
    // box, not the commercial one.
    expect(year(500_000, { entityType: 'natural_101', profitMethod: 'prof_10pct_510' })).toMatchObject({
      grossProfitRatePct: 90,
      netProfit: 450_000,
      normalRegime: { tax: 87_250 },
      form101Boxes: { box320_netCommercial: 0, box510_profDeemed10Pct: 50_000, box516_netProf: 450_000 },
    });
  });

  // `constructor` is a name that plain objects inherit, so a careless lookup by key would find
  // something for it.
  it.each(['natural_105', 'corp_102', 'corp', 'constructor', undefined])(
    'of %s is by the books, whatever was chosen',
    (entityType) => {
      expect(year(100_000, { entityType, profitMethod: 'gross_margin_307' }).profitMethod).toBe('books');
    },
  );

  it('leaves nothing to tax when earlier losses are larger than the profit', () => {
    // With no normal tax left, the turnover tax could only cost more, so nothing is saved by it.
    expect(year(100_000, { carryForwardLoss: 150_000 })).toMatchObject({
      carryForwardLossUsed: 100_000,
      taxableProfit: 0,
      booksTax: 0,
      recommended: 'normal',
      potentialSavings: 0,
    });
  });
});

it.each([
  [499_999.99, 2000],
  [500_000, 2500],
  [2_000_000, 15_000],
  [3_000_000, 30_000],
  [10_000_000, 150_000],
  [20_000_000, 300_000],
  [20_000_000.01, 0],
])('the simplified tax on a turnover of %d is %d', (turnover, tax) => {
  expect(computeLaw6SmeTax(turnover)).toMatchObject({ eligible: turnover <= 20_000_000, tax });
});
