import { isTableTax } from '../documents/line-taxes';
import { typedFigure } from '../shared/typed-figure';
import { discountOf, type QuickForm, taxOf } from './quick-form';

export interface QuickTotals {
  net: number;
  tableTax: number;
  vat: number;
  withheld: number;
  total: number;
}

/** What the invoice will come to, for the owner to see before he sends it. */
export function totalsOf({ lines, withholding }: Pick<QuickForm, 'lines' | 'withholding'>): QuickTotals {
  let net = 0;
  let tableTax = 0;
  let vat = 0;
  for (const line of lines) {
    const { quantity, unitPrice, tax, tableRate } = line;
    const sales = (typedFigure(quantity) || 0) * (typedFigure(unitPrice) || 0);
    const ofLine = Math.max(sales - discountOf(line), 0);
    const { taxType, rate } = taxOf(tax);
    const isTableTaxAlone = isTableTax({ taxType });
    const ofTable = (ofLine * (isTableTaxAlone ? rate : tableRate)) / 100;
    net += ofLine;
    tableTax += ofTable;
    vat += isTableTaxAlone ? 0 : ((ofLine + ofTable) * rate) / 100;
  }
  const withheld = (net * withholding) / 100;
  return { net, tableTax, vat, withheld, total: net + tableTax + vat - withheld };
}
