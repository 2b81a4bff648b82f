/*
 * Reads Form 101 in two passes: the rows are first collected into maps from item number to amount,
 * then the figures are worked out from those maps. The items that were filled in decide the profit
 * method, and the summary schedule adds tax, credits and the payable on top. Amounts already known
 * from the header serve where the schedules have none.
 */
import { r2 } from '../../../tax-engine/cents';
import { trimmed } from '../../../tax-engine/reading';
import type { AnnualFigures } from './annual-figures';
import { amount, type SapFormRow } from './form-rows';

/** The three schedules of Form 101, by their items' numbers. */
interface Schedules {
  /** Table 3. */
  summary: Map<string, number>;
  /** Table 5A. */
  commercial: Map<string, number>;
  /** Table 6A. */
  professional: Map<string, number>;
  /** The flat tax of small enterprises, where the summary has a line for it. */
  smeTax: number;
}

/**
 * The law's number may be written in Western or Arabic digits.
 */
const SME_TAX = /قانون\s*[1١][5٥][2٢]|113\/1|١\/١١٣/;

/** Null for a return that has none of them. */
export function schedulesOf(rows: readonly SapFormRow[]): Schedules | null {
  const schedules: Schedules = {
    summary: new Map(),
    commercial: new Map(),
    professional: new Map(),
    smeTax: 0,
  };
  // Items are keyed by their trimmed text, which is why lookups turn numbers into strings. A blank
  // or "-" item is skipped, and a repeated item overwrites the earlier one.
  const note = (schedule: Map<string, number>, item: unknown, value: unknown) => {
    const number = trimmed(item);
    if (number && number !== '-') schedule.set(number, amount(value));
  };
  // One row can feed all three schedules, as each has its own pair of fields.
  for (const { fields } of rows) {
    note(schedules.summary, fields.A_550_ITEM_06_E, fields.A_552_T101_3_DEC_YR_E);
    note(schedules.commercial, fields.A_565_T101_5A_ITEM_E, fields.A_566_T101_5A_DEC_Y_E);
    note(schedules.professional, fields.A_571_T1016A_ITEM_E, fields.A_572_T1016A_DEC_Y_E);
    const flatTax = SME_TAX.test(trimmed(fields.A_551_T101_3_TAX_ST_E))
      ? amount(fields.A_552_T101_3_DEC_YR_E)
      : 0;
    // A later line without the flat tax must not reset what an earlier one gave.
    if (flatTax > 0) schedules.smeTax = flatTax;
  }
  const { summary, commercial, professional } = schedules;
  // The flat tax alone doesn't count as a schedule; at least one numbered item is needed.
  return summary.size + commercial.size + professional.size > 0 ? schedules : null;
}

export function figuresOfForm101(schedules: Schedules, known: AnnualFigures): AnnualFigures {
  // An absent item reads as 0, so the `||` chains below pass over absent and zero items alike.
  const summary = (item: number) => schedules.summary.get(String(item)) ?? 0;
  const smeTax = schedules.smeTax || known.smeTax;
  // The flat tax is settled first because the choice of method looks at it.
  const method = figuresByMethod(schedules, { ...known, smeTax });
  const { commercial, professional } = schedules;
  const taxDue = summary(113) || summary(110) || smeTax;
  // The credit may come with a minus, as in "100-"; its size is what is subtracted later.
  const priorCredit = Math.abs(summary(114));
  const whtCredits = summary(115);
  const advancePaid = summary(116);
  const grossRevenue = method.grossRevenue;
  // These fields override those of `method`. Item 122 uses `??`, so a stated 0 stands: tax due 900
  // with item 122 at 0 leaves 0 to pay. Without item 122, 900 less a credit of 100 gives 800,
  // never below 0. A missing solidarity contribution is 0.25% of revenue: 500,000 gives 1250.
  return {
    ...method,
    netProfit:
      summary(105) ||
      summary(102) ||
      summary(103) ||
      commercial.get('320') ||
      professional.get('516') ||
      commercial.get('308') ||
      0,
    taxDue,
    priorCredit,
    whtCredits,
    advancePaid,
    netPayable:
      schedules.summary.get('122') ?? Math.max(r2(taxDue - priorCredit - whtCredits - advancePaid), 0),
    solidarityContribution: known.solidarityContribution || r2(Math.max(grossRevenue, 0) * 0.0025),
  };
}

/** How the profit was arrived at, which shows in the items that were filled in. */
function figuresByMethod({ commercial, professional }: Schedules, known: AnnualFigures): AnnualFigures {
  // Numbers below 500 belong to the commercial schedule, the others to the professional one.
  const item = (number: number) => (number < 500 ? commercial : professional).get(String(number)) ?? 0;
  // The first method that fits wins, so a margin in item 307 takes precedence over sales in item
  // 301.
  if (item(307) > 0 && (item(306) > 0 || item(304) > 0)) {
    // Missing days count as 1, so the daily amount in item 304 isn't multiplied away. With 1,000 a
    // day, 300 days and no other revenue, the revenue is 300,000.
    const workingDays = item(305) || 1;
    return {
      ...known,
      profitMethod: 'gross_margin_307',
      grossProfitRatePct: item(307),
      workingDays,
      grossRevenue: item(306) || known.grossRevenue || r2(item(304) * workingDays),
      generalExpenses: item(313),
    };
  }
  // The rate is fixed at 90 here, whatever expenses item 510 states.
  if (item(509) > 0 || item(516) > 0)
    return {
      ...known,
      profitMethod: 'prof_10pct_510',
      grossProfitRatePct: 90,
      grossRevenue: item(509) || known.grossRevenue,
      generalExpenses: item(510),
    };
  // The rate is profit over sales: 50,000 of 200,000 is 25. Without a positive item 320 it is 0.
  if (item(301) > 0)
    return {
      ...known,
      profitMethod: 'sales_minus_purchases_301',
      grossProfitRatePct: item(320) > 0 ? r2((item(320) / item(301)) * 100) : 0,
      grossRevenue: item(301),
      purchasesReported: item(302),
      generalExpenses: item(313),
    };
  return { ...known, profitMethod: known.smeTax > 0 ? 'sme_flat' : 'books' };
}
