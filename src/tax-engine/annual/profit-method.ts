/*
 * Settles how a year's profit is found and works it out. The method is checked against the
 * taxpayer first, since the default rate depends on it, and both then go into the profit
 * calculation, which trusts them as given. Whatever the method, the result has one shape, with
 * zeros for the deemed figures under the books.
 */
import { numeric, r2 } from '../cents';
import type { EntityRegime } from './entity-regimes';

/** Profit by the books, or deemed: a gross margin of the sales, or the sales less 10 % for professions. */
export type ProfitMethod = 'books' | 'gross_margin_307' | 'prof_10pct_510';

interface MethodFigures {
  netSales: number;
  booksNetProfit: number;
  grossProfitRatePct: number;
  /** General expenses that the deemed gross margin still bears. */
  deductedExpenses: number;
}

export interface MethodProfit {
  profitMethodLabelAr: string;
  deemedGrossProfit: number;
  deemedExpenses: number;
  netProfit: number;
}

/** Only a person without audited books may have the profit deemed. */
export function allowedMethod(asked: unknown, { personType, audited }: EntityRegime): ProfitMethod {
  const mayDeem = personType === 'natural' && !audited;
  return mayDeem && (asked === 'gross_margin_307' || asked === 'prof_10pct_510') ? asked : 'books';
}

export function grossProfitRate(asked: unknown, method: ProfitMethod): number {
  // A rate that reads as 0 counts as not given and becomes 25, or 90 for professions. Others are
  // held within 0 to 100, so -5 gives 0 and 140 gives 100.
  const rate = numeric(asked) || (method === 'prof_10pct_510' ? 90 : 25);
  return Math.min(Math.max(rate, 0), 100);
}

export function profitBy(method: ProfitMethod, figures: MethodFigures): MethodProfit {
  const { netSales, booksNetProfit, grossProfitRatePct, deductedExpenses } = figures;
  if (method === 'gross_margin_307') {
    // Sales of 200,000 at 25 % give 50,000; with 10,000 of deducted expenses the profit is 40,000
    // and the deemed expenses 150,000 + 10,000 = 160,000.
    const deemedGrossProfit = r2((netSales * grossProfitRatePct) / 100);
    return {
      profitMethodLabelAr: `نسبة مجمل ربح تقديرية ${grossProfitRatePct}% (جدول 5A بند 307)`,
      deemedGrossProfit,
      deemedExpenses: r2(Math.max(netSales - deemedGrossProfit, 0) + deductedExpenses),
      netProfit: Math.max(r2(deemedGrossProfit - deductedExpenses), 0),
    };
  }
  if (method === 'prof_10pct_510') {
    const deemedExpenses = r2(netSales * 0.1);
    const netProfit = r2(netSales - deemedExpenses);
    return {
      profitMethodLabelAr: 'مهن حرة وغير تجارية — خصم 10% (جدول 6A بند 510)',
      deemedGrossProfit: netProfit,
      deemedExpenses,
      netProfit,
    };
  }
  return {
    profitMethodLabelAr: 'حسابات منتظمة (إيرادات − مصروفات فعلية)',
    deemedGrossProfit: 0,
    deemedExpenses: 0,
    netProfit: booksNetProfit,
  };
}
