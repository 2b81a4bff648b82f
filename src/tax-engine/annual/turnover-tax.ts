/*
 * Finds the one rate that a turnover falls under and applies it to the whole amount, not slice by
 * slice. Exactly 20,000,000 is still eligible.
 */
import { numeric, r2 } from '../cents';

/** The simplified tax of Law 6/2025 on a year's turnover. */
export type Law6TaxResult =
  | { eligible: true; turnover: number; ratePercent: number; tax: number }
  | { eligible: false; turnover: number; rate: 0; ratePercent: 0; tax: 0; reason: string };

const HIGHEST_TURNOVER = 20_000_000;

/** Each rate holds from this turnover on. */
const RATES = [
  { from: 10_000_000, rate: 0.015 },
  { from: 3_000_000, rate: 0.01 },
  { from: 2_000_000, rate: 0.0075 },
  { from: 500_000, rate: 0.005 },
  { from: 0, rate: 0.004 },
];

export function computeLaw6SmeTax(yearlyTurnover: number): Law6TaxResult {
  const turnover = Math.max(numeric(yearlyTurnover), 0);
  if (turnover > HIGHEST_TURNOVER) {
    const reason = 'تجاوز حجم الأعمال 20 مليون جنيه';
    return { eligible: false, turnover: r2(turnover), rate: 0, ratePercent: 0, tax: 0, reason };
  }
  // The first match wins, so the rates must stay in falling order, and the row from 0 guarantees a
  // match. 3,000,000 pays 1 %, 30,000; 2,000,000 pays 0.75 %, 15,000.
  const { rate } = RATES.find(({ from }) => turnover >= from)!;
  return { eligible: true, turnover: r2(turnover), ratePercent: r2(rate * 100), tax: r2(turnover * rate) };
}
