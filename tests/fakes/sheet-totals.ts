/*
 * Computes the net and VAT totals of one period along two routes, the upload sheets and the draft,
 * and returns them side by side. Draft rows first take the sheets' field names, so that one
 * summing function serves both.
 */
import { packageOf } from '../../src/accounting/figures/upload-sheets';
import { vatDraft } from '../../src/accounting/figures/vat-draft';
import type { OpenBooks } from '../../src/accounting/thread/open-books';

/**
 * Compared strictly as text: a numeric 5 would be added, not subtracted.
 */
const SETTLEMENT = '5';

/** What a VAT return's upload sheets come to, and after them the rows of its draft. */
export async function sheetTotals(books: OpenBooks, period: string) {
  const sheets = await packageOf(books, { period, dateFormat: 'DD/MM/YYYY', includeTechHeader: false });
  const { salesRows, purchaseRows } = await vatDraft(books, { period });
  const entered = (rows: typeof salesRows) =>
    rows.map(({ StatTyp, netAmount, taxAmount }) => ({ statType: StatTyp, netAmount, taxVal: taxAmount }));
  return [
    { sales: totals(sheets.sales.rows), purchases: totals(sheets.purchases.rows) },
    { sales: totals(entered(salesRows)), purchases: totals(entered(purchaseRows)) },
  ];
}

function totals(rows: readonly { statType: string; netAmount: number; taxVal: number }[]) {
  // Adds whole hundredths, so that binary fractions don't pile up: 10.1 and 20.2 become 1010 +
  // 2020 = 3030, then 30.3.
  const sum = (figure: 'netAmount' | 'taxVal') =>
    rows.reduce(
      (total, row) => total + Math.round(row[figure] * 100) * (row.statType === SETTLEMENT ? -1 : 1),
      0,
    ) / 100;
  return { net: sum('netAmount'), vat: sum('taxVal') };
}
