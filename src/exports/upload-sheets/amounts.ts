import { r2 } from '../../tax-engine/cents';
import type { Model10DraftRow } from '../model10/draft-rows';
import { UNTAXED } from './codes';
import type { SapCells } from './columns';

type SapAmounts = Pick<
  SapCells,
  'unitPrice' | 'taxCat' | 'qty' | 'totalAmount' | 'discount' | 'netAmount' | 'taxVal' | 'total'
>;

/** The portal's rates, each with the range of tax to net that stands for it. */
const RATES = [
  { rate: 14, from: 13, to: 15 },
  { rate: 10, from: 9.5, to: 10.5 },
  { rate: 5, from: 4.5, to: 5.5 },
];

/** A row's amounts as one unit; sales less discount is the net, and net with tax the total. */
export function sapAmounts(
  draft: Model10DraftRow,
  commType: string,
): { amounts: SapAmounts; largeDiscountNormalized: boolean } {
  const amountOf = (value: number) => r2(Math.abs(value));
  let [sales, discount, net] = [draft.totalSales, draft.discount, draft.netAmount].map(amountOf) as [
    number,
    number,
    number,
  ];
  sales ||= r2(net + discount);
  net ||= r2(Math.max(sales - discount, 0));
  // The portal drops rows with a large discount without saying so, but takes their net entered directly.
  const largeDiscountNormalized = discount > 0 && (discount >= net * 0.5 || discount >= sales * 0.4);
  if (largeDiscountNormalized) [sales, discount] = [net, 0];
  if (r2(Math.abs(r2(sales - discount) - net)) > 0.01) sales = r2(net + discount);

  const taxed = !UNTAXED.includes(commType);
  const taxVal = taxed ? amountOf(draft.taxAmount) : 0;
  const amounts = {
    ...{ unitPrice: sales, qty: 1, totalAmount: sales, discount, netAmount: net },
    taxCat: taxed ? draft.taxRate || rateOf(net, taxVal) : 0,
    taxVal,
    total: r2(net + taxVal),
  };
  return { amounts, largeDiscountNormalized };
}

function rateOf(net: number, tax: number): number {
  if (!(net > 0 && tax > 0)) return 0;
  const apparent = (tax / net) * 100;
  return RATES.find(({ from, to }) => apparent >= from && apparent <= to)?.rate ?? r2(apparent);
}
