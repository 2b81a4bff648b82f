import type { AnnualFigures } from './annual-figures';
import { amount, firstFilled, type SapFormRow } from './form-rows';

type Named = 'grossRevenue' | 'netProfit' | 'taxDue' | 'solidarityContribution';

/** What the forms of companies and of persons with books call these figures. */
const NAMES: Readonly<Record<Named, RegExp>> = {
  grossRevenue: /SL_AN|TOT_SALES|TOT_REV|ANNUAL_REV|GROSS_REV|REVENUE/i,
  netProfit: /NET_PRO|NET_INC|TAXABLE_INC|TAX_BASE|TOT_NPR/i,
  taxDue: /TAX_DUE|TOT_TAXDUE|TOT_DUE|NET_TAX/i,
  solidarityContribution: /SYM_CONTR|CONT_VALUE|HEALTH_CONT/i,
};

/** Of forms whose fields are only known by parts of their names: the first amount that fits each figure. */
export function figuresByFieldNames(rows: readonly SapFormRow[], known: AnnualFigures): AnnualFigures {
  const fields = new Map<string, unknown>();
  for (const row of rows)
    for (const [code, value] of Object.entries(row.fields))
      if (!fields.has(code) && firstFilled(value) !== undefined) fields.set(code, value);

  const figures = { ...known };
  for (const [code, value] of fields)
    for (const name of Object.keys(NAMES) as Named[])
      if (figures[name] === 0 && NAMES[name].test(code)) figures[name] = amount(value);
  return { ...figures, netPayable: figures.taxDue };
}
